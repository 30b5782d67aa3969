import { type Box, bottom, overlap, right } from "../../../shapes.ts";
import { turnedSize } from "../../axes/labelsBelow.ts";
import { type PointLabel, standsBelow } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import { fitsAlong } from "../column.ts";

const DISTANCE = 3;
/** What a line of figures is higher than its figures. */
const AIR = 3;

export interface PlacedLabel {
  readonly label: PointLabel;
  readonly box: Box;
  readonly isInside: boolean;
  /** Degrees; -90 runs from bottom to top. */
  readonly rotation: number;
  readonly rank: number;
}

/** A column's rectangle, or the place of a point on a line. */
export type Anchor = Box;

function isWithin(inner: PointLabel, outer: Anchor): boolean {
  return inner.width <= outer.width && inner.height <= outer.height;
}

export function centreOf({ left, top, width, height }: Box): readonly [number, number] {
  return [left + width / 2, top + height / 2];
}

/** Beyond the end of the anchor that points away from zero. */
function outside(label: PointLabel, anchor: Anchor, isInverted: boolean): Box {
  const [x, y] = centreOf(anchor);
  const isBelow = standsBelow(label);
  if (isInverted) {
    const middle = label.width / 2 + DISTANCE;
    const at = isBelow ? anchor.left - middle : anchor.left + anchor.width + middle;
    return boxOf(label, at, y);
  }
  const middle = label.height / 2 + DISTANCE - 1;
  return boxOf(label, x, isBelow ? anchor.top + anchor.height + middle : anchor.top - middle);
}

function boxOf(label: PointLabel, x: number, y: number): Box {
  const { width, height } = label;
  return { left: x - width / 2, top: y - height / 2, width, height };
}

/** With the room that it takes once it runs from bottom to top. */
function uprightOf(label: PointLabel): PointLabel {
  return { ...label, width: label.height, height: label.width };
}

/** In the end of the column, or beyond that of one that is too short if there is room. */
export function placeUpright(
  layout: Layout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const upright = uprightOf(label);
  const isInside = anchor.height >= upright.height + DISTANCE * 2 && fitsAlong(label, anchor.width);
  const [x] = centreOf(anchor);
  const isBelow = (label.series.ys[label.index] ?? 0) < 0;
  const inset = upright.height / 2 + DISTANCE;
  const end = isBelow ? anchor.top + anchor.height - inset : anchor.top + inset;
  const box = isInside ? boxOf(upright, x, end) : outside(upright, anchor, false);
  const aboveNames = { left: 0, top: 0, width: layout.width, height: bottom(layout.plot) };
  const kept = keepIn(box, aboveNames);
  if (!isInside && overlap(kept, anchor)) return undefined;
  return { label, box: kept, isInside, rotation: -90, rank: rankOf(label) };
}

/** Earlier series keep their labels, and within a series the values that stand out. */
function rankOf({ series, index, options }: PointLabel): number {
  return options.labelrank ?? -series.index - 1 / (1 + Math.abs(series.ys[index] ?? 0));
}

function keepIn(box: Box, bounds: Box): Box {
  const left = Math.max(Math.min(box.left, bounds.left + bounds.width - box.width), bounds.left);
  const top = Math.max(Math.min(box.top, bounds.top + bounds.height - box.height), bounds.top);
  return { ...box, left, top };
}

/** With the room that it takes once it is turned as the options say. */
function turned(label: PointLabel): PointLabel {
  const { rotation = 0 } = label.options;
  if (!rotation) return label;
  const [width, height] = turnedSize(label.width, label.font, rotation);
  return { ...label, width, height };
}

