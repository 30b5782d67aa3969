import { type Box, bottom, right, toRadians } from "../../../shapes.ts";
import { isLabelBelow, LINE_AIR, type PointLabel } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import type { Obstacles } from "./Obstacles.ts";
import { moveBeside, OPPOSITE, type Side } from "./sides.ts";

/** The rotation of a text that runs from bottom to top, in degrees. */
const UPRIGHT = -90;
/** How many pixels a text can extend beyond its column. */
const TOLERANCE = 0.5;

export interface PlacedLabel {
  readonly label: PointLabel;
  readonly box: Box;
  /**
   * Whether the label is on the colour of its column. Always false in areas, whose colour may be nearly
   * transparent.
   */
  readonly isInside: boolean;
  readonly rotation: number;
}

/** The rectangle of a column, or of a point on a line. */
export type Anchor = Box;

export function centreOf({ left, top, width, height }: Box): readonly [number, number] {
  return [left + width / 2, top + height / 2];
}

/** Returns the box of a rotated label in the middle of its anchor. */
export function centreLabel({ width, height }: PointLabel, anchor: Anchor, rotation: number): Box {
  const [x, y] = centreOf(anchor);
  const across = Math.abs(Math.cos(toRadians(rotation)));
  const down = Math.abs(Math.sin(toRadians(rotation)));
  const size = { width: width * across + height * down, height: width * down + height * across };
  return { left: x - size.width / 2, top: y - size.height / 2, ...size };
}

/** Whether a text fits into its column. The empty pixels above and below the digits may be outside. */
function fitsIntoColumn(
  { isInverted }: Layout,
  column: Anchor,
  box: Box,
  rotation: number,
): boolean {
  const x = rotation === 0 ? TOLERANCE : LINE_AIR;
  const y = isInverted ? LINE_AIR : TOLERANCE;
  return (
    box.left + x >= column.left &&
    box.top + y >= column.top &&
    right(box) - x <= right(column) &&
    bottom(box) - y <= bottom(column)
  );
}

function isStackedPart({ series: { stack, type } }: PointLabel): boolean {
  return stack !== undefined && type.stacking !== "steps";
}

/** Returns the side of the point that is away from zero. */
function endOf({ isInverted }: Layout, label: PointLabel): Side {
  if (isInverted) return isLabelBelow(label) ? "left" : "right";
  return isLabelBelow(label) ? "bottom" : "top";
}

function moveInto(box: Box, bounds: Box): Box {
  const left = Math.max(Math.min(box.left, right(bounds) - box.width), bounds.left);
  const top = Math.max(Math.min(box.top, bottom(bounds) - box.height), bounds.top);
  return { ...box, left, top };
}

/** Aligns the label as the options say: within its column, or at the end of the column if it is outside. */
function alignLabel({ options }: PointLabel, box: Box, { left, width, top, height }: Anchor): Box {
  const { align, verticalAlign, x = 0, y = 0 } = options;
  const lefts = { left, center: box.left, right: left + width - box.width };
  const tops = {
    top,
    middle: top + (height - box.height) / 2,
    bottom: top + height - box.height,
  };
  return {
    ...box,
    left: (align ? lefts[align] : box.left) + x,
    top: (verticalAlign ? tops[verticalAlign] : box.top) + y,
  };
}

/** Places a label in the middle of its column. In a thin part of a stack, the text runs along the column. */
function placeInMiddle(layout: Layout, label: PointLabel, anchor: Anchor): PlacedLabel | undefined {
  const { type } = label.series;
  const isInside = type.hasColumns;
  const along = isInside && isStackedPart(label) ? [layout.isInverted ? 0 : UPRIGHT] : [];
  for (const rotation of [label.options.rotation ?? 0, ...along]) {
    const middle = centreLabel(label, anchor, rotation);
    if (!fitsIntoColumn(layout, anchor, middle, rotation)) continue;
    return { label, box: alignLabel(label, middle, anchor), isInside, rotation };
  }
  return undefined;
}

