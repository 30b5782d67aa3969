import { isSecretField, redactLinkSecrets } from "./secrets.ts";

/**
 * Only this many objects within a value are logged. An HTML element, for example, refers to the whole page.
 */
const MAX_OBJECTS = 1000;

/** Returns the arguments of a console call as one text, with nothing in between. */
export function formatConsoleValues(values: readonly unknown[]): string {
  return redactLinkSecrets(values.map(describeValue).join(""));
}

function describeValue(value: unknown): string {
  try {
    if (value instanceof Error) return describeError(value);
    if (typeof value === "object") return toJson(value);
    return value === undefined ? "" : String(value);
  } catch {
    // Reading a value may run code, which may fail.
    return "{unreadable}";
  }
}

function describeError({ message, stack }: Error): string {
  return `${message}\n${stack ?? ""}`;
}

/** Each object appears only once. This also handles circular references. */
function toJson(value: object | null): string {
  const seen = new Set<unknown>();
  return JSON.stringify(value, (name, member: unknown) => {
    if (isSecretField(name)) return undefined;
    if (typeof member === "bigint") return String(member);
    if (typeof member !== "object" || member === null) return member;
    if (seen.has(member) || seen.size === MAX_OBJECTS) return undefined;
    seen.add(member);
    return member instanceof Error ? describeError(member) : member;
  });
}
