import { withRoomBesideValues } from "./roomBesideValues.ts";
import { scaleAlone } from "./scaleAlone.ts";
import { scaleWithSharedZero } from "./sharedZero.ts";
import { givenInterval, isFixedRange, type Scale, type ValueAxis } from "./valueAxis.ts";

/** An axis whose range or tick interval somebody chose. */
function isCustom(axis: ValueAxis): boolean {
  return isFixedRange(axis) || givenInterval(axis) !== undefined;
}

function scaleByPositions(positions: readonly number[]): Scale {
  return { min: Math.min(...positions), max: Math.max(...positions), positions };
}

function withinCeiling(scale: Scale, { options: { ceiling } }: ValueAxis): Scale {
  if (ceiling === undefined || scale.max <= ceiling) return scale;
  return { ...scale, max: ceiling, positions: scale.positions.filter((at) => at <= ceiling) };
}

/** Ranges and ticks of all value axes of a chart, in their order. */
export function scaleValueAxes(axes: readonly ValueAxis[]): Scale[] {
  const sharing = axes.filter(
    ({ visible, isFromZero, options }) => visible && isFromZero && !options.tickPositions?.length,
  );
  const isShared = sharing.length > 1 && axes.filter(isCustom).length <= 1;
  const shared = isShared ? scaleWithSharedZero(sharing) : [];
  const scales = axes.map((axis) => {
    const { tickPositions } = axis.options;
    if (tickPositions?.length) return scaleByPositions(tickPositions);
    return withinCeiling(shared[sharing.indexOf(axis)] ?? scaleAlone(axis), axis);
  });
  return withRoomBesideValues(axes, scales);
}
