import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import { readWord } from "../../../shared/core/readers.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Widget } from "../../widgets/Widget.ts";

/** Which fields tell two of a kind apart. All else that stands among the measures is none. */
const KEYS: { readonly [type: string]: readonly string[] } = {
  measure: ["measureId", "groupId"],
  description: ["keyDescriptionIndex", "seriesId"],
  dimension: ["dimId", "keyId", "seriesId"],
};

/** The names of the measures that a widget shows; undefined for one that knows of no measures. */
export function measuresLabel({ context }: Widget, texts: Texts): string | undefined {
  const { parameters } = context ?? {};
  const responses = isObject(parameters) ? parameters.parameterResponses : undefined;
  if (!Array.isArray(responses)) return undefined;
  const shown = discreteMeasures(responses.filter(isObject)).filter(
    ({ isHidden, hideOnFiltered }) => !isHidden && !hideOnFiltered,
  );
  const names = shown.map(({ customFieldName, fieldName, description }) =>
    readWord(customFieldName || fieldName || description),
  );
  const distinct = new Set(names.filter(Boolean));
  return [...distinct].join(", ") || texts.IDS_BTN_FILTER_NONE_N;
}

/** The first of each, as the server repeats a measure for every period that it is shown for. */
function discreteMeasures(responses: readonly JsonObject[]): readonly JsonObject[] {
  const byKey = new Map<string, JsonObject>();
  for (const response of responses.filter(isValid)) {
    const type = String(response.type);
    const key = [type, ...(KEYS[type] ?? []).map((name) => response[name])].join("|");
    if (!byKey.has(key)) byKey.set(key, response);
  }
  return [...byKey.values()];
}

function isValid({ type, parentId, isValidForContext }: JsonObject): boolean {
  const isMeasure = type === "measure" && (parentId ?? null) === null;
  return (
    isMeasure || (Boolean(isValidForContext) && (type === "description" || type === "dimension"))
  );
}
