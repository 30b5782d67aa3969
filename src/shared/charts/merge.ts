type Tree = { readonly [key: string]: unknown };

function isTree(value: unknown): value is Tree {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

function assemble(entries: Iterable<readonly [string, unknown]>): Tree {
  // Keys come from outside. Even for "__proto__", `fromEntries` creates a plain field.
  return Object.fromEntries(entries);
}

function overlayValue(base: unknown, over: unknown): unknown {
  if (!isTree(base) || !isTree(over)) return over;
  const merged = new Map(Object.entries(base));
  for (const [key, value] of Object.entries(over))
    merged.set(key, overlayValue(merged.get(key), value));
  return assemble(merged);
}

/**
 * Merges two trees without changing them. If both have a value, the second one is used. Lists are not merged.
 */
export function overlay<Base extends object, Over extends object>(
  base: Base,
  over: Over,
): Base & Over {
  return overlayValue(base, over) as Base & Over;
}

function fillValue(value: unknown, defaults: unknown): unknown {
  if (value === undefined) return defaults;
  if (Array.isArray(value) && Array.isArray(defaults)) {
    const length = Math.max(value.length, defaults.length);
    return Array.from({ length }, (_, index) => fillValue(value[index], defaults[index]));
  }
  if (!isTree(value) || !isTree(defaults)) return value;
  const entries = Object.entries(defaults);
  if (entries.length === 0) return value;
  const filled = new Map(Object.entries(value));
  for (const [key, missing] of entries) filled.set(key, fillValue(filled.get(key), missing));
  return assemble(filled);
}

/** Adds missing values from the defaults, also within lists. Null doesn't count as missing. */
export function deepMergeIf<Given extends object>(
  given: Given,
  ...defaults: readonly object[]
): Given {
  return defaults.reduce<unknown>(fillValue, given) as Given;
}
