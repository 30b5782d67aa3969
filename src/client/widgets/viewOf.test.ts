import { expect, test } from "vitest";
import { viewOf } from "./viewOf.ts";
import { Widget } from "./Widget.ts";

const on = { mode: "chart", customVisualizationModeEnabled: true };
const showingGrid = { ...on, customVisualizationOptions: { showGrid: true } };
const forms = { chart: {}, grid: {} };

test.each<[string, object, string]>([
  ["a widget in chart mode shows its chart", { properties: { mode: "chart" }, ...forms }, "trend"],
  [
    "a widget whose chart has not loaded shows its title",
    { properties: { mode: "chart" }, grid: {} },
    "overview",
  ],
  [
    "a widget with a message shows the message",
    { properties: { mode: "chart" }, ...forms, message: "No" },
    "message",
  ],
  [
    "a custom view shows its page",
    { properties: on, ...forms, customVisualizationHTML: "x" },
    "customView",
  ],
  [
    "a custom view without a page says that the page is missing",
    { properties: on, customVisualizationHTML: "" },
    "customView",
  ],
  [
    "a custom view that has not loaded shows its title",
    { properties: on, customVisualizationHTML: null },
    "overview",
  ],
  [
    "a custom view without a page shows the server's reason",
    { properties: on, customVisualizationMessage: "No" },
    "customView",
  ],
  [
    "a custom view shows its grid if the user has switched to it",
    { properties: showingGrid, ...forms, customVisualizationHTML: "x" },
    "grid",
  ],
  ["a map widget shows its map", { type: "geoWidget", geoData: {}, ...forms }, "geowidget"],
  [
    "a map widget in grid mode shows its grid",
    { type: "geoWidget", geoData: {}, properties: { mode: "grid" }, ...forms },
    "grid",
  ],
  ["a map widget without a map shows its grid", { type: "geoWidget", ...forms }, "grid"],
])("%s", (_, answer, expected) => {
  const shown = viewOf(new Widget({ type: "trend", ...answer }));
  expect(typeof shown === "string" ? shown : shown.view).toBe(expected);
});