/** Whether a box is between the names of the members and the scrollbar, or the edge of the chart. */
function isBesideNames({ plot, main, width, isInverted }: Layout, box: Box): boolean {
  if (!isInverted) return box.top >= 0 && bottom(box) <= bottom(plot);
  return box.left >= plot.left && right(box) <= (main.window ? right(plot) : width);
}

/**
 * Places a label beyond the end of its point. Returns undefined if a horizontal column leaves no room there.
 */
function placeBeyond(layout: Layout, label: PointLabel, anchor: Anchor): PlacedLabel | undefined {
  const { isInverted } = layout;
  const { rotation = 0 } = label.options;
  const end = endOf(layout, label);
  const usual = moveBeside(centreLabel(label, anchor, rotation), anchor, end);
  const edge = { ...anchor, top: end === "bottom" ? bottom(anchor) : anchor.top, height: 0 };
  const box = alignLabel(label, usual, isInverted ? anchor : edge);
  const hasRoom = !isInverted || !label.series.type.hasColumns || isBesideNames(layout, box);
  return hasRoom ? { label, box, isInside: false, rotation } : undefined;
}

/** Places a label as if there were no others. */
export function placeLabel(
  layout: Layout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const { isInverted, plot, width, height } = layout;
  const { inside = label.series.stack !== undefined, overflow, crop } = label.options;
  const within = inside ? placeInMiddle(layout, label, anchor) : undefined;
  // There is no room beyond a part of a stack, because the next part starts there.
  if (inside && !within && isStackedPart(label)) return undefined;
  const placed = within ?? placeBeyond(layout, label, anchor);
  // In an inverted chart, the names of the members are on the left of the plot.
  const left = isInverted ? plot.left : 0;
  const mayLeavePlot = overflow === "none" || crop === false;
  const bounds = mayLeavePlot ? { left, top: 0, width: width - left, height } : plot;
  return placed && { ...placed, box: moveInto(placed.box, bounds) };
}

/** Places a label inside its column at the end. If something else is there, the label moves further in. */
export function placeInsideEnd(
  layout: Layout,
  label: PointLabel,
  column: Anchor,
  isUpright: boolean,
  inWay: Obstacles,
): PlacedLabel | undefined {
  const end = endOf(layout, label);
  const rotation = isUpright && !layout.isInverted ? UPRIGHT : 0;
  const middle = centreLabel(label, column, rotation);
  const outside = moveBeside(middle, column, end, 0);
  const box = inWay.moveClear(moveBeside(middle, outside, OPPOSITE[end]), OPPOSITE[end]);
  if (!fitsIntoColumn(layout, column, box, rotation)) return undefined;
  return { label, box, isInside: true, rotation };
}

/**
 * Places a label beyond its column. If there is room, the label is also beyond everything else that is there.
 */
export function placeBeyondObstacles(
  layout: Layout,
  label: PointLabel,
  column: Anchor,
  isUpright: boolean,
  inWay: Obstacles,
): PlacedLabel | undefined {
  const end = endOf(layout, label);
  const rotation = isUpright ? UPRIGHT : 0;
  const next = moveBeside(centreLabel(label, column, rotation), column, end);
  const box = [inWay.moveClear(next, end), next].find((one) => isBesideNames(layout, one));
  return box && { label, box, isInside: false, rotation };
}

/**
 * Returns the box of a label, without the empty pixels beside text that runs along its column. They may
 * overlap the label of the next column.
 */
export function trimLabelBox(
  { isInverted }: Layout,
  { label, box, rotation }: PlacedLabel,
  columnWidth = 0,
): Box {
  const air = (label.height - columnWidth) / 2;
  const isAlong = rotation === (isInverted ? 0 : UPRIGHT);
  if (!isAlong || air < 0 || air > LINE_AIR) return box;
  return isInverted
    ? { ...box, top: box.top + air, height: columnWidth }
    : { ...box, left: box.left + air, width: columnWidth };
}
