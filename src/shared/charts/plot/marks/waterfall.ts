import { type Box, bottom, right, type Shape, snapToPixel } from "../../shapes.ts";
import { theme } from "../../theme.ts";
import type { PlacedSeries } from "../placeSeries.ts";
import { drawColumns } from "./column.ts";
import { createDashArray } from "./line.ts";

/** Draws a line from the end of each step to the start of the next one. */
function drawConnectors(placed: PlacedSeries, boxes: readonly (Box | undefined)[]): Shape[] {
  let d = "";
  for (let index = 1; index < boxes.length; index++) {
    const [from, to] = [boxes[index - 1], boxes[index]];
    if (!from || !to) continue;
    const level = snapToPixel(placed.valuePositions[index - 1] ?? 0);
    d += placed.isInverted
      ? `M${level} ${bottom(from)}V${to.top}`
      : `M${right(from)} ${level}H${to.left}`;
  }
  const { lineColor = theme.softTextColor, lineWidth = 1, dashStyle } = placed.series.options;
  const dash = createDashArray(dashStyle, lineWidth);
  return d
    ? [{ kind: "path", d, stroke: lineColor, strokeWidth: lineWidth, ...(dash && { dash }) }]
    : [];
}

/**
 * If the axis doesn't include zero, draws two slits across the columns that start at zero, to show that they
 * are cut off.
 */
function drawSlits(
  { series, isCutOff, isInverted }: PlacedSeries,
  boxes: readonly (Box | undefined)[],
): Shape[] {
  if (!isCutOff) return [];
  const d = boxes.map((box, index) => {
    if (!box || series.valueRanges?.from[index] !== 0) return "";
    const slit = (distance: number) =>
      isInverted
        ? `M${box.left + distance + 2} ${box.top - 1}l-4 ${box.height + 2}`
        : `M${box.left - 1} ${bottom(box) - distance + 2}l${box.width + 2} -4`;
    return slit(12) + slit(16);
  });
  return [{ kind: "path", d: d.join(""), stroke: "#ffffff", strokeWidth: 2 }];
}

export function drawWaterfall(placed: PlacedSeries, boxes: readonly (Box | undefined)[]): Shape[] {
  return [
    ...drawConnectors(placed, boxes),
    ...drawColumns(placed, boxes),
    ...drawSlits(placed, boxes),
  ];
}