/** Where the options want the label: in its column or, beside one, along the end of it. */
function aligned(
  { options, series, index }: PointLabel,
  box: Box,
  anchor: Anchor,
  isInside: boolean,
  isInverted: boolean,
): Box {
  const { align, verticalAlign } = options;
  const isBelow = (series.ys[index] ?? 0) < 0;
  const isAlong = isInside || isInverted;
  const end = isBelow ? anchor.top + anchor.height : anchor.top;
  const [top, height] = isAlong ? [anchor.top, anchor.height] : [end, 0];
  const lefts = { left: anchor.left, center: box.left, right: right(anchor) - box.width };
  const tops = {
    top,
    middle: top + (height - box.height) / 2,
    bottom: top + height - box.height,
  };
  return {
    ...box,
    ...(align && { left: lefts[align] }),
    ...(verticalAlign && { top: tops[verticalAlign] }),
  };
}

export function placeLabel(
  layout: Layout,
  given: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const label = turned(given);
  const { series, options } = label;
  const isSegment = series.stack !== undefined;
  const wantsInside = options.inside ?? isSegment;
  const fits = isWithin(label, anchor);
  // A piece of a stack has a neighbour where its label would stand.
  if (wantsInside && !fits && isSegment && series.type.stacking !== "steps") {
    return placeAlong(layout, given, anchor);
  }

  const isInside = wantsInside && fits;
  const usual = isInside
    ? boxOf(label, ...centreOf(anchor))
    : outside(label, anchor, layout.isInverted);
  const wanted = aligned(label, usual, anchor, isInside, layout.isInverted);
  const moved = {
    ...wanted,
    left: wanted.left + (options.x ?? 0),
    top: wanted.top + (options.y ?? 0),
  };
  if (layout.isInverted && !isInside && series.type.hasColumns && !isBesideNames(layout, moved)) {
    return placeInEnd(layout, given, anchor);
  }
  const mayLeavePlot = options.overflow === "none" || options.crop === false;
  // In a lying chart, names stand before the plot.
  const left = layout.isInverted ? layout.plot.left : 0;
  const chart = { left, top: 0, width: layout.width - left, height: layout.height };
  const box = keepIn(moved, mayLeavePlot ? chart : layout.plot);
  // Areas may be filled lightly, so their figures look like those at lines.
  const isOnColor = isInside && (series.type.hasColumns || !isSegment);
  const rotation = options.rotation ?? 0;
  return { label: given, box, isInside: isOnColor, rotation, rank: rankOf(label) };
}

/** Along a piece of a column that is too thin for the label, but long enough. */
function placeAlong(layout: Layout, label: PointLabel, anchor: Anchor): PlacedLabel | undefined {
  const { width, height } = anchor;
  const [length, breadth] = layout.isInverted ? [width, height] : [height, width];
  const fits = label.width <= length && fitsAlong(label, breadth);
  if (!label.series.type.hasColumns || !fits) return undefined;
  const [along, rotation] = layout.isInverted ? [label, 0] : [uprightOf(label), -90];
  const box = boxOf(along, ...centreOf(anchor));
  return { label, box, isInside: true, rotation, rank: rankOf(label) };
}

/** Between the names of the members and the scrollbar, or the edge of the chart. */
export function isBesideNames({ plot, main, width }: Layout, box: Box): boolean {
  return box.left >= plot.left && right(box) <= (main.window ? right(plot) : width);
}

/** For a column that leaves no room beyond it. One that has no room in it either goes without. */
export function placeInEnd(
  { isInverted }: Layout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const { width, height } = anchor;
  const inset = DISTANCE * 2;
  const room = isInverted
    ? { ...anchor, width: width - inset, height: height + AIR }
    : { ...anchor, height: height - inset };
  if (!isWithin(label, room)) return undefined;
  const isBelow = (label.series.ys[label.index] ?? 0) < 0;
  const box = boxOf(label, ...centreOf(anchor));
  const end = isInverted
    ? { left: isBelow ? anchor.left + DISTANCE : right(anchor) - DISTANCE - label.width }
    : { top: isBelow ? bottom(anchor) - DISTANCE - label.height : anchor.top + DISTANCE };
  return { label, box: { ...box, ...end }, isInside: true, rotation: 0, rank: rankOf(label) };
}
