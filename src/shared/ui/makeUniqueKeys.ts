/**
 * Returns a unique React key for each name, because servers may use the same name several times. React
 * doesn't always remove elements with equal keys.
 */
export function makeUniqueKeys(names: readonly string[]): readonly string[] {
  const counts = new Map<string, number>();
  return names.map((name) => {
    const turn = counts.get(name) ?? 0;
    counts.set(name, turn + 1);
    return `${turn} ${name}`;
  });
}
