import { expect, test } from "vitest";
import { Widget } from "../../widgets/Widget.ts";
import { disabledDuringSelection } from "../toolbar/disabledDuringSelection.ts";
import { listMenuItems, type MenuContext } from "./menuItems.ts";

const AMONG_OTHERS: MenuContext = {
  isReadOnly: false,
  canExplore: false,
  canMaximize: true,
  isMaximized: false,
  disabled: {},
};
const ALONE: MenuContext = { ...AMONG_OTHERS, canMaximize: false };

/** Returns the ids of the menu items. Disabled ones are in brackets. */
function list(widget: object, situation: MenuContext): string {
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
  ["a widget with a message instead of data", { properties: chart, message: "No figures" }, ""],
  ["a widget that the server has fixed", { properties: chart, canToggleWidget: false }, ""],
  [
    "a widget that its designer has fixed",
    { properties: { ...chart, allowViewerWidgetModeToggling: false }, canToggleWidget: true },
    "",
  ],
  ["a button", { type: "button", properties: { mode: "other" } }, ""],
  ["a grid with several measures", { type: "advancedComp", properties: grid }, ""],
  ["a grid with members of a key", keyList, "chart"],
  ["a trend with members of a key", { ...keyList, type: "trend" }, ""],
  [
    "a trend with shares of a key",
    { ...keyList, type: "shareTrend", properties: { ...grid, showPercent: true } },
    "",
  ],
  ["a trend with amounts of a key", { ...keyList, type: "shareTrend" }, "chart"],
  [
    "a trend for which the server allows the chart",
    { ...keyList, type: "trend", canToggleWidget: true },
    "chart",
  ],
  [
    "a widget that its own script draws",
    { properties: { ...custom, customVisualizationOptions: {} } },
    "customviewgrid",
  ],
  [
    "the grid of a widget with its own script",
    { properties: { ...custom, customVisualizationOptions: { showGrid: true } } },
    "customview",
  ],
  ["a widget whose script has no options", { properties: custom }, "grid"],
])("%s can only be switched to modes that it has", (_, widget, expected) => {
  expect(list(widget, ALONE)).toBe(expected);
});

test.each<[string, Partial<MenuContext>, string]>([
  ["can be maximized", {}, "grid maximize"],
  ["can be restored if it fills the page", { isMaximized: true }, "grid restore"],
  [
    "can't be switched to a grid while dates are selected",
    { disabled: disabledDuringSelection.dates },
    "(grid) maximize",
  ],
  ["can be explored by an explorer", { canExplore: true }, "grid maximize explore"],
  ["can't be explored offline", { canExplore: true, isReadOnly: true }, "grid maximize"],
])("a chart %s", (_, situation, expected) => {
  expect(list({ properties: chart }, { ...AMONG_OTHERS, ...situation })).toBe(expected);
});

test("a grid with selected rows can't be switched to its chart", () => {
  expect(list({ properties: grid }, { ...ALONE, disabled: disabledDuringSelection.rows })).toBe(
    "(chart)",
  );
});
