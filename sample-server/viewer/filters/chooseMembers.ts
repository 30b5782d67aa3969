import type { Dimension } from "../../company/dimensions.ts";
import { toKeyText } from "../../widgets/drills/selections.ts";
import { type Fields, toFields } from "../../widgets/json.ts";

interface Choice {
  readonly dimension: Dimension;
  readonly members: readonly string[];
  readonly isExcluded?: boolean;
}

/** The filters of a dashboard with these members. A filter that comes without any leaves what is there. */
export function chooseMembers(
  filters: Fields,
  { dimension, members, isExcluded = false }: Choice,
): Fields {
  if (members.length === 0) return filters;
  const key = toKeyText(dimension);
  return {
    ...filters,
    dimension: { ...toFields(filters.dimension), [key]: members },
    isExcluded: { ...toFields(filters.isExcluded), [key]: isExcluded },
  };
}
