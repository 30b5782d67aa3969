import { type Box, bottom, right, toRadians } from "../../../shapes.ts";
import type { PlotLayout } from "../../layOutPlot.ts";
import { EMPTY_LABEL_PX, isLabelBelow, type PointLabel } from "../../pointLabels.ts";
import { moveBeside, OPPOSITE_SIDE, type Side } from "./moveBeside.ts";
import type { Obstacles } from "./Obstacles.ts";

/** In degrees. The text runs from bottom to top. */
const BOTTOM_TO_TOP = -90;
/** In pixels. A text counts as inside its column even if it is this much too large. */
const TOLERANCE = 0.5;

export interface PlacedLabel {
  readonly label: PointLabel;
  readonly box: Box;
  /**
   * Whether the label is inside its column. Labels in stacked areas are never "inside", because the colour of
   * an area may be nearly transparent.
   */
  readonly isInside: boolean;
  readonly rotation: number;
}

/** The box at which a label is placed: a column, or a point on a line. */
export type Anchor = Box;

export function getCenter({ left, top, width, height }: Box): readonly [number, number] {
  return [left + width / 2, top + height / 2];
}

/** Returns the box of a rotated label whose middle is that of its column or point. */
export function centerLabel({ width, height }: PointLabel, anchor: Anchor, rotation: number): Box {
  const [x, y] = getCenter(anchor);
  const across = Math.abs(Math.cos(toRadians(rotation)));
  const down = Math.abs(Math.sin(toRadians(rotation)));
  const size = { width: width * across + height * down, height: width * down + height * across };
  return { left: x - size.width / 2, top: y - size.height / 2, ...size };
}

/** The empty pixels above and below the digits needn't fit into the column. */
function isInsideColumn(
  { isInverted }: PlotLayout,
  column: Anchor,
  box: Box,
  rotation: number,
): boolean {
  const x = rotation === 0 ? TOLERANCE : EMPTY_LABEL_PX;
  const y = isInverted ? EMPTY_LABEL_PX : TOLERANCE;
  return (
    box.left + x >= column.left &&
    box.top + y >= column.top &&
    right(box) - x <= right(column) &&
    bottom(box) - y <= bottom(column)
  );
}

function isStackedPart({ series: { valueRanges, type } }: PointLabel): boolean {
  return valueRanges !== undefined && type.stacking !== "steps";
}

/** Returns the side of the point on which its label is if there is room. */
function getLabelSide({ isInverted }: PlotLayout, label: PointLabel): Side {
  if (isInverted) return isLabelBelow(label) ? "left" : "right";
  return isLabelBelow(label) ? "bottom" : "top";
}

function moveInside(box: Box, bounds: Box): Box {
  const left = Math.max(Math.min(box.left, right(bounds) - box.width), bounds.left);
  const top = Math.max(Math.min(box.top, bottom(bounds) - box.height), bounds.top);
  return { ...box, left, top };
}

/**
 * Applies the options `align`, `verticalAlign`, `x` and `y`. Without `align` or `verticalAlign`, the label
 * keeps its position in that direction.
 */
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

/**
 * Returns undefined if the label has no room in the middle of its column. In a thin part of a stack, the text
 * can run along the column.
 */
function placeInMiddle(
  layout: PlotLayout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const { type } = label.series;
  const isInside = type.hasColumns;
  const along = isInside && isStackedPart(label) ? [layout.isInverted ? 0 : BOTTOM_TO_TOP] : [];
  for (const rotation of [label.options.rotation ?? 0, ...along]) {
    const middle = centerLabel(label, anchor, rotation);
    if (!isInsideColumn(layout, anchor, middle, rotation)) continue;
    return { label, box: alignLabel(label, middle, anchor), isInside, rotation };
  }
  return undefined;
}

/** Whether a box covers neither the names of the members nor the scrollbar, and is inside the chart. */
function isInLabelArea({ plot, mainAxis, width, isInverted }: PlotLayout, box: Box): boolean {
  if (!isInverted) return box.top >= 0 && bottom(box) <= bottom(plot);
  return box.left >= plot.left && right(box) <= (mainAxis.visibleMembers ? right(plot) : width);
}

