import type { ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";
import { formatAxisValues } from "../../template.ts";
import type { Font } from "../../text.ts";
import {
  areLabelsInsidePlot,
  getAxisLabelFont,
  getAxisTitleFont,
  getAxisTitleHeight,
  getPlotBox,
  hasLabels,
  type Margins,
} from "../margins.ts";
import type { PlotData } from "../readPlotData.ts";
import type { Series } from "../series.ts";
import { readCategories } from "./categories.ts";
import { layOutDateAxis, layOutNumberAxis } from "./continuousAxis.ts";
import { createValueAxes } from "./createValueAxes.ts";
import type { MainAxis, MainAxisInput } from "./mainAxis.ts";
import { layOutMeasureAxis } from "./measureAxis.ts";
import { layOutMemberAxis } from "./memberAxis.ts";
import { getRotatedSize, getVerticalLabelOffset, LABEL_DISTANCE } from "./placeText.ts";
import { scaleValueAxes } from "./scaleValueAxes.ts";

const MAX_TITLE_WIDTH = 70;

export interface PlacedValueAxis extends Range {
  readonly options: ValueAxisOptions;
  readonly visible: boolean;
  readonly ticks: readonly number[];
  readonly tickLabels: readonly string[];
  readonly font: Font;
  /** The height of the axis below or above the plot, or its width beside the plot, in pixels. */
  readonly thickness: number;
  /**
   * The distance between the plot and the axis, in pixels. It is 0 unless there are other axes in between.
   */
  readonly offset: number;
}

/** Returns the height of the labels and title of a horizontal axis, or their width at a vertical axis. */
function getValueAxisThickness(
  { isInverted, font, measure }: PlotData,
  {
    options,
    tickLabels,
    ...axis
  }: Pick<PlacedValueAxis, "options" | "tickLabels" | "font" | "offset">,
): number {
  const widest = Math.max(...tickLabels.map((text) => measure(text, axis.font)), 0);
  const [, below] = getRotatedSize(widest, axis.font, options.labels?.rotation ?? 0);
  const depth = isInverted ? below + getVerticalLabelOffset(options.labels, axis.font) : widest;
  const areBeside = tickLabels.length > 0 && !areLabelsInsidePlot(options, isInverted);
  const labels = areBeside ? Math.ceil(depth) + LABEL_DISTANCE : 0;
  if (isInverted) return labels + getAxisTitleHeight(options, font);
  // If no other axis is between this one and the plot, its title can extend over the plot, and needs no space
  // here.
  if (axis.offset === 0 || !options.title?.text) return labels;
  const title = measure(options.title.text, getAxisTitleFont(options, font)) + LABEL_DISTANCE;
  return Math.max(labels, Math.min(title, MAX_TITLE_WIDTH));
}

/**
 * The space for which the value axes are laid out. Their layout also changes this space, so `layOutPlot`
 * repeats it until both match.
 */
export interface ValueAxisSpace {
  /** The length of the value axes, in pixels. */
  readonly length: number;
  /** The members whose values must fit on the axes. Undefined means all members. */
  readonly fittedMembers: Range | undefined;
  /** The width of a point along the main axis, in pixels. */
  readonly pointWidth: number;
  /** The least `thickness` of each value axis, by the index of the axis. */
  readonly minThicknesses?: readonly number[];
}

/**
 * Returns the template for the labels of an axis. If the axis shows shares in percent, a template without a
 * percent sign is replaced, because it is meant for values: "{value} €".
 */
function getTickFormat(
  series: readonly Series[],
  template: string | undefined,
): string | undefined {
  const areShares = series.length > 0 && series.every((one) => one.options.stacking === "percent");
  return areShares && !template?.includes("%") ? "{value}%" : template;
}

export function placeValueAxes(plotData: PlotData, space: ValueAxisSpace): PlacedValueAxis[] {
  const { locale, isInverted, valueAxisOptions, series, labels } = plotData;
  const input = { options: valueAxisOptions, series, labels, isInverted, ...space };
  const axes = createValueAxes(input);
  const usedSpace = { near: 0, far: 0 };
  return scaleValueAxes(axes).map((scale, index) => {
    const { options = {}, visible = false } = axes[index] ?? {};
    const hasTexts = visible && hasLabels(options);
    const visibleSeries = series.filter(({ visible: isSeen, yAxis }) => isSeen && yAxis === index);
    const format = getTickFormat(visibleSeries, options.labels?.format);
    const tickLabels = hasTexts ? formatAxisValues(scale.ticks, locale, format) : [];
    const font = getAxisLabelFont(options, plotData.font);
    const side = options.opposite ? "far" : "near";
    const offset = usedSpace[side];
    const needed = visible
      ? getValueAxisThickness(plotData, { options, tickLabels, font, offset })
      : 0;
    const thickness = Math.max(needed, space.minThicknesses?.[index] ?? 0);
    usedSpace[side] += thickness;
    return { ...scale, options, visible, tickLabels, font, thickness, offset };
  });
}

function layOutMainAxis(input: MainAxisInput): MainAxis {
  const categories = readCategories(input.options);
  if (categories?.names.length) return layOutMemberAxis(input, categories);
  if (input.series.some(({ type }) => type.comparesMeasures)) return layOutMeasureAxis(input);
  return input.options.type === "datetime" ? layOutDateAxis(input) : layOutNumberAxis(input);
}

export function placeMainAxis(plotData: PlotData, margins: Margins): MainAxis {
  const {
    isInverted,
    mainAxisOptions,
    series,
    width,
    mainAxisFont,
    measure,
    locale,
    scrollPosition,
  } = plotData;
  const plot = getPlotBox(plotData, margins);
  return layOutMainAxis({
    options: mainAxisOptions,
    series,
    length: isInverted ? plot.height : plot.width,
    chartWidth: width,
    spaceBefore: isInverted ? margins.top : margins.left,
    spaceAfter: isInverted ? margins.bottom : margins.right,
    isVertical: isInverted,
    font: mainAxisFont,
    measure,
    locale,
    scrollPosition,
  });
}
