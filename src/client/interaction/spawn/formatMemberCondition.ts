import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { readList, readObject, readText } from "../../../shared/core/readers.ts";

const readFilters = readList(readObject({ group: readText, displayText: readText }));

/** Returns the condition that all members in the grid meet, such as "Plan reached: at least 100.0%". */
export function formatMemberCondition({ filters, tooltipData }: JsonObject): string {
  const condition = readText(toObject(tooltipData).exceptionCondition);
  if (condition) return condition;
  return (readFilters(filters) ?? [])
    .filter(({ group }) => group === "widget")
    .flatMap(({ displayText }) => displayText || [])
    .join(" | ");
}
