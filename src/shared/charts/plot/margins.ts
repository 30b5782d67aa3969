import type { AxisOptions, ChartOptions } from "../options.ts";
import type { Box } from "../shapes.ts";
import { type Font, fontOf, lineHeight } from "../text.ts";
import { theme } from "../theme.ts";
import { LABEL_DISTANCE } from "./axes/labelsBelow.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import type { PlacedValueAxis } from "./axes/placeAxes.ts";
import type { Draft } from "./draft.ts";
import { markerRadius } from "./marks/marker.ts";

const TITLE_DISTANCE = 4;
/**
 * The largest share of the chart that two opposite margins can take. Larger ones would leave no room for the
 * plot, and are ignored.
 */
const MAX_MARGINS_SHARE = 0.9;
export const SCROLLBAR_SPACE = 14;

export interface Margins {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

type Free = number | undefined;

/** The margins from the options. Undefined ones are calculated. */
export type FixedMargins = { readonly [Side in keyof Margins]: Free };

/**
 * Checks the margins on two opposite sides. If they leave no room for the plot, only those that take less
 * than half of the chart are used.
 */
function checkMargins(one: Free, other: Free, length: number): readonly [Free, Free] {
  const most = length * MAX_MARGINS_SHARE;
  const isFitting = Math.abs(one ?? 0) + Math.abs(other ?? 0) < most;
  const keep = (set: Free) => (isFitting || Math.abs(set ?? 0) < most / 2 ? set : undefined);
  return [keep(one), keep(other)];
}

export function spacingOf(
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

export function fixedMarginsOf(
  { chart = {} }: ChartOptions,
  { width, height }: Pick<Box, "width" | "height">,
): FixedMargins {
  const [top, bottom] = checkMargins(chart.marginTop, chart.marginBottom, height);
  const [left, right] = checkMargins(chart.marginLeft, chart.marginRight, width);
  return { top, right, bottom, left };
}

export function labelFont({ labels }: AxisOptions, { family, size }: Font): Font {
  return fontOf(family, size, labels?.style);
}

export function titleFont({ title }: AxisOptions, { family, size }: Font): Font {
  return fontOf(family, size, title?.style);
}

export function titleRoom(options: AxisOptions, font: Font): number {
  return options.title?.text ? lineHeight(titleFont(options, font)) + TITLE_DISTANCE : 0;
}

/**
 * Returns the room above the plot for the labels of the highest points. They only need it if the end of their
 * axis is fixed.
 */
export function headroomOf({ isInverted, valueOptions, labels }: Omit<Draft, "headroom">): number {
  if (isInverted) return 0;
  let headroom = 0;
  for (const { series, index, height, options } of labels) {
    const { autoMax, max } = valueOptions[series.yAxis] ?? {};
    const isAtEnd = autoMax === false && typeof max === "number" && (series.ys[index] ?? 0) >= max;
    const mayLeavePlot = options.overflow === "none" || options.crop === false;
    if (!isAtEnd || !mayLeavePlot) continue;
    headroom = Math.max(headroom, height + markerRadius(series) + TITLE_DISTANCE);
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
export function areLabelsInside(
  { labels, opposite = false }: AxisOptions,
  isInverted: boolean,
): boolean {
  return !isInverted && labels?.align === (opposite ? "right" : "left");
}

function roomOn(values: readonly PlacedValueAxis[], isOpposite: boolean): number {
  let sum = 0;
  for (const { options, room } of values) {
    if (Boolean(options.opposite) === isOpposite) sum += room;
  }
  return sum;
}

/** Returns the room for the labels, groups and title of the main axis. */
function mainAxisRoom({ isMainVisible, mainOptions, font }: Draft, main: MainAxis): number {
  if (!isMainVisible) return 0;
  const title = titleRoom(mainOptions, font);
  if (!hasLabels(mainOptions) || main.labels.length === 0) return title;
  const levels = main.levels.reduce((room, { depth }) => room + depth, 0);
  return LABEL_DISTANCE + Math.ceil(main.depth) + levels + title;
}

/**
 * Returns the distances between the edges of the chart and the plot. Margins from the options replace the
 * calculated ones. At the top, titles always have room.
 */
export function marginsOf(
  draft: Draft,
  values: readonly PlacedValueAxis[],
  main: MainAxis | undefined,
): Margins {
  const { spacing, fixed, isInverted, font } = draft;
  const near = roomOn(values, false);
  const far = roomOn(values, true);
  const mainDepth = main ? mainAxisRoom(draft, main) : LABEL_DISTANCE + lineHeight(font);
  const scrollbar = main?.window ? SCROLLBAR_SPACE : 0;
  const axisTitles = Math.max(
    ...values.map((axis) => (axis.visible ? titleRoom(axis.options, font) : 0)),
    0,
  );
  const free = Math.max(fixed.top ?? spacing.top, draft.headroom);
  const top = free + (draft.options.title?.text ? theme.titleSize * 2 : 0);
  const needed = isInverted
    ? { top: far, right: scrollbar, bottom: near, left: mainDepth }
    : { top: axisTitles, right: far, bottom: mainDepth + scrollbar, left: near };
  return {
    top: top + needed.top,
    right: fixed.right ?? spacing.right + needed.right,
    bottom: fixed.bottom ?? spacing.bottom + needed.bottom,
    left: fixed.left ?? spacing.left + needed.left,
  };
}

export function plotBox({ width, height }: Draft, { top, right, bottom, left }: Margins): Box {
  return {
    left,
    top,
    width: Math.max(width - left - right, 0),
    height: Math.max(height - top - bottom, 0),
  };
}
