import { formatPixel, type Shape } from "../../shapes.ts";
import type { PlacedSeries } from "../placeSeries.ts";

/** Lines with very many points are thinner. Otherwise, they would look like an area. */
const DENSE_LINE_WIDTH = 1.25;

/** The lengths of dashes and gaps, in multiples of the line's width. */
const dashes: { readonly [style: string]: readonly number[] } = {
  Dash: [4, 3],
  DashDot: [4, 3, 1, 3],
  Dot: [1, 3],
  LongDash: [8, 3],
  ShortDash: [3, 1],
  ShortDot: [1, 1],
};

export function createDashArray(style: string | undefined, width: number): string | undefined {
  return dashes[style ?? ""]?.map((part) => part * width).join(" ");
}

/** Returns the first and the last point of each part of the line that has no gaps. */
export function findRunsWithoutGaps({
  valuePositions,
}: PlacedSeries): [first: number, last: number][] {
  const runs: [number, number][] = [];
  let first = -1;
  for (let index = 0; index <= valuePositions.length; index++) {
    const isPoint = index < valuePositions.length && !Number.isNaN(valuePositions[index]);
    if (isPoint && first < 0) first = index;
    if (!isPoint && first >= 0) {
      runs.push([first, index - 1]);
      first = -1;
    }
  }
  return runs;
}

/** Returns the index of the last point that is on the same pixel as the first one. */
function findLastOnPixel(mainPositions: readonly number[], first: number, last: number): number {
  const pixel = Math.round(mainPositions[first] ?? 0);
  let end = first;
  while (end < last && Math.round(mainPositions[end + 1] ?? 0) === pixel) end++;
  return end;
}

/** Returns the indexes of the lowest and the highest point, the smaller index first. */
function findExtremes(
  valuePositions: readonly number[],
  first: number,
  last: number,
): readonly [number, number] {
  let [low, high] = [first, first];
  for (let index = first; index <= last; index++) {
    const value = valuePositions[index] ?? 0;
    if (value < (valuePositions[low] ?? 0)) low = index;
    if (value > (valuePositions[high] ?? 0)) high = index;
  }
  return low < high ? [low, high] : [high, low];
}

/** Whether the line through three points only rises or only falls. */
function isMonotonic(one = 0, middle = 0, other = 0): boolean {
  return (middle - one) * (other - middle) >= 0;
}

/**
 * Reduces a line with very many points to those that are visible: its ends, and the lowest and highest point
 * on each pixel. Other points are left out if they are hidden by the width of the line.
 */
function findVisiblePoints(
  mainPositions: readonly number[],
  valuePositions: readonly number[],
  first: number,
  last: number,
): number[] {
  const drawnIndexes = [first];
  const keep = (index: number) => {
    const [before, last] = [drawnIndexes.at(-2), drawnIndexes.at(-1) ?? first];
    if (index === last) return;
    const isHidden =
      before !== undefined &&
      Math.abs((mainPositions[index] ?? 0) - (mainPositions[before] ?? 0)) <= DENSE_LINE_WIDTH &&
      isMonotonic(valuePositions[before], valuePositions[last], valuePositions[index]);
    if (isHidden) drawnIndexes.pop();
    drawnIndexes.push(index);
  };
  for (let enter = first; enter <= last; ) {
    const leave = findLastOnPixel(mainPositions, enter, last);
    findExtremes(valuePositions, enter, leave).forEach(keep);
    enter = leave + 1;
  }
  keep(last);
  return drawnIndexes;
}

/** Returns coordinates such as "10 20 30 40". In a path, they follow "M" or "L". */
export function formatRunCoordinates(
  { mainPositions, isInverted }: PlacedSeries,
  valuePositions: readonly number[],
  [first, last]: readonly [number, number],
  isBackwards = false,
): string {
  const pixels = Math.abs((mainPositions[last] ?? 0) - (mainPositions[first] ?? 0));
  const points =
    last - first > pixels
      ? findVisiblePoints(mainPositions, valuePositions, first, last)
      : undefined;
  const count = points ? points.length : last - first + 1;
  const coordinates = new Array<string>(count * 2);
  const [xOffset, yOffset] = isInverted ? [1, 0] : [0, 1];
  for (let step = 0; step < count; step++) {
    const position = isBackwards ? count - 1 - step : step;
    const index = points ? (points[position] ?? 0) : first + position;
    coordinates[step * 2 + xOffset] = formatPixel(mainPositions[index] ?? 0);
    coordinates[step * 2 + yOffset] = formatPixel(valuePositions[index] ?? 0);
  }
  return coordinates.join(" ");
}

function getDefaultLineWidth({ mainPositions }: PlacedSeries): number {
  const length = Math.abs((mainPositions.at(-1) ?? 0) - (mainPositions[0] ?? 0));
  return mainPositions.length > length / 3 ? DENSE_LINE_WIDTH : 2;
}

/** A part of the line without gaps: its first and last point, and its path. */
interface RunPath {
  readonly run: readonly [first: number, last: number];
  readonly path: string;
}

export function createPathsBetweenGaps(placed: PlacedSeries): readonly RunPath[] {
  return findRunsWithoutGaps(placed).map((run) => ({
    run,
    path: `M${formatRunCoordinates(placed, placed.valuePositions, run)}`,
  }));
}

export function drawLine(placed: PlacedSeries, paths = createPathsBetweenGaps(placed)): Shape[] {
  const { options, color } = placed.series;
  const strokeWidth = options.lineWidth ?? getDefaultLineWidth(placed);
  if (strokeWidth <= 0) return [];
  const d = paths
    .filter(({ run: [first, last] }) => last > first)
    .map(({ path }) => path)
    .join("");
  if (!d) return [];
  const dash = createDashArray(options.dashStyle, strokeWidth);
  return [
    {
      kind: "path",
      d,
      stroke: options.lineColor ?? color,
      strokeWidth,
      lineJoin: "round",
      ...(dash && { dash }),
    },
  ];
}
