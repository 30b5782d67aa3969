import type { Dimension } from "./dimensions.ts";
import type { Filter, Row } from "./query.ts";

/** Whether a filter lets the member with a code pass. */
export function makePassTest({ hostCodes, isExcluded = false }: Filter) {
  const wanted = new Set(hostCodes);
  return (hostCode: string) => wanted.has(hostCode) !== isExcluded;
}

/** For the members of a dimension that splits those of a key, whether each passes all filters. */
export function findPassing(filters: readonly Filter[]): readonly boolean[] | undefined {
  const own = filters.filter(({ dimension }) => dimension.parts);
  const tests = own.map(makePassTest);
  return own[0]?.dimension.members.map(({ hostCode }) => tests.every((test) => test(hostCode)));
}

/** How much of each member of the key is left. */
export function toPortions(passing: readonly boolean[], parts: number): Float64Array {
  const portions = new Float64Array(passing.length / parts);
  passing.forEach((passes, position) => {
    const owner = Math.floor(position / parts);
    if (passes) portions[owner] = (portions[owner] ?? 0) + 1 / parts;
  });
  return portions;
}

/**
 * Shares each row of a member of the key out among those of its parts that pass. `inner` rows stand
 * next to each other for every member.
 */
export function splitRows(
  rows: readonly Row[],
  { members, parts = 1 }: Dimension,
  passing: readonly boolean[] | undefined,
  inner: number,
): Row[] {
  const owners = members.length / parts;
  return Array.from({ length: rows.length / inner }, (_, block) => {
    const first = (block % owners) * parts;
    const own = Array.from({ length: parts }, (_, part) => passing?.[first + part] ?? true);
    const count = own.filter((passes) => passes).length;
    const whole = rows.slice(block * inner, (block + 1) * inner);
    return own.map((passes) => whole.map((row) => row.map((sum) => (passes ? sum / count : 0))));
  }).flat(2);
}
