import { addDefaults } from "../merge.ts";
import { composeMessage } from "../message.ts";
import type { ChartOptions } from "../options.ts";
import type { ComposeChart } from "../scene.ts";
import { composeGauge, gaugeTypes } from "./gauge/compose.ts";
import { composePieOrFunnel, pieAndFunnelTypes } from "./parts/compose.ts";

/** All values of the option `type` for gauges, pies and funnels. */
export const roundTypes: readonly string[] = [...gaugeTypes, ...pieAndFunnelTypes];

function withDefaults({ plotOptions = {}, series = [], ...options }: ChartOptions): ChartOptions {
  const filled = series.map((one) =>
    addDefaults(one, plotOptions[one.type ?? ""] ?? {}, plotOptions.series ?? {}),
  );
  return { ...options, series: filled };
}

export const composeRound: ComposeChart = (given) => {
  const input = { ...given, options: withDefaults(given.options) };
  const isGauge = gaugeTypes.includes(input.options.series?.[0]?.type ?? "");
  // If the options of a gauge contain a title, it is a message that is shown instead of the gauge.
  return isGauge ? (composeMessage(input) ?? composeGauge(input)) : composePieOrFunnel(input);
};
