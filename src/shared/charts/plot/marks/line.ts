import { formatPixel, type Shape } from "../../shapes.ts";
import type { PlacedSeries } from "../place.ts";

/** Lines with very many points are thinner. Otherwise, they would look like an area. */
const DENSE_WIDTH = 1.25;

/** The lengths of dashes and gaps, in multiples of the line's width. */
const dashes: { readonly [style: string]: readonly number[] } = {
  Dash: [4, 3],
  DashDot: [4, 3, 1, 3],
  Dot: [1, 3],
  LongDash: [8, 3],
  ShortDash: [3, 1],
  ShortDot: [1, 1],
};

export function dashOf(style: string | undefined, width: number): string | undefined {
  return dashes[style ?? ""]?.map((part) => part * width).join(" ");
}

/** A run is a part of the line without gaps. Returns the index of its first and last point. */
export function runsOf({ across }: PlacedSeries): [first: number, last: number][] {
  const runs: [number, number][] = [];
  let first = -1;
  for (let index = 0; index <= across.length; index++) {
    const isPoint = index < across.length && !Number.isNaN(across[index]);
    if (isPoint && first < 0) first = index;
    if (!isPoint && first >= 0) {
      runs.push([first, index - 1]);
      first = -1;
    }
  }
  return runs;
}

/** Returns the index of the last point that is on the same pixel as the first one. */
function endOfPixel(along: readonly number[], first: number, last: number): number {
  const pixel = Math.round(along[first] ?? 0);
  let end = first;
  while (end < last && Math.round(along[end + 1] ?? 0) === pixel) end++;
  return end;
}

/** Returns the indexes of the lowest and the highest point, the smaller index first. */
function outermost(
  across: readonly number[],
  first: number,
  last: number,
): readonly [number, number] {
  let [low, high] = [first, first];
  for (let index = first; index <= last; index++) {
    const value = across[index] ?? 0;
    if (value < (across[low] ?? 0)) low = index;
    if (value > (across[high] ?? 0)) high = index;
  }
  return low < high ? [low, high] : [high, low];
}

/** Whether the line through three points only rises or only falls. */
function isSteady(one = 0, middle = 0, other = 0): boolean {
  return (middle - one) * (other - middle) >= 0;
}

/**
 * Reduces a line with very many points to those that are visible: its ends, and the lowest and highest point
 * on each pixel. Other points are left out if they are hidden by the width of the line.
 */
function visiblePoints(
  along: readonly number[],
  across: readonly number[],
  first: number,
  last: number,
): number[] {
  const kept = [first];
  const keep = (index: number) => {
    const [before, last] = [kept.at(-2), kept.at(-1) ?? first];
    if (index === last) return;
    const isHidden =
      before !== undefined &&
      Math.abs((along[index] ?? 0) - (along[before] ?? 0)) <= DENSE_WIDTH &&
      isSteady(across[before], across[last], across[index]);
    if (isHidden) kept.pop();
    kept.push(index);
  };
  for (let enter = first; enter <= last; ) {
    const leave = endOfPixel(along, enter, last);
    outermost(across, enter, leave).forEach(keep);
    enter = leave + 1;
  }
  keep(last);
  return kept;
}

/** Returns coordinates such as "10 20 30 40". In a path, they follow "M" or "L". */
export function runPath(
  { along, isInverted }: PlacedSeries,
  across: readonly number[],
  [first, last]: readonly [number, number],
  isBackwards = false,
): string {
  const pixels = Math.abs((along[last] ?? 0) - (along[first] ?? 0));
  const points = last - first > pixels ? visiblePoints(along, across, first, last) : undefined;
  const count = points ? points.length : last - first + 1;
  const coordinates = new Array<string>(count * 2);
  const [xPlace, yPlace] = isInverted ? [1, 0] : [0, 1];
  for (let step = 0; step < count; step++) {
    const place = isBackwards ? count - 1 - step : step;
    const index = points ? (points[place] ?? 0) : first + place;
    coordinates[step * 2 + xPlace] = formatPixel(along[index] ?? 0);
    coordinates[step * 2 + yPlace] = formatPixel(across[index] ?? 0);
  }
  return coordinates.join(" ");
}

function usualWidth({ along }: PlacedSeries): number {
  const length = Math.abs((along.at(-1) ?? 0) - (along[0] ?? 0));
  return along.length > length / 3 ? DENSE_WIDTH : 2;
}

/** A part of the line without gaps, and its path. */
interface Trace {
  readonly run: readonly [first: number, last: number];
  readonly path: string;
}

export function traceRuns(placed: PlacedSeries): readonly Trace[] {
  return runsOf(placed).map((run) => ({ run, path: `M${runPath(placed, placed.across, run)}` }));
}

export function drawLine(placed: PlacedSeries, traces = traceRuns(placed)): Shape[] {
  const { options, color } = placed.series;
  const strokeWidth = options.lineWidth ?? usualWidth(placed);
  if (strokeWidth <= 0) return [];
  const d = traces
    .filter(({ run: [first, last] }) => last > first)
    .map(({ path }) => path)
    .join("");
  if (!d) return [];
  const dash = dashOf(options.dashStyle, strokeWidth);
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
