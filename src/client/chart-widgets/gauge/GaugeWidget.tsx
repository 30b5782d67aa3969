import { observer } from "mobx-react-lite";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { ChartContentView } from "../ChartContentView.tsx";
import { readWidgetChart } from "../WidgetChart.ts";
import { NumericGauge } from "./NumericGauge.tsx";
import { isNumeric } from "./prepareGauge.ts";

/** A number, or the chart that shows it. A title says why there is neither. */
export const GaugeWidget = observer(function GaugeWidget(props: WidgetContentProps) {
  const { chart, properties } = props.widget;
  const hasTitle = Boolean(readWidgetChart(chart ?? {}).title?.text);
  const View = isNumeric(properties) && !hasTitle ? NumericGauge : ChartContentView;
  return <View {...props} />;
});
