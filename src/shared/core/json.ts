/** An object of a server's JSON. Its readers know its form, and check what they can't trust. */
export type JsonObject = { readonly [name: string]: unknown };

/** Neither a list nor null. */
export function isObject(value: unknown): value is JsonObject {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** For reading fields that may not be there. The fields of a list are its items. */
export function toObject(value: unknown): JsonObject {
  return typeof value === "object" && value !== null ? (value as JsonObject) : {};
}

/** Empty for what is no list. The items are taken as what their readers know them to be. */
export function toList<Item>(value: unknown): readonly Item[] {
  return Array.isArray(value) ? value : [];
}

/** Takes the place of what has the new name. Without the old name, as another page may have done it, all stays. */
export function renameEntry<Value>(
  entries: { readonly [name: string]: Value },
  from: string,
  to: string,
): { readonly [name: string]: Value } {
  const { [from]: own, ...others } = entries;
  return own === undefined ? entries : { ...others, [to]: own };
}

/** The objects in a list. */
export function toObjects(value: unknown): readonly JsonObject[] {
  return toList(value).filter(isObject);
}

/** Servers write null for what is not there. Drop it where an answer is read, once. */
export function withoutNulls<T extends object>(given: T): T {
  if (!Object.values(given).includes(null)) return given;
  const entries = Object.entries(given).filter(([, value]) => value !== null);
  return Object.fromEntries(entries) as T;
}

/** The same for all that a value holds. Items of lists keep their places. */
export function withoutNullsWithin<T>(given: T): T {
  // To copy thousands of members takes its time, and few have any.
  return hasNullWithin(given) ? dropNullsWithin(given) : given;
}

function hasNullWithin(given: unknown): boolean {
  if (Array.isArray(given)) return given.some(hasNullWithin);
  if (!isObject(given)) return false;
  return Object.values(given).some((value) => value === null || hasNullWithin(value));
}

function dropNullsWithin<T>(given: T): T {
  if (Array.isArray(given)) return given.map(dropNullsWithin) as T;
  if (!isObject(given)) return given;
  const entries = Object.entries(given).filter(([, value]) => value !== null);
  return Object.fromEntries(entries.map(([name, value]) => [name, dropNullsWithin(value)])) as T;
}

/** Undefined for a text that is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** The same of a text that was encoded for an address or a form. */
export function decodeJson(encoded: string): unknown {
  try {
    return JSON.parse(decodeURIComponent(encoded));
  } catch {
    return undefined;
  }
}