/** Returns undefined if a horizontal column leaves no room beyond its end. */
function placeBeyondPoint(
  layout: PlotLayout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const { isInverted } = layout;
  const { rotation = 0 } = label.options;
  const end = getLabelSide(layout, label);
  const unaligned = moveBeside(centerLabel(label, anchor, rotation), anchor, end);
  const edge = { ...anchor, top: end === "bottom" ? bottom(anchor) : anchor.top, height: 0 };
  const box = alignLabel(label, unaligned, isInverted ? anchor : edge);
  const hasRoom = !isInverted || !label.series.type.hasColumns || isInLabelArea(layout, box);
  return hasRoom ? { label, box, isInside: false, rotation } : undefined;
}

/** Places a label as if there were no other labels. */
export function placeLabel(
  layout: PlotLayout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const { isInverted, plot, width, height } = layout;
  const { inside = label.series.valueRanges !== undefined, overflow, crop } = label.options;
  const within = inside ? placeInMiddle(layout, label, anchor) : undefined;
  // Beyond this part of the stack, there is the next part, so there is no room for the label.
  if (inside && !within && isStackedPart(label)) return undefined;
  const placed = within ?? placeBeyondPoint(layout, label, anchor);
  // In an inverted chart, the names of the members are on the left of the plot. Labels must not cover them.
  const left = isInverted ? plot.left : 0;
  const mayLeavePlot = overflow === "none" || crop === false;
  const bounds = mayLeavePlot ? { left, top: 0, width: width - left, height } : plot;
  return placed && { ...placed, box: moveInside(placed.box, bounds) };
}

/**
 * Places a label inside its column, near the end. If there is an obstacle, the label moves towards the start
 * of the column.
 */
export function placeInsideColumn(
  layout: PlotLayout,
  label: PointLabel,
  column: Anchor,
  isRotated: boolean,
  obstacles: Obstacles,
): PlacedLabel | undefined {
  const end = getLabelSide(layout, label);
  const rotation = isRotated && !layout.isInverted ? BOTTOM_TO_TOP : 0;
  const middle = centerLabel(label, column, rotation);
  const outside = moveBeside(middle, column, end, 0);
  const box = obstacles.movePastObstacles(
    moveBeside(middle, outside, OPPOSITE_SIDE[end]),
    OPPOSITE_SIDE[end],
  );
  if (!isInsideColumn(layout, column, box, rotation)) return undefined;
  return { label, box, isInside: true, rotation };
}

/** Places a label beyond its column and, if there is room, also beyond all obstacles. */
export function placeBeyondObstacles(
  layout: PlotLayout,
  label: PointLabel,
  column: Anchor,
  isRotated: boolean,
  obstacles: Obstacles,
): PlacedLabel | undefined {
  const end = getLabelSide(layout, label);
  const rotation = isRotated ? BOTTOM_TO_TOP : 0;
  const next = moveBeside(centerLabel(label, column, rotation), column, end);
  const box = [obstacles.movePastObstacles(next, end), next].find((one) =>
    isInLabelArea(layout, one),
  );
  return box && { label, box, isInside: false, rotation };
}

/**
 * Removes the empty pixels beside a text that runs along its column. Otherwise, it would seem to overlap the
 * label of the next column.
 */
export function trimLabelBox(
  { isInverted }: PlotLayout,
  { label, box, rotation }: PlacedLabel,
  columnWidth = 0,
): Box {
  const emptyPixels = (label.height - columnWidth) / 2;
  const isAlong = rotation === (isInverted ? 0 : BOTTOM_TO_TOP);
  if (!isAlong || emptyPixels < 0 || emptyPixels > EMPTY_LABEL_PX) return box;
  return isInverted
    ? { ...box, top: box.top + emptyPixels, height: columnWidth }
    : { ...box, left: box.left + emptyPixels, width: columnWidth };
}
