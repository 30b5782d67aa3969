import { expect, test } from "vitest";
import type { JsonObject } from "../../shared/core/json.ts";
import { type AnswerContent, classifyAnswer } from "./news.ts";
import { Widget } from "./Widget.ts";

const chart = { series: [] };
const swapGrid = { records: [] };
const turned = { properties: { mode: "grid" } };

/** The parts of an answer, and what they mean for a widget with a chart or the given one. */
test.each<[string, JsonObject, AnswerContent, JsonObject?]>([
  ["its chart", { chart }, "figures"],
  ["its rows", { grid: null, swapGrid }, "figures", turned],
  ["its map", { geoData: {} }, "figures", { type: "geoWidget" }],
  ["an empty page of its own", { customVisualizationHTML: "" }, "figures"],
  ["why there is nothing", { message: "No figures" }, "figures"],
  ["that nothing has to be fetched", { isLoaded: true, chart: null }, "figures"],
  ["a chart that it calls unloaded", { isLoaded: false, chart }, "figures"],
  ["its other form alone", { swapGrid, chartDirty: true }, "figures"],
  ["a text", { properties: { content: "Hello" } }, "figures", { type: "content" }],
  ["that it isn't loaded", { isLoaded: false, message: "" }, "outdated"],
  ["that a text isn't loaded", { isLoaded: false }, "outdated", { type: "content" }],
  ["that its chart is over", { chartDirty: true }, "outdated"],
  ["that its grid is over", { gridDirty: true }, "outdated", turned],
  ["that the form it turns to is over", { gridDirty: true, ...turned }, "outdated"],
  ["that its other form is over", { gridDirty: true }, "name"],
  ["its title", { title: "Sales", chart: null, isLoaded: null, message: "" }, "name"],
  ["how its rows would stand", { swapGrid: { rows: {} } }, "name", turned],
  ["a comparison of dates", { rangeGrid: { records: [] } }, "name"],
])("an answer that tells of a widget %s", (_, answer, news, widget) => {
  expect(classifyAnswer(answer, new Widget({ type: "trend", ...widget }))).toBe(news);
});

test("more rows of a grid say nothing of all others, however whole they look", () => {
  const answer = { isLoaded: true, expandedGrid: {}, swapGrid };
  expect(classifyAnswer(answer, new Widget({ type: "trend" }), { keepExpansions: true })).toBe(
    "rows",
  );
});
