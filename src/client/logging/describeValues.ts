import { isSecret, redactLinks } from "./secrets.ts";

/** An element of the page, say, leads to all others and to what draws them. */
const MOST_OBJECTS = 1000;

/** What a console call was given, as one text without gaps. */
export function describeValues(values: readonly unknown[]): string {
  return redactLinks(values.map(describeValue).join(""));
}

function describeValue(value: unknown): string {
  try {
    if (value instanceof Error) return describeError(value);
    if (typeof value === "object") return toJson(value);
    return value === undefined ? "" : String(value);
  } catch {
    // Reading a value may run code of its own, which may fail.
    return "{unreadable}";
  }
}

function describeError({ message, stack }: Error): string {
  return `${message}\n${stack ?? ""}`;
}

/** Each object appears once, which also ends a circle. */
function toJson(value: object | null): string {
  const seen = new Set<unknown>();
  return JSON.stringify(value, (name, member: unknown) => {
    if (isSecret(name)) return undefined;
    if (typeof member === "bigint") return String(member);
    if (typeof member !== "object" || member === null) return member;
    if (seen.has(member) || seen.size === MOST_OBJECTS) return undefined;
    seen.add(member);
    return member instanceof Error ? describeError(member) : member;
  });
}
