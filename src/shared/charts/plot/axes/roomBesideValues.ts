import {
  type ExtraRoom,
  isFixedAtEnd,
  isFixedAtStart,
  type Scale,
  type ValueAxis,
} from "./valueAxis.ts";

/** The largest share of an axis that can be added for labels and plot lines. */
const MAX_ADDED_SHARE = 0.5;
/**
 * Adding space makes the rest of the axis shorter, which changes the space that is needed. After three
 * passes, the result hardly changes.
 */
const PASSES = 3;

interface Room {
  readonly start: number;
  readonly end: number;
}

/** Returns how many pixels the labels and plot lines need beyond both ends of the axis. */
function overhang(needs: readonly ExtraRoom[], { min, max }: Scale, length: number): Room {
  const perUnit = length / (max - min);
  let [start, end] = [0, 0];
  const floor = Math.min(Math.max(0, min), max);
  for (const { value, extent, isBelow, inner } of needs) {
    if (inner !== undefined && Math.abs(value - floor) * perUnit >= inner) continue;
    if (isBelow) start = Math.max(start, extent - (value - min) * perUnit);
    else end = Math.max(end, extent - (max - value) * perUnit);
  }
  return { start, end };
}

function roomFor(axes: readonly ValueAxis[], scales: readonly Scale[], length: number): Room {
  const isStartFree = !axes.some(isFixedAtStart);
  const isEndFree = !axes.some(isFixedAtEnd);
  let room: Room = { start: 0, end: 0 };
  for (let pass = 0; pass < PASSES; pass++) {
    const rooms = scales.map((scale, index) =>
      overhang(axes[index]?.needs ?? [], scale, length - room.start - room.end),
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
export function extendForLabels(
  axes: readonly ValueAxis[],
  scales: readonly Scale[],
): readonly Scale[] {
  const length = axes[0]?.length ?? 0;
  const { start, end } = roomFor(axes, scales, length);
  if (start + end === 0) return scales;
  return scales.map(({ min, max, positions }) => {
    const perPixel = (max - min) / (length - start - end);
    return { min: min - start * perPixel, max: max + end * perPixel, positions };
  });
}
