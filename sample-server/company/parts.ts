import type { Dimension } from "./dimensions.ts";
import type { Filter, Row } from "./query.ts";

/** Returns a function that checks whether the member with a host code passes the filter. */
export function makePassTest({ hostCodes, isExcluded = false }: Filter) {
  const wanted = new Set(hostCodes);
  return (hostCode: string) => wanted.has(hostCode) !== isExcluded;
}

/**
 * Returns for each part, such as a card, whether it passes the filters. Undefined if there are no filters for
 * parts.
 */
export function findPassing(filters: readonly Filter[]): readonly boolean[] | undefined {
  const own = filters.filter(({ dimension }) => dimension.parts);
  const tests = own.map(makePassTest);
  return own[0]?.dimension.members.map(({ hostCode }) => tests.every((test) => test(hostCode)));
}

/**
 * Returns for each member of the key, such as a customer, the share of its parts that pass the filters, from
 * 0 to 1.
 */
export function toPortions(passing: readonly boolean[], parts: number): Float64Array {
  const portions = new Float64Array(passing.length / parts);
  passing.forEach((passes, position) => {
    const owner = Math.floor(position / parts);
    if (passes) portions[owner] = (portions[owner] ?? 0) + 1 / parts;
  });
  return portions;
}

/**
 * Divides the figures of each member of the key equally among its parts that pass the filters. Each member
 * has `rowsPerMember` consecutive rows.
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
