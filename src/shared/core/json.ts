/** An object from the server's JSON. Its fields may have any type. */
export type JsonObject = { readonly [name: string]: unknown };

/** Returns false for arrays and null. */
export function isObject(value: unknown): value is JsonObject {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/**
 * Returns an empty object for null, texts and numbers, so that callers can read fields without a check. Lists
 * are returned unchanged.
 */
export function toObject(value: unknown): JsonObject {
  return typeof value === "object" && value !== null ? (value as JsonObject) : {};
}

/** Returns an empty list if the value is no list. Doesn't check the type of the items. */
export function toList<Item>(value: unknown): readonly Item[] {
  return Array.isArray(value) ? value : [];
}

/**
 * Replaces an entry that already has the new name. Does nothing if the old name is missing, because another
 * tab may have renamed it.
 */
export function renameEntry<Value>(
  entries: { readonly [name: string]: Value },
  oldName: string,
  newName: string,
): { readonly [name: string]: Value } {
  const { [oldName]: value, ...others } = entries;
  return value === undefined ? entries : { ...others, [newName]: value };
}

/** Skips items that aren't objects. */
export function toObjects(value: unknown): readonly JsonObject[] {
  return toList(value).filter(isObject);
}

/**
 * Removes fields that are null, which is how servers write missing values. Call it once, where the answer is
 * read.
 */
export function withoutNulls<T extends object>(data: T): T {
  if (!Object.values(data).includes(null)) return data;
  const entries = Object.entries(data).filter(([, value]) => value !== null);
  return Object.fromEntries(entries) as T;
}

/**
 * Removes null fields at all levels. Lists keep their null items, because the positions of the other items
 * may matter.
 */
export function withoutNestedNulls<T>(data: T): T {
  // Only copy data that contains nulls. Few answers do, and copying thousands of members is slow.
  return hasNestedNull(data) ? removeNestedNulls(data) : data;
}

function hasNestedNull(data: unknown): boolean {
  if (Array.isArray(data)) return data.some(hasNestedNull);
  if (!isObject(data)) return false;
  return Object.values(data).some((value) => value === null || hasNestedNull(value));
}

function removeNestedNulls<T>(data: T): T {
  if (Array.isArray(data)) return data.map(removeNestedNulls) as T;
  if (!isObject(data)) return data;
  const entries = Object.entries(data).filter(([, value]) => value !== null);
  return Object.fromEntries(entries.map(([name, value]) => [name, removeNestedNulls(value)])) as T;
}

/** Returns undefined for invalid JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Parses URI-encoded JSON. Returns undefined if it is invalid. */
export function parseUriEncodedJson(encoded: string): unknown {
  try {
    return JSON.parse(decodeURIComponent(encoded));
  } catch {
    return undefined;
  }
}
