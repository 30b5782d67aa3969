import { withRoomBesideValues } from "./roomBesideValues.ts";
import { scaleAlone } from "./scaleAlone.ts";
import { scaleWithSharedZero } from "./sharedZero.ts";
import { givenInterval, isFixedRange, type Scale, type ValueAxis } from "./valueAxis.ts";

/** An axis whose range or tick interval somebody chose. */
function isCustom(axis: ValueAxis): boolean {
  return isFixedRange(axis) || givenInterval(axis) !== undefined;
}

/** At the ticks that somebody has set. One alone makes no axis. */
function scaleAsSet({ options: { tickPositions = [] } }: ValueAxis): Scale | undefined {
  const [min, max] = [Math.min(...tickPositions), Math.max(...tickPositions)];
  return min < max ? { min, max, positions: tickPositions } : undefined;
}

function withinCeiling(scale: Scale, { options: { ceiling } }: ValueAxis): Scale {
  if (ceiling === undefined || scale.max <= ceiling || ceiling <= scale.min) return scale;
  return { ...scale, max: ceiling, positions: scale.positions.filter((at) => at <= ceiling) };
}

/** Ranges and ticks of all value axes of a chart, in their order. */
export function scaleValueAxes(axes: readonly ValueAxis[]): readonly Scale[] {
  const sharing = axes.filter((axis) => axis.visible && axis.isFromZero && !scaleAsSet(axis));
  const isShared = sharing.length > 1 && axes.filter(isCustom).length <= 1;
  const shared = isShared ? scaleWithSharedZero(sharing) : [];
  const scales = axes.map(
    (axis) =>
      scaleAsSet(axis) ?? withinCeiling(shared[sharing.indexOf(axis)] ?? scaleAlone(axis), axis),
  );
  return withRoomBesideValues(axes, scales);
}
