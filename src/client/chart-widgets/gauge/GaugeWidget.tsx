import { observer } from "mobx-react-lite";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { ChartContentView } from "../ChartContentView.tsx";
import { readWidgetChart } from "../readWidgetChart.ts";
import { NumericGauge } from "./NumericGauge.tsx";
import { isNumeric, pointOf } from "./prepareGauge.ts";

/** A number, or the chart that shows it, or says why there is neither. */
export const GaugeWidget = observer(function GaugeWidget(props: WidgetContentProps) {
  const { chart, properties } = props.widget;
  const given = readWidgetChart(chart ?? {});
  const hasNumber = isNumeric(properties) && pointOf(given) && !given.title?.text;
  const View = hasNumber ? NumericGauge : ChartContentView;
  return <View {...props} />;
});
