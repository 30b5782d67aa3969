import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { listWidgetTypeOptions } from "./widgetTypeOptions.ts";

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
  "a type without a category can be changed to a data type, even if the server calls these %s",
  (category) => {
    const configs = [config("comparative", category), config("text", "Content")];
    const types = listWidgetTypeOptions(configs, "geowidget", texts);
    expect(types.map(({ displayName }) => displayName)).toEqual(["COMPARATIVE", "Geo"]);
  },
);

test.each([
  ["sharetrend", ["COMPARATIVE", "SHARETREND"]],
  ["day", ["WEEK", "DAY"]],
  ["gauge", ["COMPARATIVE", "SHARETREND", "GAUGE"]],
  ["geowidget", ["COMPARATIVE", "SHARETREND", "Geo"]],
  ["unheard", ["COMPARATIVE", "SHARETREND", "unheard"]],
])(
  "a %s can be changed to the types of its category, and its own type is listed, too",
  (kind, expected) => {
    const types = listWidgetTypeOptions(CONFIGS, kind, texts);
    expect(types.map(({ displayName }) => displayName)).toEqual(expected);
    expect(types.filter((type) => type.kind === kind)).toHaveLength(1);
  },
);
