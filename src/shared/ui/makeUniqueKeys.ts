/**
 * Returns a unique React key for each name, because servers may use the same name several times. React
 * doesn't always remove elements with equal keys.
 */
export function makeUniqueKeys(names: readonly string[]): readonly string[] {
  const counts = new Map<string, number>();
  return names.map((name) => {
    const occurrence = counts.get(name) ?? 0;
    counts.set(name, occurrence + 1);
    return `${occurrence} ${name}`;
  });
}
