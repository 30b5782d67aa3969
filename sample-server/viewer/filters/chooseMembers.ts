import type { Dimension } from "../../company/dimensions.ts";
import { formatDimensionIds } from "../../widgets/drills/selections.ts";
import { type Fields, toFields } from "../../widgets/json.ts";

interface Choice {
  readonly dimension: Dimension;
  readonly members: readonly string[];
  readonly isExcluded?: boolean;
}

/**
 * Adds a choice of members to the filters of a dashboard. If it contains no members, the filters stay as they
 * are.
 */
export function chooseMembers(
  filters: Fields,
  { dimension, members, isExcluded = false }: Choice,
): Fields {
  if (members.length === 0) return filters;
  const key = formatDimensionIds(dimension);
  return {
    ...filters,
    dimension: { ...toFields(filters.dimension), [key]: members },
    isExcluded: { ...toFields(filters.isExcluded), [key]: isExcluded },
  };
}
