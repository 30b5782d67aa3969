import { expect, test } from "vitest";
import { Widget } from "./Widget.ts";

test("what a chart says of its form counts over the widget's properties, also by null", () => {
  const properties = { chartSeriesType: "line", chartSelectMode: "dates", hideXAxis: true };
  const widgetInfo = { chartSelectMode: null, hideXAxis: false, pageSize: null };
  const widget = new Widget({ properties, chart: { widgetInfo } });
  expect(widget.getWidgetInfo()).toEqual({ chartSeriesType: "line", hideXAxis: false });
});
