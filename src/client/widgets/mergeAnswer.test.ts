import { expect, test } from "vitest";
import type { JsonObject } from "../../shared/core/json.ts";
import { createWidget, type MergeOptions, mergeAnswer } from "./mergeAnswer.ts";
import { WidgetParameters } from "./WidgetParameters.ts";

const ROWS = { records: [{ member: "North" }] };

function merge(before: JsonObject, answer: JsonObject, options?: MergeOptions) {
  const parameters = new WidgetParameters();
  const widget = createWidget({ id: 7, type: "trend", ...before }, parameters);
  mergeAnswer(widget, answer, parameters, options);
  return { widget, parameters };
}

test("an answer only changes the fields that it contains, and null counts as missing", () => {
  const shown = { title: "Sales", isLoaded: true, chart: { series: [] } };
  const { parameters, widget } = merge(
    { ...shown, message: "No data", grid: { rows: 1 }, expandedHostCodes: ["a"] },
    { title: null, chart: null, expandedHostCodes: null, grid: { rows: 2 } },
  );
  expect(widget).toMatchObject({ ...shown, grid: { rows: 2 }, message: "" });
  expect(parameters.getWidgetParameter(7, "expandedHostCodes")).toEqual(["a"]);
});

test("a custom view shows either its page or the reason why there is none", () => {
  const page = { customVisualizationHTML: "<p>Sales</p>" };
  const reason = { customVisualizationMessage: "The script has failed." };
  for (const [before, after] of [
    [page, reason],
    [reason, page],
  ] as const) {
    const { customVisualizationHTML, customVisualizationMessage } = merge(before, after).widget;
    const shown = { customVisualizationHTML, customVisualizationMessage };
    expect(shown).toEqual({ ...shown, ...after });
    expect(Object.values(shown).filter(Boolean)).toHaveLength(1);
  }
});

test("an answer without figures keeps the message that explains why there are none", () => {
  const before = { message: "No data", chart: { series: [] } };
  expect(merge(before, { rangeGrid: null, message: "" }).widget).toMatchObject(before);
});

test("properties that are null in the first answer are missing in the widget", () => {
  const properties = { mode: "chart", showChartType: null };
  const widget = createWidget({ id: 7, properties }, new WidgetParameters());
  expect(widget.properties).toEqual({ mode: "chart" });
});

test.each([[null], [{ mode: "chart" }], [undefined]])(
  "a button keeps its text and action after an answer with the properties %j",
  (properties) => {
    const oldProperties = { text: "Last 30 Days", actionType: "filter" };
    const { widget } = merge({ type: "button", properties: oldProperties }, { properties });
    expect(widget.properties).toMatchObject(oldProperties);
  },
);

test("settings that an answer leaves out are off, but the widget keeps its position, mode and open links", () => {
  const own = { layoutConfig: [{ breakpointName: "mobile" }], mode: "grid" };
  const links = { isPinned: true, contentTitle: "More" };
  const { widget } = merge(
    { properties: { ...own, hideLegend: true, hideGridTotals: true, widgetContent: links } },
    { chartDirty: false, properties: { hideLegend: null, layoutConfig: null, showDateIcon: true } },
  );
  expect(widget.properties).toEqual({
    ...own,
    showDateIcon: true,
    disableFocusHighlighting: true,
    widgetContent: { isPinned: true },
  });
});

test("until its figures have loaded, a widget has the mode that the user selected", () => {
  const parameters = new WidgetParameters([{ id: 7, mode: "grid" }]);
  const announced = { id: 7, type: "trend", properties: { mode: "chart" } };
  const modeOf = (answer: JsonObject) => createWidget(answer, parameters).properties?.mode;
  expect(modeOf({ ...announced, isLoaded: false })).toBe("grid");
  expect(modeOf({ ...announced, chart: { series: [] } })).toBe("chart");
});

test.each([
  ["cleared by a new list of members", { memberList: { selectedMember: {} } }, undefined],
  ["kept by an answer with rows", { grid: ROWS }, true],
])("the flag that a collection controls the focus is %s", (_, answer, expected) => {
  const { widget } = merge({ isFocusControlledByAnyCollection: true }, answer);
  expect(widget.isFocusControlledByAnyCollection).toBe(expected);
});

