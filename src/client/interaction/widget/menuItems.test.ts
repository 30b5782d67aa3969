import { expect, test } from "vitest";
import { Widget } from "../../widgets/Widget.ts";
import { toolbarStates } from "../toolbar/toolbarStates.ts";
import { listMenuItems, type MenuSituation } from "./menuItems.ts";

const AMONG_OTHERS: MenuSituation = {
  isReadOnly: false,
  currentMode: "view",
  canExplore: false,
  canMaximize: true,
  isMaximized: false,
  disabled: {},
};
const ALONE: MenuSituation = { ...AMONG_OTHERS, canMaximize: false };

/** Returns the ids of the menu items. Disabled ones are in brackets. */
function list(widget: object, situation: MenuSituation): string {
  const items = listMenuItems(new Widget({ type: "comparative", ...widget }), situation);
  return items.map(({ id, isDisabled }) => (isDisabled ? `(${id})` : id)).join(" ");
}

const chart = { mode: "chart" };
const grid = { mode: "grid" };
const custom = {
  mode: "chart",
  customVisualizationModeEnabled: true,
  customVisualizationTPL: "draw()",
};
const keyList = { context: { keyList: { isListOn: true } }, properties: grid };

test.each<[string, object, string]>([
  ["a chart", { properties: chart }, "grid"],
  ["a grid", { properties: grid }, "chart"],
  ["a message in place of data", { properties: chart, message: "No figures" }, ""],
  ["one that must stay as it is", { properties: chart, canToggleWidget: false }, ""],
  [
    "one whose designer forbids it",
    { properties: { ...chart, allowViewerWidgetModeToggling: false }, canToggleWidget: true },
    "",
  ],
  ["a button", { type: "button", properties: { mode: "other" } }, ""],
  ["several measures in a grid", { type: "advancedComp", properties: grid }, ""],
  ["members of a key", keyList, "chart"],
  ["members of a key in a trend", { ...keyList, type: "trend" }, ""],
  [
    "shares of a key",
    { ...keyList, type: "shareTrend", properties: { ...grid, showPercent: true } },
    "",
  ],
  ["amounts of a key", { ...keyList, type: "shareTrend" }, "chart"],
  [
    "members of a key, where the server decides",
    { ...keyList, type: "trend", canToggleWidget: true },
    "chart",
  ],
  [
    "a view of its own",
    { properties: { ...custom, customVisualizationOptions: {} } },
    "customviewgrid",
  ],
  [
    "the grid of a view of its own",
    { properties: { ...custom, customVisualizationOptions: { showGrid: true } } },
    "customview",
  ],
  ["a view of its own without options", { properties: custom }, "grid"],
])("%s offers its other forms", (_, widget, expected) => {
  expect(list(widget, ALONE)).toBe(expected);
});

test.each<[string, Partial<MenuSituation>, string]>([
  ["among others", {}, "grid maximize"],
  ["alone on the page", { isMaximized: true }, "grid restore"],
  ["while dates are marked", { disabled: toolbarStates.dates }, "(grid) maximize"],
  ["for an explorer", { canExplore: true }, "grid maximize explore"],
  ["for an explorer offline", { canExplore: true, isReadOnly: true }, "grid maximize"],
  ["when explored already", { canExplore: true, currentMode: "explore" }, "grid maximize"],
])("a chart %s", (_, situation, expected) => {
  expect(list({ properties: chart }, { ...AMONG_OTHERS, ...situation })).toBe(expected);
});

test("a grid with chosen rows has to stay one", () => {
  expect(list({ properties: grid }, { ...ALONE, disabled: toolbarStates.rows })).toBe("(chart)");
});
