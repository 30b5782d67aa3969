import { observer } from "mobx-react-lite";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { ChartContent } from "../ChartContent.ts";
import { ChartContentView } from "../ChartContentView.tsx";
import { getGaugePoint, isNumericGauge } from "./createGaugeOptions.ts";
import { NumericGauge } from "./NumericGauge.tsx";

/**
 * Shows a gauge as a number or as a chart. The chart also shows the server's message if there is no value.
 */
export const GaugeWidget = observer(function GaugeWidget(props: WidgetContentProps) {
  const { widget, host } = props;
  const { serverChart } = host.contentOf(widget, ChartContent);
  const hasNumber =
    isNumericGauge(widget.properties) && getGaugePoint(serverChart) && !serverChart.title?.text;
  const View = hasNumber ? NumericGauge : ChartContentView;
  return <View {...props} />;
});
