import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { listAnalysisTypes } from "./analysisTypes.ts";

const texts = await loadTexts("german");
const config = (widgetType: string, category: string, more = {}) => ({
  widgetType,
  displayName: widgetType.toUpperCase(),
  category,
  analysisToolkit: true,
  ...more,
});
const CONFIGS = [
  config("comparative", "Data"),
  config("shareTrend", "Data"),
  config("gauge", "Data", { analysisToolkit: false }),
  config("week", "Data", { subcategory: "Time" }),
  config("day", "Data", { subcategory: "Time" }),
  config("text", "Content"),
];

test.each(["Data", "Daten", "データ"])(
  "what has no category becomes what stands in that of figures, which its server calls %s",
  (category) => {
    const configs = [config("comparative", category), config("text", "Content")];
    const types = listAnalysisTypes(configs, "geowidget", texts);
    expect(types.map(({ displayName }) => displayName)).toEqual(["COMPARATIVE", "Geo"]);
  },
);

test.each([
  ["sharetrend", ["COMPARATIVE", "SHARETREND"]],
  ["day", ["WEEK", "DAY"]],
  ["gauge", ["COMPARATIVE", "SHARETREND", "GAUGE"]],
  ["geowidget", ["COMPARATIVE", "SHARETREND", "Geo"]],
  ["unheard", ["COMPARATIVE", "SHARETREND", "unheard"]],
])("a %s can become what stands in its category, and is listed itself", (kind, expected) => {
  const types = listAnalysisTypes(CONFIGS, kind, texts);
  expect(types.map(({ displayName }) => displayName)).toEqual(expected);
  expect(types.filter((type) => type.kind === kind)).toHaveLength(1);
});
