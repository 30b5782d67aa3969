import { expect, test } from "vitest";
import { WidgetParameters } from "../../widgets/WidgetParameters.ts";
import { updateWidgets } from "./updateWidgets.ts";

test.each([
  ["marks as not loaded", { isLoaded: false }],
  ["contains without figures", { title: "Sales" }],
])("a widget that one of the answers %s keeps its figures", (_, news) => {
  const kept = { id: 1, type: "trend", isLoaded: true, chart: { series: [] } };
  const whole = { ...kept, chart: { series: [1] } };
  const named = { id: 1, type: "trend", ...news };
  expect(updateWidgets([kept], [whole], [named], new WidgetParameters())).toEqual([kept]);
  expect(updateWidgets([kept], [named], [whole], new WidgetParameters())).toEqual([kept]);
});

test("combines both answers about a widget, and removes its old figures", () => {
  const kept = { id: 1, type: "trend", title: "Sales", isLoaded: true, expandedGrid: { old: 1 } };
  const shown = {
    id: 1,
    type: "trend",
    chart: { series: [] },
    context: { crossBy: null, columnGroupOrder: null },
  };
  const turned = { id: 1, swapGrid: { records: [] }, context: { columnGroupOrder: { a: [] } } };
  const [widget, ...others] = updateWidgets([kept], [shown], [turned], new WidgetParameters());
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
