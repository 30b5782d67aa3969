import { expect, test } from "vitest";
import { Widget } from "./Widget.ts";

test("a chart's own settings override the properties of its widget, even if they are null", () => {
  const properties = { chartSeriesType: "line", chartSelectMode: "dates", hideXAxis: true };
  const widgetInfo = { chartSelectMode: null, hideXAxis: false, pageSize: null };
  const widget = new Widget({ properties, chart: { widgetInfo } });
  expect(widget.copyChartSettings()).toEqual({ chartSeriesType: "line", hideXAxis: false });
});
