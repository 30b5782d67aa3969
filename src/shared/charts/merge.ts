type Tree = { readonly [key: string]: unknown };

function isPlainObject(value: unknown): value is Tree {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

function toObject(entries: Iterable<readonly [string, unknown]>): Tree {
  // One of the keys may be "__proto__", because they come from outside. `fromEntries` creates an ordinary
  // field for it.
  return Object.fromEntries(entries);
}

function mergeValue(base: unknown, overrides: unknown): unknown {
  if (!isPlainObject(base) || !isPlainObject(overrides)) return overrides;
  const merged = new Map(Object.entries(base));
  for (const [key, value] of Object.entries(overrides))
    merged.set(key, mergeValue(merged.get(key), value));
  return toObject(merged);
}

/**
 * Merges two objects at all levels, without changing them. If both have a value, that of `overrides` is used.
 * Lists are replaced, not merged.
 */
export function mergeDeep<Base extends object, Over extends object>(
  base: Base,
  overrides: Over,
): Base & Over {
  return mergeValue(base, overrides) as Base & Over;
}

function addMissing(value: unknown, defaults: unknown): unknown {
  if (value === undefined) return defaults;
  if (Array.isArray(value) && Array.isArray(defaults)) {
    const length = Math.max(value.length, defaults.length);
    return Array.from({ length }, (_, index) => addMissing(value[index], defaults[index]));
  }
  if (!isPlainObject(value) || !isPlainObject(defaults)) return value;
  const entries = Object.entries(defaults);
  if (entries.length === 0) return value;
  const filled = new Map(Object.entries(value));
  for (const [key, missing] of entries) filled.set(key, addMissing(filled.get(key), missing));
  return toObject(filled);
}

/** Returns a copy in which defaults replace all undefined values, also within lists. Null is not replaced. */
export function addDefaults<Given extends object>(
  values: Given,
  ...defaults: readonly object[]
): Given {
  return defaults.reduce<unknown>(addMissing, values) as Given;
}
