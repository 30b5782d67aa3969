import type { WidgetViews } from "../widgets/widgetViews.ts";
import { ChartContentView } from "./ChartContentView.tsx";
import { GaugeWidget } from "./gauge/GaugeWidget.tsx";
import { chartWidgetTypes } from "./preparation/chartKinds.ts";

export const chartViews: WidgetViews = {
  ...Object.fromEntries(chartWidgetTypes.map((type) => [type, ChartContentView])),
  gauge: GaugeWidget,
};
