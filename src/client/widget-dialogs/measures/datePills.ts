import type { JsonObject } from "../../../shared/core/json.ts";
import { isOfDateSetup } from "../../widgets/Filter.ts";

/** What narrows the figures of some dates, each filter in a few words. */
export function datePills(
  filters: readonly JsonObject[] = [],
  dateSetupId: string | undefined,
): readonly string[] {
  return filters
    .filter((filter) => isOfDateSetup(filter, dateSetupId))
    .flatMap((filter) => {
      const value = countOf(filter);
      return value ? [`${nameOf(filter)}: ${value}`] : [];
    });
}

/** The number of its members, or the name of the collection that they were saved as. */
function countOf({ type, memberCount, collectionName }: JsonObject): unknown {
  if (type === "collection") return !memberCount && collectionName;
  return (type === "tempCollection" || type === "filterWidget") && memberCount;
}

function nameOf({ description, dimId = -1, dimName, dimensionDescription, name }: JsonObject) {
  return (dimId === -1 ? description : dimensionDescription || dimName) || name;
}
