import { addDefaults } from "../merge.ts";
import { composeMessage } from "../message.ts";
import type { ChartOptions } from "../options.ts";
import type { ComposeChart } from "../scene.ts";
import { composeGauge, gaugeTypes } from "./gauge/compose.ts";
import { composePieOrFunnel, pieAndFunnelTypes } from "./parts/compose.ts";

/** The names of all types of gauges, pies and funnels in the options. */
export const roundTypes: readonly string[] = [...gaugeTypes, ...pieAndFunnelTypes];

/** Adds the defaults from `plotOptions` to the series. */
function withDefaults({ plotOptions = {}, series = [], ...options }: ChartOptions): ChartOptions {
  const filled = series.map((one) =>
    addDefaults(one, plotOptions[one.type ?? ""] ?? {}, plotOptions.series ?? {}),
  );
  return { ...options, series: filled };
}

export const composeRound: ComposeChart = (given) => {
  const input = { ...given, options: withDefaults(given.options) };
  const isGauge = gaugeTypes.includes(input.options.series?.[0]?.type ?? "");
  // The title of a gauge is always a message that replaces the gauge.
  return isGauge ? (composeMessage(input) ?? composeGauge(input)) : composePieOrFunnel(input);
};
