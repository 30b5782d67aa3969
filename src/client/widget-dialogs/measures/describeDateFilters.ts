import type { JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import { addExcludedLabel } from "../../widgets/addExcludedLabel.ts";
import { belongsToDateSetup } from "../../widgets/Filter.ts";

/** Returns a short text for each filter of a date setup, such as "Store: 3" if three stores are selected. */
export function describeDateFilters(
  filters: readonly JsonObject[] = [],
  dateSetupId: string | undefined,
  texts: Texts,
): readonly string[] {
  return filters
    .filter((filter) => belongsToDateSetup(filter, dateSetupId))
    .flatMap((filter) => {
      const value = String(describeSelection(filter) || "");
      const selection = filter.isExclude === true ? addExcludedLabel(value, texts) : value;
      return selection ? [`${filterNameOf(filter)}: ${selection}`] : [];
    });
}

/**
 * Returns the number of selected members. For a saved collection, servers send 0 as this number, so returns
 * its name.
 */
function describeSelection({ type, memberCount, collectionName }: JsonObject): unknown {
  if (type === "collection") return !memberCount && collectionName;
  return (type === "tempCollection" || type === "filterWidget") && memberCount;
}

function filterNameOf({
  description,
  dimId = -1,
  dimName,
  dimensionDescription,
  name,
}: JsonObject) {
  return (dimId === -1 ? description : dimensionDescription || dimName) || name;
}
