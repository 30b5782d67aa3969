import { type Color, toSolidColor } from "../../colors.ts";
import { type Box, formatPixel, type Shape } from "../../shapes.ts";
import type { PlacedSeries } from "../placeSeries.ts";
import { EMPTY_LABEL_PX, type PointLabel } from "../pointLabels.ts";
import { getPointColor, type Series } from "../series.ts";

const GROUP_PADDING = 0.14;
const POINT_PADDING = 0.04;
const MAX_WIDTH_PX = 56;

/** Where the columns of a series are, in relation to the centre of each point. */
export interface ColumnLayout {
  /** In pixels, from the centre of a point to the start of its column. */
  readonly offset: number;
  readonly width: number;
  /** The distance between the middles of neighbouring columns, in pixels. */
  readonly step: number;
}

/** Stacked series have the same key, because their columns are at the same position. */
function getColumnKey({ yAxis, valueRanges, index, type }: Series): string {
  return valueRanges && type.stacking === "piled" ? `stack ${yAxis}` : `series ${index}`;
}

/** Ignores a padding of 0.5 or more on each side, because it would leave no room for the column. */
function checkPadding(padding: number | undefined, defaultPadding: number): number {
  return padding !== undefined && Math.abs(padding) < 0.5 ? padding : defaultPadding;
}

function getColumnLayout(
  { options }: Series,
  pointWidth: number,
  index: number,
  count: number,
): ColumnLayout {
  const pointPadding = checkPadding(options.pointPadding, POINT_PADDING);
  const inner = pointWidth * (1 - 2 * checkPadding(options.groupPadding, GROUP_PADDING));
  const share = Math.min(inner / count, MAX_WIDTH_PX);
  const exact = share * (1 - 2 * pointPadding);
  // All columns are equally wide only if their width is a whole number of pixels. Columns of less than three
  // pixels are not rounded, because the difference would be too large.
  const width = exact >= 3 ? Math.floor(exact) : Math.max(exact, 0.5);
  const step = exact >= 3 ? Math.max(Math.round(share), width) : share;
  const offset = (index - count / 2) * step + (step - width) / 2;
  return { offset, width, step: count > 1 ? step : pointWidth };
}

export function layOutColumns(
  placed: readonly Pick<PlacedSeries, "series" | "pointWidth">[],
): Map<Series, ColumnLayout> {
  const columns = placed.filter(({ series }) => series.type.hasColumns);
  const groupedColumns = columns.filter(({ series }) => series.options.grouping !== false);
  const keys = [...new Set(groupedColumns.map(({ series }) => getColumnKey(series)))];
  return new Map(
    columns.map(({ series, pointWidth }) => {
      const index = keys.indexOf(getColumnKey(series));
      const isGrouped = series.options.grouping !== false;
      return [
        series,
        getColumnLayout(series, pointWidth, isGrouped ? index : 0, isGrouped ? keys.length : 1),
      ];
    }),
  );
}

/** Whether a label at the end of a column would extend into the neighbouring column. */
export function areLabelsCrowded(
  labels: readonly PointLabel[],
  columnLayouts: ReadonlyMap<Series, ColumnLayout>,
  isInverted: boolean,
): boolean {
  const isCrowded = ({ series, width }: PointLabel) => {
    const columnLayout = columnLayouts.get(series);
    // Columns start at whole pixels, so some of them are closer to each other. Therefore, round the distance
    // down.
    return (
      columnLayout !== undefined && !series.valueRanges && width > Math.floor(columnLayout.step)
    );
  };
  return !isInverted && labels.some(isCrowded);
}

/** Whether a text that runs from bottom to top fits into the width of a column. */
export function hasRoomForRotatedLabel(
  { width }: Pick<Box, "width">,
  { height }: PointLabel,
): boolean {
  return width >= height - EMPTY_LABEL_PX * 2;
}

/** Returns undefined for points without a value. */
export function getColumnBoxes(
  placed: PlacedSeries,
  { offset, width }: ColumnLayout,
): (Box | undefined)[] {
  const { mainPositions, valuePositions, bases, base, isInverted, series } = placed;
  const isWide = width >= 3;
  return valuePositions.map((end, index) => {
    if (Number.isNaN(end)) return undefined;
    const from = Math.round(bases?.[index] ?? base);
    const to = Math.round(end);
    const start = (mainPositions[index] ?? 0) + offset;
    const isTiny = from === to && (series.ys[index] ?? 0) !== 0;
    const length = isTiny ? 1 : Math.abs(to - from);
    const side = isWide ? Math.round(start) : start;
    const near = Math.min(from, to) - (isTiny && !isInverted ? 1 : 0);
    return isInverted
      ? { left: near, top: side, width: length, height: width }
      : { left: side, top: near, width, height: length };
  });
}

function getColumnPath({ left, top, width, height }: Box): string {
  const x = formatPixel(left);
  return `M${x} ${formatPixel(top)}h${formatPixel(width)}v${formatPixel(height)}H${x}z`;
}

/** Draws all columns of the same colour as one path, because browsers draw few elements faster than many. */
export function drawColumns(placed: PlacedSeries, boxes: readonly (Box | undefined)[]): Shape[] {
  const { series, bases } = placed;
  const paths = new Map<string, { color: Color; d: string }>();
  boxes.forEach((box, index) => {
    if (!box || box.width === 0 || box.height === 0) return;
    const color = getPointColor(series, index);
    // A gradient extends over a whole path. Therefore, each column with a gradient has its own path.
    const key = typeof color === "string" ? color : String(index);
    const path = paths.get(key) ?? { color, d: "" };
    path.d += getColumnPath(
      bases && series.type.stacking === "piled" ? withStackGap(box, placed.isInverted) : box,
    );
    paths.set(key, path);
  });
  const { borderWidth = 0, borderColor } = series.options;
  const border =
    borderColor && borderWidth > 0
      ? { stroke: toSolidColor(borderColor), strokeWidth: borderWidth }
      : {};
  return [...paths.values()].map(({ color, d }) => ({ kind: "path", d, fill: color, ...border }));
}

/** Leaves a gap of one pixel between stacked columns. */
function withStackGap(box: Box, isInverted: boolean): Box {
  if ((isInverted ? box.width : box.height) < 3) return box;
  return isInverted
    ? { ...box, width: box.width - 1 }
    : { ...box, top: box.top + 1, height: box.height - 1 };
}
