import type { ColorScale } from "../colorScale.ts";
import type { AxisOptions, ChartOptions, MainAxisOptions, ValueAxisOptions } from "../options.ts";
import type { ChartInput } from "../scene.ts";
import { type Font, getChartFont, type MeasureText } from "../text.ts";
import { theme } from "../theme.ts";
import type { ScrollPosition } from "./axes/mainAxis.ts";
import {
  calculateHeadroom,
  type FixedMargins,
  getAxisLabelFont,
  getFixedMargins,
  getSpacing,
  type Margins,
} from "./margins.ts";
import { makePointLabels, type PointLabel } from "./pointLabels.ts";
import { readSeries } from "./readSeries.ts";
import type { Series } from "./series.ts";
import { stackSeries } from "./stacks.ts";

export interface PlotInput extends ChartInput {
  readonly scrollPosition?: ScrollPosition | undefined;
  readonly colorScale?: ColorScale | undefined;
}

/**
 * What the options mean for a chart, before its axes have positions. For example, series are already stacked,
 * and labels have their texts.
 */
export interface PlotData {
  readonly options: ChartOptions;
  readonly width: number;
  readonly height: number;
  readonly font: Font;
  readonly mainAxisFont: Font;
  readonly measure: MeasureText;
  readonly locale: string;
  readonly isInverted: boolean;
  readonly mainAxisOptions: MainAxisOptions;
  readonly isMainAxisVisible: boolean;
  readonly valueAxisOptions: readonly ValueAxisOptions[];
  readonly series: readonly Series[];
  readonly labels: readonly PointLabel[];
  readonly spacing: Margins;
  readonly fixedMargins: FixedMargins;
  /** The room above the plot for the labels of the highest points, in pixels. */
  readonly headroom: number;
  readonly scrollPosition: ScrollPosition | undefined;
}

function isAxisVisible({ visible }: AxisOptions): boolean {
  return visible !== false && visible !== "partial";
}

export function readPlotData(input: PlotInput): PlotData {
  const {
    options,
    width,
    height,
    measure,
    locale = "en",
    hidden,
    scrollPosition,
    colorScale,
  } = input;
  const isInverted = options.chart?.inverted === true;
  const font = getChartFont(input, theme.textSize);
  const valueAxisOptions = options.yAxis?.length ? options.yAxis : [{}];
  const mainAxisOptions = options.xAxis?.[0] ?? {};
  const series = stackSeries(readSeries(options, hidden, colorScale), options);
  const settings = { family: font.family, size: theme.textSize, measure, locale };
  const labels = series.flatMap((one) =>
    makePointLabels(one, valueAxisOptions[one.yAxis], settings),
  );
  const plotData = {
    options,
    width,
    height,
    measure,
    locale,
    scrollPosition,
    font,
    mainAxisFont: getAxisLabelFont(mainAxisOptions, font),
    isInverted,
    spacing: getSpacing(options, input),
    fixedMargins: getFixedMargins(options, input),
    mainAxisOptions,
    isMainAxisVisible: isAxisVisible(mainAxisOptions) && series.some(({ visible }) => visible),
    valueAxisOptions,
    series,
    labels,
  };
  return { ...plotData, headroom: calculateHeadroom(plotData) };
}
