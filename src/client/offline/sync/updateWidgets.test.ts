import { expect, test } from "vitest";
import { WidgetParameters } from "../../widgets/WidgetParameters.ts";
import { updateWidgets } from "./updateWidgets.ts";

test.each([
  ["marks as not loaded", { isLoaded: false }],
  ["contains without figures", { title: "Sales" }],
])("a widget that one of the answers %s keeps its figures", (_, answerFields) => {
  const stored = { id: 1, type: "trend", isLoaded: true, chart: { series: [] } };
  const whole = { ...stored, chart: { series: [1] } };
  const named = { id: 1, type: "trend", ...answerFields };
  expect(updateWidgets([stored], [whole], [named], new WidgetParameters())).toEqual([stored]);
  expect(updateWidgets([stored], [named], [whole], new WidgetParameters())).toEqual([stored]);
});

test("combines both answers about a widget, and removes its old figures", () => {
  const stored = { id: 1, type: "trend", title: "Sales", isLoaded: true, expandedGrid: { old: 1 } };
  const shown = {
    id: 1,
    type: "trend",
    chart: { series: [] },
    context: { crossBy: null, columnGroupOrder: null },
  };
  const turned = { id: 1, swapGrid: { records: [] }, context: { columnGroupOrder: { a: [] } } };
  const [widget, ...others] = updateWidgets([stored], [shown], [turned], new WidgetParameters());
  expect(others).toEqual([]);
  expect(widget).toMatchObject({
    id: 1,
    title: "Sales",
    chart: { series: [] },
    swapGrid: { records: [] },
    expandedGrid: undefined,
    context: { crossBy: null, columnGroupOrder: { a: [] } },
  });
});
