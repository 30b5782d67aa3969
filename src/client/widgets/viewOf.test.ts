import { expect, test } from "vitest";
import { viewOf } from "./viewOf.ts";
import { Widget } from "./Widget.ts";

const on = { mode: "chart", customVisualizationModeEnabled: true };
const showingGrid = { ...on, customVisualizationOptions: { showGrid: true } };
const forms = { chart: {}, grid: {} };

test.each<[string, object, string]>([
  ["a chart", { properties: { mode: "chart" }, ...forms }, "trend"],
  ["one whose chart is still to come", { properties: { mode: "chart" }, grid: {} }, "overview"],
  ["one that has a message", { properties: { mode: "chart" }, ...forms, message: "No" }, "message"],
  ["a page of its own", { properties: on, ...forms, customVisualizationHTML: "x" }, "customView"],
  ["an empty one", { properties: on, customVisualizationHTML: "" }, "customView"],
  ["one that is still to come", { properties: on, customVisualizationHTML: null }, "overview"],
  ["a reason for no page", { properties: on, customVisualizationMessage: "No" }, "customView"],
  [
    "the grid behind a page",
    { properties: showingGrid, ...forms, customVisualizationHTML: "x" },
    "grid",
  ],
  ["a map", { type: "geoWidget", geoData: {}, ...forms }, "geowidget"],
  [
    "the grid behind a map",
    { type: "geoWidget", geoData: {}, properties: { mode: "grid" }, ...forms },
    "grid",
  ],
  ["one without its data", { type: "geoWidget", ...forms }, "grid"],
])("%s", (_, answer, expected) => {
  const shown = viewOf(new Widget({ type: "trend", ...answer }));
  expect(typeof shown === "string" ? shown : shown.view).toBe(expected);
});
