import { composePlot } from "./plot/PlotScene.ts";
import { plotTypeNames } from "./plot/readSeries.ts";
import { composeRoundChart, roundChartTypes } from "./round/composeRoundChart.ts";
import type { ComposeChart } from "./scene.ts";
import { composeTreemap } from "./tiles/composeTreemap.ts";

const DEFAULT_TYPE = "line";

/** The functions that compose charts, by the type of the first series. */
const composers = new Map<string, ComposeChart>([
  ...plotTypeNames.map((type) => [type, composePlot] as const),
  ["treemap", composeTreemap],
  ...roundChartTypes.map((type) => [type, composeRoundChart] as const),
]);

/** All types that the first series of a chart can have. */
export const seriesTypes: readonly string[] = [...composers.keys()];

export const composeChart: ComposeChart = (input, previousScene) => {
  const type = input.options.series?.[0]?.type ?? DEFAULT_TYPE;
  const composer = composers.get(type);
  if (!composer) throw new Error(`There are no charts of the type "${type}".`);
  return composer(input, previousScene);
};
