import { type Box, bottom, right, toRadians } from "../../../shapes.ts";
import { LINE_AIR, type PointLabel, standsBelow } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import type { Obstacles } from "./Obstacles.ts";
import { beside, OPPOSITE, type Side } from "./sides.ts";

/** Degrees of a text that runs from bottom to top. */
const UPRIGHT = -90;
/** Letters may reach so little beyond their column. */
const TOLERANCE = 0.5;

export interface PlacedLabel {
  readonly label: PointLabel;
  readonly box: Box;
  /** On the colour of its column. Areas may be filled lightly. */
  readonly isInside: boolean;
  readonly rotation: number;
}

/** A column's rectangle, or the place of a point on a line. */
export type Anchor = Box;

export function centreOf({ left, top, width, height }: Box): readonly [number, number] {
  return [left + width / 2, top + height / 2];
}

/** The room of a label in the middle of its anchor, once it is turned. */
export function centred({ width, height }: PointLabel, anchor: Anchor, rotation: number): Box {
  const [x, y] = centreOf(anchor);
  const across = Math.abs(Math.cos(toRadians(rotation)));
  const down = Math.abs(Math.sin(toRadians(rotation)));
  const size = { width: width * across + height * down, height: width * down + height * across };
  return { left: x - size.width / 2, top: y - size.height / 2, ...size };
}

/** Whether all letters lie on a column. Those that run along it leave air on its sides. */
function isOn({ isInverted }: Layout, column: Anchor, box: Box, rotation: number): boolean {
  const x = rotation === 0 ? TOLERANCE : LINE_AIR;
  const y = isInverted ? LINE_AIR : TOLERANCE;
  return (
    box.left + x >= column.left &&
    box.top + y >= column.top &&
    right(box) - x <= right(column) &&
    bottom(box) - y <= bottom(column)
  );
}

function isPiece({ series: { stack, type } }: PointLabel): boolean {
  return stack !== undefined && type.stacking !== "steps";
}

/** The side of its point that lies away from zero. */
function endOf({ isInverted }: Layout, label: PointLabel): Side {
  if (isInverted) return standsBelow(label) ? "left" : "right";
  return standsBelow(label) ? "bottom" : "top";
}

function keepIn(box: Box, bounds: Box): Box {
  const left = Math.max(Math.min(box.left, right(bounds) - box.width), bounds.left);
  const top = Math.max(Math.min(box.top, bottom(bounds) - box.height), bounds.top);
  return { ...box, left, top };
}

/** Where the options want the label: in its column or, beside one, along the end of it. */
function aligned({ options }: PointLabel, box: Box, { left, width, top, height }: Anchor): Box {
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

/** In the middle of its column or, in a thin piece of a stack, along that. */
function placeInMiddle(layout: Layout, label: PointLabel, anchor: Anchor): PlacedLabel | undefined {
  const { type } = label.series;
  const isInside = type.hasColumns;
  const along = isInside && isPiece(label) ? [layout.isInverted ? 0 : UPRIGHT] : [];
  for (const rotation of [label.options.rotation ?? 0, ...along]) {
    const middle = centred(label, anchor, rotation);
    if (!isOn(layout, anchor, middle, rotation)) continue;
    return { label, box: aligned(label, middle, anchor), isInside, rotation };
  }
  return undefined;
}

/** Between the names of the members and the scrollbar, or the edge of the chart. */
function isBesideNames({ plot, main, width, isInverted }: Layout, box: Box): boolean {
  if (!isInverted) return box.top >= 0 && bottom(box) <= bottom(plot);
  return box.left >= plot.left && right(box) <= (main.window ? right(plot) : width);
}

/** Beyond the end of its point. A lying column may leave no room there. */
function placeBeyond(layout: Layout, label: PointLabel, anchor: Anchor): PlacedLabel | undefined {
  const { isInverted } = layout;
  const { rotation = 0 } = label.options;
  const end = endOf(layout, label);
  const usual = beside(centred(label, anchor, rotation), anchor, end);
  const edge = { ...anchor, top: end === "bottom" ? bottom(anchor) : anchor.top, height: 0 };
  const box = aligned(label, usual, isInverted ? anchor : edge);
  const hasRoom = !isInverted || !label.series.type.hasColumns || isBesideNames(layout, box);
  return hasRoom ? { label, box, isInside: false, rotation } : undefined;
}

/** Where a label stands as long as nothing is in its way. */
export function placeLabel(
  layout: Layout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const { isInverted, plot, width, height } = layout;
  const { inside = label.series.stack !== undefined, overflow, crop } = label.options;
  const within = inside ? placeInMiddle(layout, label, anchor) : undefined;
  // Beyond a piece of a stack stands the next one.
  if (inside && !within && isPiece(label)) return undefined;
  const placed = within ?? placeBeyond(layout, label, anchor);
  // In a lying chart, names stand before the plot.
  const left = isInverted ? plot.left : 0;
  const mayLeavePlot = overflow === "none" || crop === false;
  const bounds = mayLeavePlot ? { left, top: 0, width: width - left, height } : plot;
  return placed && { ...placed, box: keepIn(placed.box, bounds) };
}

/** In the end of its column, further in if something is in its way there. */
export function placeInEnd(
  layout: Layout,
  label: PointLabel,
  column: Anchor,
  isUpright: boolean,
  inWay: Obstacles,
): PlacedLabel | undefined {
  const end = endOf(layout, label);
  const rotation = isUpright && !layout.isInverted ? UPRIGHT : 0;
  const middle = centred(label, column, rotation);
  const outside = beside(middle, column, end, 0);
  const box = inWay.past(beside(middle, outside, OPPOSITE[end]), OPPOSITE[end]);
  if (!isOn(layout, column, box, rotation)) return undefined;
  return { label, box, isInside: true, rotation };
}

/** Beyond its column and, if there is room, beyond whatever else stands there. */
export function placeFurther(
  layout: Layout,
  label: PointLabel,
  column: Anchor,
  isUpright: boolean,
  inWay: Obstacles,
): PlacedLabel | undefined {
  const end = endOf(layout, label);
  const rotation = isUpright ? UPRIGHT : 0;
  const next = beside(centred(label, column, rotation), column, end);
  const box = [inWay.past(next, end), next].find((one) => isBesideNames(layout, one));
  return box && { label, box, isInside: false, rotation };
}

/** Letters that run along their column leave the one beside it to its own: only their air lies over that. */
export function withoutAir(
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
