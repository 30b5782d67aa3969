import type { Dimension } from "./dimensions.ts";
import type { FigureRow, Filter } from "./query.ts";

/** Returns a function that checks whether the member with a host code passes the filter. */
export function makeFilterTest({ hostCodes, isExcluded = false }: Filter) {
  const filteredCodes = new Set(hostCodes);
  return (hostCode: string) => filteredCodes.has(hostCode) !== isExcluded;
}

/**
 * Returns for each part, such as a card, whether it passes the filters. Undefined if there are no filters for
 * parts.
 */
export function findIncludedParts(filters: readonly Filter[]): readonly boolean[] | undefined {
  const partFilters = filters.filter(({ dimension }) => dimension.partsPerMember);
  const tests = partFilters.map(makeFilterTest);
  return partFilters[0]?.dimension.members.map(({ hostCode }) =>
    tests.every((test) => test(hostCode)),
  );
}

/**
 * Returns for each member of the key, such as a customer, the share of its parts that pass the filters, from
 * 0 to 1.
 */
export function calculateIncludedShares(
  isPartIncluded: readonly boolean[],
  partsPerMember: number,
): Float64Array {
  const shares = new Float64Array(isPartIncluded.length / partsPerMember);
  isPartIncluded.forEach((isIncluded, position) => {
    const memberIndex = Math.floor(position / partsPerMember);
    if (isIncluded) shares[memberIndex] = (shares[memberIndex] ?? 0) + 1 / partsPerMember;
  });
  return shares;
}

/**
 * Divides the figures of each member of the key equally among its parts that pass the filters. Each member
 * has `rowsPerMember` consecutive rows.
 */
export function splitRowsIntoParts(
  rows: readonly FigureRow[],
  { members, partsPerMember = 1 }: Dimension,
  isPartIncluded: readonly boolean[] | undefined,
  rowsPerMember: number,
): FigureRow[] {
  const memberCount = members.length / partsPerMember;
  return Array.from({ length: rows.length / rowsPerMember }, (_, block) => {
    const firstPart = (block % memberCount) * partsPerMember;
    const isIncluded = Array.from(
      { length: partsPerMember },
      (_, part) => isPartIncluded?.[firstPart + part] ?? true,
    );
    const count = isIncluded.filter((passes) => passes).length;
    const memberRows = rows.slice(block * rowsPerMember, (block + 1) * rowsPerMember);
    return isIncluded.map((passes) =>
      memberRows.map((row) => row.map((sum) => (passes ? sum / count : 0))),
    );
  }).flat(2);
}
