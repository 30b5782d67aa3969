import type { AxisOptions, ChartOptions } from "../options.ts";
import type { Box } from "../shapes.ts";
import { createFont, type Font, lineHeight } from "../text.ts";
import { theme } from "../theme.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import type { PlacedValueAxis } from "./axes/placeAxes.ts";
import { LABEL_DISTANCE } from "./axes/placeText.ts";
import type { PlotData } from "./readPlotData.ts";

const TITLE_DISTANCE = 4;
/**
 * Two opposite margins can take up to this share of the chart. Larger ones are ignored, because they would
 * leave no room for the plot.
 */
const MAX_MARGINS_SHARE = 0.9;
export const SCROLLBAR_SPACE = 14;

export interface Margins {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

type OptionalMargin = number | undefined;

/** The margins from the options. Undefined ones are calculated. */
export type FixedMargins = { readonly [Side in keyof Margins]: OptionalMargin };

/**
 * Checks the margins on two opposite sides. If they leave no room for the plot, only those that take less
 * than half of the chart are used.
 */
function checkMargins(
  one: OptionalMargin,
  other: OptionalMargin,
  length: number,
): readonly [OptionalMargin, OptionalMargin] {
  const most = length * MAX_MARGINS_SHARE;
  const isFitting = Math.abs(one ?? 0) + Math.abs(other ?? 0) < most;
  const checkMargin = (set: OptionalMargin) =>
    isFitting || Math.abs(set ?? 0) < most / 2 ? set : undefined;
  return [checkMargin(one), checkMargin(other)];
}

export function getSpacing(
  { chart = {} }: ChartOptions,
  { width, height }: Pick<Box, "width" | "height">,
): Margins {
  const { spacing = [], spacingTop, spacingRight, spacingBottom, spacingLeft } = chart;
  const [ofTop, ofRight, ofBottom, ofLeft] = spacing;
  const [top = 10, bottom = 3] = checkMargins(
    spacingTop ?? ofTop,
    spacingBottom ?? ofBottom,
    height,
  );
  const [left = 3, right = 3] = checkMargins(spacingLeft ?? ofLeft, spacingRight ?? ofRight, width);
  return { top, right, bottom, left };
}

export function getFixedMargins(
  { chart = {} }: ChartOptions,
  { width, height }: Pick<Box, "width" | "height">,
): FixedMargins {
  const [top, bottom] = checkMargins(chart.marginTop, chart.marginBottom, height);
  const [left, right] = checkMargins(chart.marginLeft, chart.marginRight, width);
  return { top, right, bottom, left };
}

export function getAxisLabelFont({ labels }: AxisOptions, { family, size }: Font): Font {
  return createFont(family, size, labels?.style);
}

export function getAxisTitleFont({ title }: AxisOptions, { family, size }: Font): Font {
  return createFont(family, size, title?.style);
}

export function getAxisTitleHeight(options: AxisOptions, font: Font): number {
  return options.title?.text ? lineHeight(getAxisTitleFont(options, font)) + TITLE_DISTANCE : 0;
}

/**
 * Returns the room above the plot for the labels of the highest points. They need it only if the options fix
 * the end of the axis. Otherwise, the axis is extended for them.
 */
export function calculateHeadroom({
  isInverted,
  valueAxisOptions,
  labels,
}: Omit<PlotData, "headroom">): number {
  if (isInverted) return 0;
  let headroom = 0;
  for (const { series, index, height, options } of labels) {
    const { autoMax, max } = valueAxisOptions[series.yAxis] ?? {};
    const isAtEnd = autoMax === false && typeof max === "number" && (series.ys[index] ?? 0) >= max;
    const mayLeavePlot = options.overflow === "none" || options.crop === false;
    if (!isAtEnd || !mayLeavePlot) continue;
    headroom = Math.max(headroom, height + series.type.radiusOf(series) + TITLE_DISTANCE);
  }
  return headroom;
}

export function hasLabels({ labels }: AxisOptions): boolean {
  return labels?.enabled !== false;
}

/**
 * Whether the labels of a value axis are inside the plot. This is the case if the axis is vertical, and its
 * labels are aligned towards the plot.
 */
export function areLabelsInsidePlot(
  { labels, opposite = false }: AxisOptions,
  isInverted: boolean,
): boolean {
  return !isInverted && labels?.align === (opposite ? "right" : "left");
}

function sumThickness(valueAxes: readonly PlacedValueAxis[], isOpposite: boolean): number {
  let sum = 0;
  for (const { options, thickness } of valueAxes) {
    if (Boolean(options.opposite) === isOpposite) sum += thickness;
  }
  return sum;
}

/**
 * Returns the height that the labels, groups and title of the main axis need below the plot, or their width
 * beside it.
 */
function getMainAxisThickness(
  { isMainAxisVisible, mainAxisOptions, font }: PlotData,
  mainAxis: MainAxis,
): number {
  if (!isMainAxisVisible) return 0;
  const title = getAxisTitleHeight(mainAxisOptions, font);
  if (!hasLabels(mainAxisOptions) || mainAxis.labels.length === 0) return title;
  const levels = mainAxis.groupLevels.reduce((room, { thickness }) => room + thickness, 0);
  return LABEL_DISTANCE + Math.ceil(mainAxis.labelThickness) + levels + title;
}

/**
 * Returns the distances between the edges of the chart and the plot. Margins from the options replace the
 * calculated ones. Only at the top, the space for titles is added to them.
 */
export function calculateMargins(
  plotData: PlotData,
  valueAxes: readonly PlacedValueAxis[],
  mainAxis: MainAxis | undefined,
): Margins {
  const { spacing, fixedMargins, isInverted, font } = plotData;
  const near = sumThickness(valueAxes, false);
  const far = sumThickness(valueAxes, true);
  const mainDepth = mainAxis
    ? getMainAxisThickness(plotData, mainAxis)
    : LABEL_DISTANCE + lineHeight(font);
  const scrollbar = mainAxis?.visibleMembers ? SCROLLBAR_SPACE : 0;
  const axisTitles = Math.max(
    ...valueAxes.map((axis) => (axis.visible ? getAxisTitleHeight(axis.options, font) : 0)),
    0,
  );
  const free = Math.max(fixedMargins.top ?? spacing.top, plotData.headroom);
  const top = free + (plotData.options.title?.text ? theme.titleSize * 2 : 0);
  const needed = isInverted
    ? { top: far, right: scrollbar, bottom: near, left: mainDepth }
    : { top: axisTitles, right: far, bottom: mainDepth + scrollbar, left: near };
  return {
    top: top + needed.top,
    right: fixedMargins.right ?? spacing.right + needed.right,
    bottom: fixedMargins.bottom ?? spacing.bottom + needed.bottom,
    left: fixedMargins.left ?? spacing.left + needed.left,
  };
}

export function getPlotBox(
  { width, height }: PlotData,
  { top, right, bottom, left }: Margins,
): Box {
  return {
    left,
    top,
    width: Math.max(width - left - right, 0),
    height: Math.max(height - top - bottom, 0),
  };
}
