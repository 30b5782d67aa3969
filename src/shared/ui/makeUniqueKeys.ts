/**
 * Returns a unique key for each name. Servers may give several things the same name. With equal keys, React
 * would not always remove their elements.
 */
export function makeUniqueKeys(names: readonly string[]): readonly string[] {
  const counts = new Map<string, number>();
  return names.map((name) => {
    const turn = counts.get(name) ?? 0;
    counts.set(name, turn + 1);
    return `${turn} ${name}`;
  });
}
