import {
  type AxisScale,
  type ExtraSpace,
  hasFixedMax,
  hasFixedMin,
  type ValueAxis,
} from "./valueAxis.ts";

/** The largest share of an axis that can be added for labels and plot lines. */
const MAX_ADDED_SHARE = 0.5;
/**
 * If space is added at the ends of an axis, the rest of the axis becomes shorter, so that other labels may
 * need space, too. After three passes, the result hardly changes.
 */
const PASSES = 3;

interface SpaceBeyondEnds {
  readonly start: number;
  readonly end: number;
}

/** Returns how many pixels the labels and plot lines need beyond both ends of the axis. */
function getSpaceBeyondEnds(
  extraSpace: readonly ExtraSpace[],
  { min, max }: AxisScale,
  length: number,
): SpaceBeyondEnds {
  const perUnit = length / (max - min);
  let [start, end] = [0, 0];
  const floor = Math.min(Math.max(0, min), max);
  for (const { value, size, isBelow, minColumnLength } of extraSpace) {
    if (minColumnLength !== undefined && Math.abs(value - floor) * perUnit >= minColumnLength)
      continue;
    if (isBelow) start = Math.max(start, size - (value - min) * perUnit);
    else end = Math.max(end, size - (max - value) * perUnit);
  }
  return { start, end };
}

function getCommonSpaceBeyondEnds(
  axes: readonly ValueAxis[],
  scales: readonly AxisScale[],
  length: number,
): SpaceBeyondEnds {
  const isStartFree = !axes.some(hasFixedMin);
  const isEndFree = !axes.some(hasFixedMax);
  let room: SpaceBeyondEnds = { start: 0, end: 0 };
  for (let pass = 0; pass < PASSES; pass++) {
    const rooms = scales.map((scale, index) =>
      getSpaceBeyondEnds(axes[index]?.extraSpace ?? [], scale, length - room.start - room.end),
    );
    const start = isStartFree ? Math.max(...rooms.map((one) => one.start)) : 0;
    const end = isEndFree ? Math.max(...rooms.map((one) => one.end)) : 0;
    if (start + end > length * MAX_ADDED_SHARE) return room;
    room = { start, end };
  }
  return room;
}

/**
 * Extends the axes beyond their first and last tick if labels or plot lines need space there. All axes are
 * extended by the same number of pixels, so that their zeros remain at the same height.
 */
export function extendScalesForLabels(
  axes: readonly ValueAxis[],
  scales: readonly AxisScale[],
): readonly AxisScale[] {
  const length = axes[0]?.length ?? 0;
  const { start, end } = getCommonSpaceBeyondEnds(axes, scales, length);
  if (start + end === 0) return scales;
  return scales.map(({ min, max, ticks }) => {
    const perPixel = (max - min) / (length - start - end);
    return { min: min - start * perPixel, max: max + end * perPixel, ticks };
  });
}
