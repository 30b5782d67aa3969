import type { WidgetViews } from "../widgets/widgetViews.ts";
import { ChartContentView } from "./ChartContentView.tsx";
import { GaugeWidget } from "./gauge/GaugeWidget.tsx";
import { chartWidgetTypes } from "./preparation/chartKinds.ts";

/** The widgets that show members or dates in a chart, by their type. */
export const chartViews: WidgetViews = {
  ...Object.fromEntries(chartWidgetTypes.map((type) => [type, ChartContentView])),
  gauge: GaugeWidget,
};
