import type { AxisOptions, PlotBand, PlotLabelOptions, PlotLine } from "../../options.ts";
import {
  type Box,
  bottom,
  boxPath,
  overlaps,
  right,
  type Shape,
  snapToPixel,
} from "../../shapes.ts";
import { createFont, shortenText } from "../../text.ts";
import { theme } from "../../theme.ts";
import { LINE_LABEL_PX } from "../axes/createValueAxes.ts";
import type { PlotLayout } from "../layOutPlot.ts";
import {
  type AxisScaling,
  getMainAxisScaling,
  getValueAxisScaling,
  valueToPixel,
} from "../placeSeries.ts";
import { createDashArray } from "./line.ts";

/** Plot lines and bands with at least this `zIndex` are drawn over the series, the others below them. */
const ABOVE_SERIES = 3;
/** In pixels, between a text and the edge of the chart. */
const LABEL_MARGIN_PX = 2;

type TextsShape = Extract<Shape, { kind: "texts" }>;

interface AxisWithMarkings {
  readonly lines: readonly PlotLine[];
  readonly bands: readonly PlotBand[];
  readonly scaling: AxisScaling;
  readonly isHorizontal: boolean;
}

export interface PlacedBand {
  readonly band: PlotBand;
  readonly box: Box;
}

function isMarked({ plotLines = [], plotBands = [] }: AxisOptions): boolean {
  return plotLines.length > 0 || plotBands.length > 0;
}

export function listAxesWithMarkings(layout: PlotLayout): AxisWithMarkings[] {
  const { mainAxisOptions, valueAxes, isInverted, series } = layout;
  if (!isMarked(mainAxisOptions) && !valueAxes.some(({ options }) => isMarked(options))) return [];
  const visible = series.filter((one) => one.visible);
  // If all series of an axis are hidden, its plot lines and bands are hidden, too.
  if (visible.length === 0) return [];
  const main = {
    options: mainAxisOptions,
    scaling: getMainAxisScaling(layout),
    isHorizontal: !isInverted,
  };
  const others = valueAxes
    .filter((_, index) => visible.some(({ yAxis }) => yAxis === index))
    .map((axis) => ({
      options: axis.options,
      scaling: getValueAxisScaling(layout, axis),
      isHorizontal: isInverted,
    }));
  return [main, ...others]
    .filter(({ options }) => options.visible !== false)
    .map(({ options: { plotLines = [], plotBands = [] }, ...axis }) => ({
      lines: plotLines,
      bands: plotBands,
      ...axis,
    }));
}

function getBandBox(
  { plot }: PlotLayout,
  band: PlotBand,
  { scaling, isHorizontal }: AxisWithMarkings,
): Box | undefined {
  const [one, other] = [valueToPixel(scaling, band.from), valueToPixel(scaling, band.to)];
  const [start, end] = isHorizontal ? [plot.left, right(plot)] : [plot.top, bottom(plot)];
  const from = Math.max(Math.min(one, other), start);
  const to = Math.min(Math.max(one, other), end);
  if (!(from < to)) return undefined;
  return isHorizontal
    ? { left: from, top: plot.top, width: to - from, height: plot.height }
    : { left: plot.left, top: from, width: plot.width, height: to - from };
}

/** `align` and `verticalAlign` determine the position of the text in the box. */
function drawLabel(
  { font, measure, width: chartWidth }: PlotLayout,
  label: PlotLabelOptions | undefined,
  box: Box | undefined,
  halo?: string,
): TextsShape[] {
  if (!label?.text || !box) return [];
  const { align = "center", verticalAlign = "top", x = 0, y = 0, rotation = 0, style } = label;
  const ownFont = createFont(font.family, font.size, style);
  const anchor = { left: "start", center: "middle", right: "end" } as const;
  const lefts = { left: box.left + 4, center: box.left + box.width / 2, right: right(box) - 4 };
  const tops = {
    top: box.top + ownFont.size + 2,
    middle: box.top + box.height / 2 + ownFont.size * 0.36,
    bottom: bottom(box) - 4,
  };
  const room = chartWidth - 2 * LABEL_MARGIN_PX;
  const words = rotation ? label.text : shortenText(label.text, room, ownFont, measure);
  const size = rotation ? 0 : measure(words, ownFont);
  // The distance from the left end of the text to its anchor.
  const before = { left: 0, center: size / 2, right: size }[align];
  const [first, last] = [LABEL_MARGIN_PX + before, chartWidth - LABEL_MARGIN_PX - size + before];
  const text = {
    text: words,
    x: Math.max(Math.min(lefts[align] + x, last), first),
    y: tops[verticalAlign] + y,
    rotation,
  } as const;
  const color = style?.color ?? theme.softTextColor;
  const textLook = { font: ownFont, color, anchor: anchor[align], ...(halo && { halo }) };
  return [{ kind: "texts", ...textLook, texts: [text] }];
}

function drawBand(layout: PlotLayout, band: PlotBand, axis: AxisWithMarkings): Shape[] {
  const box = getBandBox(layout, band, axis);
  if (!box) return [];
  return [{ kind: "path", d: boxPath(box), fill: band.color ?? theme.gridLine }];
}

/** Returns a box with a width or height of 0. Undefined if the line is outside of the plot. */
function getLineBox(
  { plot }: PlotLayout,
  line: PlotLine,
  { scaling, isHorizontal }: AxisWithMarkings,
): Box | undefined {
  const at = valueToPixel(scaling, line.value);
  const [start, end] = isHorizontal ? [plot.left, right(plot)] : [plot.top, bottom(plot)];
  if (!(at >= start - 1 && at <= end + 1)) return undefined;
  return isHorizontal
    ? { ...plot, left: snapToPixel(at), width: 0 }
    : { ...plot, top: snapToPixel(at), height: 0 };
}

