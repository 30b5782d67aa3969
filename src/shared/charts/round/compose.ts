import { deepMergeIf } from "../merge.ts";
import { composeMessage } from "../message.ts";
import type { ChartOptions } from "../options.ts";
import type { Compose } from "../scene.ts";
import { composeGauge, gaugeTypes } from "./gauge/compose.ts";
import { composeParts, partsTypes } from "./parts/compose.ts";

/** Charts of one value, and of the parts of a whole, as options name them. */
export const roundTypes: readonly string[] = [...gaugeTypes, ...partsTypes];

/** The series with whatever it takes from the chart's defaults. */
function withDefaults({ plotOptions = {}, series = [], ...options }: ChartOptions): ChartOptions {
  const filled = series.map((one) =>
    deepMergeIf(one, plotOptions[one.type ?? ""] ?? {}, plotOptions.series ?? {}),
  );
  return { ...options, series: filled };
}

export const composeRound: Compose = (given) => {
  const input = { ...given, options: withDefaults(given.options) };
  const isGauge = gaugeTypes.includes(input.options.series?.[0]?.type ?? "");
  // Gauges have no other titles.
  return isGauge ? (composeMessage(input) ?? composeGauge(input)) : composeParts(input);
};
