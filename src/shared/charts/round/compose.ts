import { deepMergeIf } from "../merge.ts";
import type { ChartOptions } from "../options.ts";
import type { Compose } from "../scene.ts";
import { drawMessage } from "./frame.ts";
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
  const { title, series } = input.options;
  if (title?.text) return { shapes: drawMessage(input, title.text), find: () => undefined };
  const isGauge = gaugeTypes.includes(series?.[0]?.type ?? "");
  return isGauge ? composeGauge(input) : composeParts(input);
};
