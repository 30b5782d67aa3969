import { composeTitleMessage } from "../composeTitleMessage.ts";
import { addDefaults } from "../merge.ts";
import type { ChartOptions } from "../options.ts";
import type { ComposeChart } from "../scene.ts";
import { composeGauge, gaugeTypes } from "./gauge/composeGauge.ts";
import { composePieOrFunnel, pieAndFunnelTypes } from "./parts/composePieOrFunnel.ts";

/** All values of the option `type` for gauges, pies and funnels. */
export const roundChartTypes: readonly string[] = [...gaugeTypes, ...pieAndFunnelTypes];

function withDefaults({ plotOptions = {}, series = [], ...options }: ChartOptions): ChartOptions {
  const filled = series.map((one) =>
    addDefaults(one, plotOptions[one.type ?? ""] ?? {}, plotOptions.series ?? {}),
  );
  return { ...options, series: filled };
}

export const composeRoundChart: ComposeChart = (chartInput) => {
  const input = { ...chartInput, options: withDefaults(chartInput.options) };
  const isGauge = gaugeTypes.includes(input.options.series?.[0]?.type ?? "");
  // If the options of a gauge contain a title, it is a message that is shown instead of the gauge.
  return isGauge ? (composeTitleMessage(input) ?? composeGauge(input)) : composePieOrFunnel(input);
};
