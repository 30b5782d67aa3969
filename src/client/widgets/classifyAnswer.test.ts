import { expect, test } from "vitest";
import type { JsonObject } from "../../shared/core/json.ts";
import { type AnswerContent, classifyAnswer } from "./classifyAnswer.ts";
import { Widget } from "./Widget.ts";

const chart = { series: [] };
const swapGrid = { records: [] };
const turned = { properties: { mode: "grid" } };

/** The last value in a row changes the widget. By default, it shows a chart. */
test.each<[string, JsonObject, AnswerContent, JsonObject?]>([
  ["a chart", { chart }, "figures"],
  ["the rows of a grid", { grid: null, swapGrid }, "figures", turned],
  ["a map", { geoData: {} }, "figures", { type: "geoWidget" }],
  ["an empty page for a custom view", { customVisualizationHTML: "" }, "figures"],
  ["a message about missing figures", { message: "No figures" }, "figures"],
  ["`isLoaded: true` and no chart", { isLoaded: true, chart: null }, "figures"],
  ["a chart and `isLoaded: false`", { isLoaded: false, chart }, "figures"],
  ["only the figures of the hidden mode", { swapGrid, chartDirty: true }, "figures"],
  ["a text", { properties: { content: "Hello" } }, "figures", { type: "content" }],
  ["isLoaded: false", { isLoaded: false, message: "" }, "outdated"],
  ["`isLoaded: false` for a text", { isLoaded: false }, "outdated", { type: "content" }],
  ["an outdated chart", { chartDirty: true }, "outdated"],
  ["an outdated grid, in grid mode", { gridDirty: true }, "outdated", turned],
  ["an outdated grid and the switch to grid mode", { gridDirty: true, ...turned }, "outdated"],
  ["an outdated grid, in chart mode", { gridDirty: true }, "name"],
  ["only a title", { title: "Sales", chart: null, isLoaded: null, message: "" }, "name"],
  ["the settings of a grid, but no rows", { swapGrid: { rows: {} } }, "name", turned],
  ["only a comparison of dates", { rangeGrid: { records: [] } }, "name"],
])("an answer with %s is classified", (_, answer, expected, widget) => {
  expect(classifyAnswer(answer, new Widget({ type: "trend", ...widget }))).toBe(expected);
});

test("an answer with more rows of a grid is not mistaken for the whole grid", () => {
  const answer = { isLoaded: true, expandedGrid: {}, swapGrid };
  expect(classifyAnswer(answer, new Widget({ type: "trend" }), { keepExpansions: true })).toBe(
    "rows",
  );
});
