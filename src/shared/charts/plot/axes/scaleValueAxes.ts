import { extendScalesForLabels } from "./extendScalesForLabels.ts";
import { scaleSingleAxis } from "./scaleSingleAxis.ts";
import { scaleWithSharedZero } from "./scaleWithSharedZero.ts";
import {
  type AxisScale,
  getFixedTickInterval,
  hasFixedMinOrMax,
  type ValueAxis,
} from "./valueAxis.ts";

/** Whether the options fix an end of the axis or its tick interval. */
function hasFixedTicks(axis: ValueAxis): boolean {
  return hasFixedMinOrMax(axis) || getFixedTickInterval(axis) !== undefined;
}

/** Uses the option `tickPositions`. Returns undefined if it contains fewer than two ticks. */
function scaleFromOptions({ options: { tickPositions = [] } }: ValueAxis): AxisScale | undefined {
  const [min, max] = [Math.min(...tickPositions), Math.max(...tickPositions)];
  return min < max ? { min, max, ticks: tickPositions } : undefined;
}

function withinCeiling(scale: AxisScale, { options: { ceiling } }: ValueAxis): AxisScale {
  if (ceiling === undefined || scale.max <= ceiling || ceiling <= scale.min) return scale;
  return { ...scale, max: ceiling, ticks: scale.ticks.filter((at) => at <= ceiling) };
}

/** Returns the ranges and ticks of all value axes, in the same order. */
export function scaleValueAxes(axes: readonly ValueAxis[]): readonly AxisScale[] {
  const sharing = axes.filter(
    (axis) => axis.visible && axis.includesZero && !scaleFromOptions(axis),
  );
  const isShared = sharing.length > 1 && axes.filter(hasFixedTicks).length <= 1;
  const shared = isShared ? scaleWithSharedZero(sharing) : [];
  const scales = axes.map(
    (axis) =>
      scaleFromOptions(axis) ??
      withinCeiling(shared[sharing.indexOf(axis)] ?? scaleSingleAxis(axis), axis),
  );
  return extendScalesForLabels(axes, scales);
}
