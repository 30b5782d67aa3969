import { extendForLabels } from "./roomBesideValues.ts";
import { scaleSingleAxis } from "./scaleSingleAxis.ts";
import { scaleWithSharedZero } from "./sharedZero.ts";
import { getFixedInterval, isFixedRange, type Scale, type ValueAxis } from "./valueAxis.ts";

/** Whether the options fix an end of the axis or its tick interval. */
function isCustom(axis: ValueAxis): boolean {
  return isFixedRange(axis) || getFixedInterval(axis) !== undefined;
}

/** Returns undefined if the options contain fewer than two ticks. */
function scaleFromOptions({ options: { tickPositions = [] } }: ValueAxis): Scale | undefined {
  const [min, max] = [Math.min(...tickPositions), Math.max(...tickPositions)];
  return min < max ? { min, max, positions: tickPositions } : undefined;
}

function withinCeiling(scale: Scale, { options: { ceiling } }: ValueAxis): Scale {
  if (ceiling === undefined || scale.max <= ceiling || ceiling <= scale.min) return scale;
  return { ...scale, max: ceiling, positions: scale.positions.filter((at) => at <= ceiling) };
}

/** Returns the ranges and ticks of all value axes, in the same order. */
export function scaleValueAxes(axes: readonly ValueAxis[]): readonly Scale[] {
  const sharing = axes.filter((axis) => axis.visible && axis.isFromZero && !scaleFromOptions(axis));
  const isShared = sharing.length > 1 && axes.filter(isCustom).length <= 1;
  const shared = isShared ? scaleWithSharedZero(sharing) : [];
  const scales = axes.map(
    (axis) =>
      scaleFromOptions(axis) ??
      withinCeiling(shared[sharing.indexOf(axis)] ?? scaleSingleAxis(axis), axis),
  );
  return extendForLabels(axes, scales);
}
