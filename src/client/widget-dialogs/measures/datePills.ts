import type { JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import { isOfDateSetup } from "../../widgets/Filter.ts";
import { markExcluded } from "../../widgets/markExcluded.ts";

/** Describes the filters of a date setup, each by a short text such as "Store: 3". */
export function datePills(
  filters: readonly JsonObject[] = [],
  dateSetupId: string | undefined,
  texts: Texts,
): readonly string[] {
  return filters
    .filter((filter) => isOfDateSetup(filter, dateSetupId))
    .flatMap((filter) => {
      const value = String(countOf(filter) || "");
      const chosen = filter.isExclude === true ? markExcluded(value, texts) : value;
      return chosen ? [`${nameOf(filter)}: ${chosen}`] : [];
    });
}

/**
 * Returns the number of selected members. For a saved collection, servers send 0, so this returns its name.
 */
function countOf({ type, memberCount, collectionName }: JsonObject): unknown {
  if (type === "collection") return !memberCount && collectionName;
  return (type === "tempCollection" || type === "filterWidget") && memberCount;
}

function nameOf({ description, dimId = -1, dimName, dimensionDescription, name }: JsonObject) {
  return (dimId === -1 ? description : dimensionDescription || dimName) || name;
}
