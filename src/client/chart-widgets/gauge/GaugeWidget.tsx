import { observer } from "mobx-react-lite";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { ChartContent } from "../ChartContent.ts";
import { ChartContentView } from "../ChartContentView.tsx";
import { NumericGauge } from "./NumericGauge.tsx";
import { isNumeric, pointOf } from "./prepareGauge.ts";

/** A number, or the chart that shows it, or says why there is neither. */
export const GaugeWidget = observer(function GaugeWidget(props: WidgetContentProps) {
  const { widget, host } = props;
  const { given } = host.contentOf(widget, ChartContent);
  const hasNumber = isNumeric(widget.properties) && pointOf(given) && !given.title?.text;
  const View = hasNumber ? NumericGauge : ChartContentView;
  return <View {...props} />;
});
