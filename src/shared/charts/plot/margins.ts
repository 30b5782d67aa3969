import { look } from "../look.ts";
import type { AxisOptions, ChartOptions } from "../options.ts";
import type { Box } from "../shapes.ts";
import { type Font, fontOf, lineHeight } from "../text.ts";
import { LABEL_DISTANCE } from "./axes/labelsBelow.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import type { PlacedValueAxis } from "./axes/placeAxes.ts";
import type { Draft } from "./draft.ts";
import { markerReach } from "./marks/marker.ts";

const TITLE_DISTANCE = 4;
/** Of a chart's width or height. More would leave no plot, and counts as not set. */
const MOST_FREE = 0.9;
export const SCROLLBAR_SPACE = 14;

export interface Margins {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

type Free = number | undefined;

/** What somebody has set free around the plot. */
export type FixedMargins = { readonly [Side in keyof Margins]: Free };

/** What somebody has set free at two sides. If that leaves no plot between them, a side may have half. */
function freeBeside(one: Free, other: Free, length: number): readonly [Free, Free] {
  const most = length * MOST_FREE;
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
  const [top = 10, bottom = 3] = freeBeside(spacingTop ?? ofTop, spacingBottom ?? ofBottom, height);
  const [left = 3, right = 3] = freeBeside(spacingLeft ?? ofLeft, spacingRight ?? ofRight, width);
  return { top, right, bottom, left };
}

export function fixedMarginsOf(
  { chart = {} }: ChartOptions,
  { width, height }: Pick<Box, "width" | "height">,
): FixedMargins {
  const [top, bottom] = freeBeside(chart.marginTop, chart.marginBottom, height);
  const [left, right] = freeBeside(chart.marginLeft, chart.marginRight, width);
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

/** What the labels of points need that lie at the upper end of an axis that somebody fixed. */
export function headroomOf({ isInverted, valueOptions, labels }: Omit<Draft, "headroom">): number {
  if (isInverted) return 0;
  let headroom = 0;
  for (const { series, index, height, options } of labels) {
    const { autoMax, max } = valueOptions[series.yAxis] ?? {};
    const isAtEnd = autoMax === false && typeof max === "number" && (series.ys[index] ?? 0) >= max;
    const mayLeavePlot = options.overflow === "none" || options.crop === false;
    if (!isAtEnd || !mayLeavePlot) continue;
    headroom = Math.max(headroom, height + markerReach(series) + TITLE_DISTANCE);
  }
  return headroom;
}

export function areLabelled({ labels }: AxisOptions): boolean {
  return labels?.enabled !== false;
}

/** Values of an upright axis that are aligned towards the plot stand in it, not beside it. */
export function areInside({ labels, opposite = false }: AxisOptions, isInverted: boolean): boolean {
  return !isInverted && labels?.align === (opposite ? "right" : "left");
}

function roomOn(values: readonly PlacedValueAxis[], isOpposite: boolean): number {
  let sum = 0;
  for (const { options, room } of values) {
    if (Boolean(options.opposite) === isOpposite) sum += room;
  }
  return sum;
}

/** How far the labels of the main axis reach out from the plot. */
function mainRoom({ isMainVisible, mainOptions, font }: Draft, main: MainAxis): number {
  if (!isMainVisible) return 0;
  const title = titleRoom(mainOptions, font);
  if (!areLabelled(mainOptions) || main.labels.length === 0) return title;
  const levels = main.levels.reduce((room, { depth }) => room + depth, 0);
  return LABEL_DISTANCE + Math.ceil(main.depth) + levels + title;
}

/** Between the chart's edges and the plot. Margins that somebody set hold, but titles keep their room. */
export function marginsOf(
  draft: Draft,
  values: readonly PlacedValueAxis[],
  main: MainAxis | undefined,
): Margins {
  const { spacing, fixed, isInverted, font } = draft;
  const near = roomOn(values, false);
  const far = roomOn(values, true);
  const mainDepth = main ? mainRoom(draft, main) : LABEL_DISTANCE + lineHeight(font);
  const scrollbar = main?.window ? SCROLLBAR_SPACE : 0;
  const axisTitles = Math.max(
    ...values.map((axis) => (axis.visible ? titleRoom(axis.options, font) : 0)),
    0,
  );
  const free = Math.max(fixed.top ?? spacing.top, draft.headroom);
  const top = free + (draft.options.title?.text ? look.titleSize * 2 : 0);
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

export function plotIn({ width, height }: Draft, { top, right, bottom, left }: Margins): Box {
  return {
    left,
    top,
    width: Math.max(width - left - right, 0),
    height: Math.max(height - top - bottom, 0),
  };
}
