/**
 * A key for each of these names. Servers may give several things the same one, and what has the same key
 * stays on the page when it should go.
 */
export function tellApart(names: readonly string[]): readonly string[] {
  const counts = new Map<string, number>();
  return names.map((name) => {
    const turn = counts.get(name) ?? 0;
    counts.set(name, turn + 1);
    return `${turn} ${name}`;
  });
}
