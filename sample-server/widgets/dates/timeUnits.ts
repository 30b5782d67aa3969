import { type DateRange, splitRange, type TimeUnit } from "../../company/calendar.ts";
import type { Period } from "../../company/query.ts";
import { DATA_TYPES } from "../dataTypes.ts";
import type { DataWidget } from "../definition.ts";
import type { WidgetView } from "../WidgetView.ts";
import { RESOLUTION, type Resolution, UNITS } from "./periods.ts";

/**
 * Returns the unit in which the widget shows its dates: the one that the user has selected with the dates, or
 * the widget's own.
 */
export function findTimeUnit(widget: DataWidget): TimeUnit | undefined {
  const own = findInitialUnit(widget);
  const { resolution = RESOLUTION.hidden } = widget.dateSetups?.[0] ?? {};
  return own && resolution !== RESOLUTION.hidden ? UNITS[resolution] : own;
}

/** Returns the initial resolution of a widget. Without a unit, it is days. */
export function findInitialResolution(widget: DataWidget): Resolution {
  const unit = findInitialUnit(widget);
  return Object.values(RESOLUTION).find((each) => UNITS[each] === unit) ?? RESOLUTION.day;
}

function findInitialUnit({ type, unit }: DataWidget): TimeUnit | undefined {
  return unit ?? (DATA_TYPES[type].isOverTime ? "month" : undefined);
}

/**
 * Returns months for widgets without a unit, because some of their figures may still be requested by date.
 */
export function getTimeUnit({ unit = "month" }: WidgetView): TimeUnit {
  return unit;
}

/** Leaves out future periods. Without figures, they would look like a collapse. */
export function listShownPeriods(
  { company, range, setups }: WidgetView,
  unit: TimeUnit,
): readonly Period[] {
  return splitRange(range, unit, setups[0]?.weekEnding).filter(
    ({ first }) => first <= company.days.last,
  );
}

/**
 * Returns the periods with which `periods` are compared. Weeks start on different dates each year, so earlier
 * weeks are counted from the first day of their range.
 */
export function listEarlierPeriods(
  { rangeBefore: range, widget }: WidgetView,
  unit: TimeUnit,
  periods: readonly DateRange[],
): readonly Period[] {
  if (!widget.isCompared) return [];
  if (unit !== "week") return splitRange(range, unit).slice(0, periods.length);
  const shift = range.first - (periods[0]?.first ?? 0);
  return periods.flatMap(({ first, last }) => {
    const earlierPeriod = {
      ...range,
      first: first + shift,
      last: Math.min(last + shift, range.last),
    };
    return earlierPeriod.first > earlierPeriod.last ? [] : [earlierPeriod];
  });
}
