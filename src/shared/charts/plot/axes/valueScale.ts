import { type Range, union } from "../../range.ts";
import { calculatePlotBandRange, calculatePlotLineRange } from "./labelPadding.ts";
import { linearTicks, roundStep, type Scale, trimTicks } from "./linearTicks.ts";
import { alignedRoundRanges, roundFixedRange, roundRange } from "./roundRanges.ts";
import { createArrayFromRange, type TickPlan } from "./spread.ts";
import { isCustom, isFixedRange, type ValueAxis } from "./valueAxis.ts";
import { alignedTicks, sharedSplit, wantedTicks } from "./zeroAlignment.ts";

function finish(axis: ValueAxis, plan: TickPlan): Scale {
  const { options, data } = axis;
  const span = data.max - data.min;
  const range = {
    min: Math.min(axis.extremes.min, data.min - span * (plan.minPadding ?? 0)),
    max: axis.extremes.max,
  };
  const trimmed = trimTicks([...new Set(plan.positions)], range, {
    startOnTick: plan.startOnTick ?? options.startOnTick ?? true,
    endOnTick: plan.endOnTick ?? options.endOnTick ?? true,
    ...options,
    ...plan,
  });
  return withinCeiling(widened(trimmed), options.ceiling);
}

/** An axis that holds a single value shows it in its middle. */
function widened(scale: Scale): Scale {
  if (scale.max > scale.min) return scale;
  return { ...scale, min: scale.min - 0.5, max: scale.max + 0.5 };
}

function withinCeiling(scale: Scale, ceiling: number | undefined): Scale {
  if (ceiling === undefined || scale.max <= ceiling) return scale;
  return { ...scale, max: ceiling, positions: scale.positions.filter((at) => at <= ceiling) };
}

function withExtremes(axis: ValueAxis, { min, max }: Range): ValueAxis {
  return { ...axis, extremes: { min, max } };
}

function scaleAlone(axis: ValueAxis, several: boolean): Scale {
  const round = isFixedRange(axis) ? roundFixedRange(axis) : roundRange(axis);
  const scaled = round ? withExtremes(axis, round) : axis;
  const count = round?.count ?? wantedTicks(axis);
  const plan = round?.positions
    ? { positions: round.positions }
    : createArrayFromRange(scaled.extremes, scaled, { count, several });
  return finish(scaled, plan);
}

/** An axis that does not show has no ticks to align, but its series still need a scale. */
function scaleHidden(axis: ValueAxis): Scale {
  const { options, extremes, length } = axis;
  const count = wantedTicks(axis);
  const interval = roundStep((extremes.max - extremes.min) / (count - 1));
  return finish(axis, linearTicks(interval, extremes, length, options));
}

/** A fixed axis that starts or ends at zero leaves the others free to choose round numbers. */
function endsAtZero(axis: ValueAxis): boolean {
  return !isFixedRange(axis) || axis.extremes.min === 0 || axis.extremes.max === 0;
}

function scaleAligned(axes: readonly ValueAxis[]): Scale[] {
  const split = sharedSplit(axes);
  const free = axes.filter((axis) => !isFixedRange(axis));
  const round = axes.every(endsAtZero) ? alignedRoundRanges(free, split) : undefined;
  const scaled = axes.map((axis) => {
    const range = round?.ranges[free.indexOf(axis)];
    return range ? withExtremes(axis, range) : axis;
  });
  return scaled.map((axis) => finish(axis, alignedTicks(axis, scaled, split, round?.counts)));
}

/** An axis that nobody fixed holds its lines and bands as well. */
function withMarkings(axis: ValueAxis): ValueAxis {
  if (isFixedRange(axis)) return axis;
  const { options, extremes } = axis;
  const range = union(extremes, calculatePlotLineRange(options), calculatePlotBandRange(options));
  return range ? withExtremes(axis, range) : axis;
}

/** Ranges and ticks of all value axes of a chart, in their order. */
export function scaleValueAxes(given: readonly ValueAxis[]): Scale[] {
  const axes = given.map(withMarkings);
  const visible = axes.filter((axis) => axis.visible);
  const several = visible.length > 1;
  const isAligned = several && axes.filter(isCustom).length <= 1;
  const aligned = isAligned ? scaleAligned(visible) : [];
  return axes.map((axis) => {
    const { tickPositions } = axis.options;
    if (tickPositions?.length) return finish(axis, { positions: tickPositions });
    if (!axis.visible) return scaleHidden(axis);
    return aligned[visible.indexOf(axis)] ?? scaleAlone(axis, several);
  });
}