test("if an answer has several fields for rows, only the first one with rows counts", () => {
  const { widget } = merge({ expandedGrid: { old: 1 } }, { swapGrid: ROWS, expandedGrid: {} });
  expect(widget.swapGrid).toEqual(ROWS);
  expect(widget.expandedGrid).toEqual({ old: 1 });
  const older = merge({ grid: { old: 1 } }, { grid: null, swapGrid: ROWS }).widget;
  expect(older).toMatchObject({ grid: undefined, swapGrid: ROWS });
  const turned = merge({ swapGrid: { records: [] } }, { grid: ROWS }).widget;
  expect(turned).toMatchObject({ grid: ROWS, swapGrid: undefined });
});

test("a grid without rows doesn't replace the visible one", () => {
  const { widget } = merge({ swapGrid: ROWS }, { swapGrid: { rows: {}, records: null } });
  expect(widget.swapGrid).toEqual(ROWS);
});

test.each<[string, JsonObject, JsonObject, string]>([
  [
    "from a server that sends `chartDirty` can change the mode",
    { chartDirty: false },
    { mode: "grid" },
    "grid",
  ],
  [
    "from a server that never sends `chartDirty` doesn't change the mode",
    {},
    { mode: "grid" },
    "chart",
  ],
  ['with the mode "other" always changes the mode', {}, { mode: "other" }, "other"],
])("an answer %s", (_, more, properties, mode) => {
  const { widget } = merge({ properties: { mode: "chart" } }, { ...more, properties });
  expect(widget.properties?.mode).toBe(mode);
});

test("an answer is merged into the context, but replaces the grouping as a whole", () => {
  const [by, key] = [{ keyId: 1, dimId: 2 }, { keyId: 1 }];
  const { widget } = merge(
    { context: { selectedFirstBy: by, crossBy: by, keyList: { isListOn: false, a: 1 } } },
    { context: { selectedFirstBy: key, crossBy: key, keyList: { isListOn: true } } },
  );
  expect(widget.context).toEqual({
    selectedFirstBy: key,
    crossBy: key,
    keyList: { isListOn: true, a: 1 },
  });
});

test.each([
  [
    "shows those of a dimension after a change of its grouping",
    { selectedFirstBy: { keyId: 1, dimId: 2 } },
    false,
  ],
  ["still shows them after a change of its columns", { columnGroupOrder: {} }, true],
])("a widget for the members of a key %s", (_, context, isKeyListOn) => {
  const { widget } = merge({ context: { keyList: { isListOn: true } } }, { context });
  expect(widget.showsKeyMembers).toBe(isKeyListOn);
});

test("an answer with more rows doesn't remove the parts of the context that are null in it", () => {
  const context = { parameters: { measures: 2 } };
  const { widget } = merge(
    { context },
    { context: { parameters: null } },
    { keepExpansions: true },
  );
  expect(widget.context).toEqual(context);
});

test("an answer resets the page of a chart, unless the user searched a member", () => {
  const chart = { widgetInfo: { paging: { selectedIndex: 4, pageSize: 9 } } };
  const forgotten = { widgetInfo: { paging: { selectedIndex: -1, pageSize: 9 } } };
  expect(merge({ chart }, {}).widget.chart).toEqual(forgotten);
  expect(merge({}, { chart }).widget.chart).toEqual(forgotten);
  expect(merge({}, { chart }, { showsSearchedMember: true }).widget.chart).toEqual(chart);
});

test("an answer replaces the list of expanded rows, unless it only contains more rows", () => {
  const before = { expandedHostCodes: ["a"] };
  const answer = { expandedHostCodes: ["b"] };
  const read = ({ parameters }: ReturnType<typeof merge>) =>
    parameters.getWidgetParameter(7, "expandedHostCodes");
  expect(read(merge(before, answer))).toEqual(["b"]);
  expect(read(merge(before, answer, { keepExpansions: true }))).toEqual(["a"]);
});

test("the list of links stays open after an answer", () => {
  const { widget } = merge(
    { properties: { widgetContent: { isPinned: true } } },
    { properties: { widgetContent: { isPinned: false, contentTitle: "More" } } },
  );
  expect(widget.properties?.widgetContent).toEqual({ isPinned: true, contentTitle: "More" });
});
