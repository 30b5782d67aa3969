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

test("an answer changes only what it mentions, and says nothing by leaving it empty", () => {
  const shown = { title: "Sales", isLoaded: true, chart: { series: [] } };
  const { parameters, widget } = merge(
    { ...shown, message: "No data", grid: { rows: 1 }, expandedHostCodes: ["a"] },
    { title: null, chart: null, expandedHostCodes: null, grid: { rows: 2 } },
  );
  expect(widget).toMatchObject({ ...shown, grid: { rows: 2 }, message: "" });
  expect(parameters.getWidgetParameter(7, "expandedHostCodes")).toEqual(["a"]);
});

test("a view of somebody's own shows its page, or why there is none", () => {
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

test("what is told beside the figures leaves the reason why there are none", () => {
  const before = { message: "No data", chart: { series: [] } };
  expect(merge(before, { rangeGrid: null, message: "" }).widget).toMatchObject(before);
});

test("a property that is null is not there, from the first answer on", () => {
  const properties = { mode: "chart", showChartType: null };
  const widget = createWidget({ id: 7, properties }, new WidgetParameters());
  expect(widget.properties).toEqual({ mode: "chart" });
});

test.each([[null], [{ mode: "chart" }], [undefined]])(
  "a button keeps its caption and action when its properties are %j",
  (properties) => {
    const kept = { text: "Last 30 Days", actionType: "filter" };
    const { widget } = merge({ type: "button", properties: kept }, { properties });
    expect(widget.properties).toMatchObject(kept);
  },
);

test("a setting that is not sent is off, but a widget keeps its place, its form and its links", () => {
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

test("until its figures come, a widget has the form that its user has chosen", () => {
  const parameters = new WidgetParameters([{ id: 7, mode: "grid" }]);
  const announced = { id: 7, type: "trend", properties: { mode: "chart" } };
  const modeOf = (answer: JsonObject) => createWidget(answer, parameters).properties?.mode;
  expect(modeOf({ ...announced, isLoaded: false })).toBe("grid");
  expect(modeOf({ ...announced, chart: { series: [] } })).toBe("chart");
});

test.each([
  ["is told whom it is about now", { memberList: { selectedMember: {} } }, undefined],
  ["is told nothing of that", { grid: ROWS }, true],
])("a widget about several members that %s", (_, answer, expected) => {
  const { widget } = merge({ isFocusControlledByAnyCollection: true }, answer);
  expect(widget.isFocusControlledByAnyCollection).toBe(expected);
});

test("of several forms of rows the first that is there counts", () => {
  const { widget } = merge({ expandedGrid: { old: 1 } }, { swapGrid: ROWS, expandedGrid: {} });
  expect(widget.swapGrid).toEqual(ROWS);
  expect(widget.expandedGrid).toEqual({ old: 1 });
  const older = merge({ grid: { old: 1 } }, { grid: null, swapGrid: ROWS }).widget;
  expect(older).toMatchObject({ grid: undefined, swapGrid: ROWS });
  const turned = merge({ swapGrid: { records: [] } }, { grid: ROWS }).widget;
  expect(turned).toMatchObject({ grid: ROWS, swapGrid: undefined });
});

test("a grid without rows doesn't take the place of the one on show", () => {
  const { widget } = merge({ swapGrid: ROWS }, { swapGrid: { rows: {}, records: null } });
  expect(widget.swapGrid).toEqual(ROWS);
});

test.each<[string, JsonObject, JsonObject, string]>([
  ["a server that knows of stale charts", { chartDirty: false }, { mode: "grid" }, "grid"],
  ["one that never speaks of them", {}, { mode: "grid" }, "chart"],
  ["a mode that is neither", {}, { mode: "other" }, "other"],
])("the mode after an answer of %s", (_, more, properties, mode) => {
  const { widget } = merge({ properties: { mode: "chart" } }, { ...more, properties });
  expect(widget.properties?.mode).toBe(mode);
});

test("the context is mixed, but what it is grouped by comes whole", () => {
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
  ["is grouped by something else", { selectedFirstBy: { keyId: 1, dimId: 2 } }, false],
  ["has other columns", { columnGroupOrder: {} }, true],
])("a key list that %s", (_, context, isKeyListOn) => {
  const { widget } = merge({ context: { keyList: { isListOn: true } } }, { context });
  expect(widget.isKeyListOn).toBe(isKeyListOn);
});

test("rows that were opened take nothing from the context that is not told beside them", () => {
  const context = { parameters: { measures: 2 } };
  const { widget } = merge(
    { context },
    { context: { parameters: null } },
    { keepExpansions: true },
  );
  expect(widget.context).toEqual(context);
});

test("the page of a chart is forgotten, unless the answer goes to a member", () => {
  const chart = { widgetInfo: { paging: { selectedIndex: 4, pageSize: 9 } } };
  const forgotten = { widgetInfo: { paging: { selectedIndex: -1, pageSize: 9 } } };
  expect(merge({ chart }, {}).widget.chart).toEqual(forgotten);
  expect(merge({}, { chart }).widget.chart).toEqual(forgotten);
  expect(merge({}, { chart }, { isGoto: true }).widget.chart).toEqual(chart);
});

test("expanded rows travel with the widget's parameters, unless the client keeps its own", () => {
  const before = { expandedHostCodes: ["a"] };
  const answer = { expandedHostCodes: ["b"] };
  const read = ({ parameters }: ReturnType<typeof merge>) =>
    parameters.getWidgetParameter(7, "expandedHostCodes");
  expect(read(merge(before, answer))).toEqual(["b"]);
  expect(read(merge(before, answer, { keepExpansions: true }))).toEqual(["a"]);
});

test("links that the user unfolded stay unfolded", () => {
  const { widget } = merge(
    { properties: { widgetContent: { isPinned: true } } },
    { properties: { widgetContent: { isPinned: false, contentTitle: "More" } } },
  );
  expect(widget.properties?.widgetContent).toEqual({ isPinned: true, contentTitle: "More" });
});
