import type { JsonObject } from "../../../shared/core/json.ts";
import { readTextOrNumber } from "../../../shared/core/readers.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import { readMeasureEntries } from "../../widget-dialogs/measures/measureEntries.ts";
import type { Widget } from "../../widgets/Widget.ts";

/** The fields by which entries for the same measure are recognised, for each type of entry. */
const IDENTIFYING_FIELDS: { readonly [type: string]: readonly string[] } = {
  measure: ["measureId", "groupId"],
  description: ["keyDescriptionIndex", "seriesId"],
  dimension: ["dimId", "keyId", "seriesId"],
};

/**
 * Returns the names of the measures that a widget shows, separated by commas. Undefined if the widget has no
 * measures.
 */
export function formatMeasureNames({ context }: Widget, texts: Texts): string | undefined {
  const entries = readMeasureEntries(context?.parameters);
  if (!entries) return undefined;
  const shown = withoutRepeatedMeasures(entries).filter(
    ({ isHidden, hideOnFiltered }) => !isHidden && !hideOnFiltered,
  );
  const names = shown.map(({ customFieldName, fieldName, description }) =>
    readTextOrNumber(customFieldName || fieldName || description),
  );
  const distinct = new Set(names.filter(Boolean));
  return [...distinct].join(", ") || texts.IDS_BTN_FILTER_NONE_N;
}

/** Servers send a measure again for each period. Keeps only the first entry. */
function withoutRepeatedMeasures(entries: readonly JsonObject[]): readonly JsonObject[] {
  const byKey = new Map<string, JsonObject>();
  for (const entry of entries.filter(isMeasureEntry)) {
    const type = String(entry.type);
    const key = [type, ...(IDENTIFYING_FIELDS[type] ?? []).map((name) => entry[name])].join("|");
    if (!byKey.has(key)) byKey.set(key, entry);
  }
  return [...byKey.values()];
}

function isMeasureEntry({ type, parentId, isValidForContext }: JsonObject): boolean {
  const isMeasure = type === "measure" && (parentId ?? null) === null;
  return (
    isMeasure || (Boolean(isValidForContext) && (type === "description" || type === "dimension"))
  );
}