function drawPlotLine(layout: PlotLayout, line: PlotLine, axis: AxisWithMarkings): Shape[] {
  const box = getLineBox(layout, line, axis);
  if (!box) return [];
  const { width: strokeWidth = 1, color: stroke = theme.axisLine, dashStyle } = line;
  const dash = createDashArray(dashStyle, strokeWidth);
  const d = `M${box.left} ${box.top}h${box.width}v${box.height}`;
  return [{ kind: "path", d, stroke, strokeWidth, ...(dash && { dash }) }];
}

/** Returns where to write the text of a plot line: beside a vertical line, or above a horizontal one. */
function getLabelArea(box: Box | undefined, { isHorizontal }: AxisWithMarkings): Box | undefined {
  return box && !isHorizontal
    ? { ...box, top: box.top - LINE_LABEL_PX, height: LINE_LABEL_PX }
    : box;
}

/** Returns undefined for rotated texts, because they are never moved. */
function getTextBox({ measure }: PlotLayout, { anchor, font, texts }: TextsShape) {
  const [text] = texts;
  if (!text || text.rotation) return undefined;
  const width = measure(text.text, font);
  const left = text.x - { start: 0, middle: width / 2, end: width }[anchor];
  return { left, top: text.y - font.size, width, height: font.size };
}

/** Moves overlapping texts up or down by multiples of `step`. Their order doesn't change. */
function moveApart(
  layout: PlotLayout,
  labels: readonly TextsShape[],
  fixed: readonly TextsShape[],
  step: number,
): TextsShape[] {
  const placed = fixed.flatMap((label) => {
    const box = getTextBox(layout, label);
    return box ? [{ box, from: box.top }] : [];
  });
  const isFurther = (one: number, other: number) => (one - other) * step > 0;
  return labels.map((label) => {
    const [text] = label.texts;
    const box = getTextBox(layout, label);
    if (!text || !box) return label;
    const from = box.top;
    const isInWay = (other: (typeof placed)[number]) => {
      // The other text has moved past this one. To keep their order, this text must move as well.
      const overtakes = isFurther(from, other.from) && isFurther(other.box.top, box.top);
      return overlaps(overtakes ? { ...other.box, top: box.top } : other.box, box);
    };
    while (placed.some(isInWay)) box.top += step;
    placed.push({ box, from });
    return { ...label, texts: [{ ...text, y: text.y + box.top - from }] };
  });
}

/**
 * Moves overlapping texts down. If one of them would then be below the plot, where it could cover the names
 * of members, all of them are moved up instead.
 */
function separateLabels(
  layout: PlotLayout,
  labels: readonly TextsShape[],
  fixed: readonly TextsShape[],
): TextsShape[] {
  const heightOf = ({ texts }: TextsShape) => texts[0]?.y ?? 0;
  const sorted = labels.toSorted((one, other) => heightOf(one) - heightOf(other));
  const moved = moveApart(layout, sorted, fixed, LINE_LABEL_PX);
  return moved.some((label) => heightOf(label) > bottom(layout.plot))
    ? moveApart(layout, sorted.toReversed(), fixed, -LINE_LABEL_PX)
    : moved;
}

export function drawPlotMarkingLabels(
  layout: PlotLayout,
  axes: readonly AxisWithMarkings[],
): Shape[] {
  const bandLabels = (axis: AxisWithMarkings) =>
    axis.bands.flatMap((band) => drawLabel(layout, band.label, getBandBox(layout, band, axis)));
  const lineLabels = (axis: AxisWithMarkings) =>
    axis.lines.flatMap((line) =>
      drawLabel(layout, line.label, getLabelArea(getLineBox(layout, line, axis), axis), theme.halo),
    );
  // On a vertical axis, the texts of bands must not move up or down, because they would then be in another
  // band.
  const fixed = axes.filter(({ isHorizontal }) => !isHorizontal).flatMap(bandLabels);
  const upright = axes.filter(({ isHorizontal }) => isHorizontal).flatMap(bandLabels);
  return [...fixed, ...separateLabels(layout, [...upright, ...axes.flatMap(lineLabels)], fixed)];
}

type Layer = "below series" | "above series";

function isOnLayer(layer: Layer) {
  return ({ zIndex = 0 }: { readonly zIndex?: number }) =>
    zIndex >= ABOVE_SERIES === (layer === "above series");
}

export function drawBands(
  layout: PlotLayout,
  axes: readonly AxisWithMarkings[],
  layer: Layer,
): Shape[] {
  return axes.flatMap((axis) =>
    axis.bands.filter(isOnLayer(layer)).flatMap((band) => drawBand(layout, band, axis)),
  );
}

export function drawPlotLines(
  layout: PlotLayout,
  axes: readonly AxisWithMarkings[],
  layer: Layer,
): Shape[] {
  return axes.flatMap((axis) =>
    axis.lines.filter(isOnLayer(layer)).flatMap((line) => drawPlotLine(layout, line, axis)),
  );
}

/** Returns the bands of the main axis, the topmost one first. */
export function placeMainAxisBands(layout: PlotLayout): PlacedBand[] {
  const [main] = layout.mainAxisOptions.visible === false ? [] : listAxesWithMarkings(layout);
  const bands = main?.bands ?? [];
  return bands
    .flatMap((band) => {
      const box = main && getBandBox(layout, band, main);
      return box ? [{ band, box }] : [];
    })
    .reverse();
}
