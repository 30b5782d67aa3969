import { type DateRange, splitRange, type TimeUnit } from "../../company/calendar.ts";
import type { Period } from "../../company/query.ts";
import { DATA_TYPES } from "../dataTypes.ts";
import type { DataWidget } from "../definition.ts";
import type { WidgetView } from "../view.ts";
import { RESOLUTION, type Resolution, UNITS } from "./periods.ts";

/**
 * Returns the unit in which the widget shows its dates: the one that the user has selected with the dates, or
 * the widget's own.
 */
export function findUnit(widget: DataWidget): TimeUnit | undefined {
  const own = ownUnit(widget);
  const { resolution = RESOLUTION.hidden } = widget.dateSetups?.[0] ?? {};
  return own && resolution !== RESOLUTION.hidden ? UNITS[resolution] : own;
}

/** Returns the initial resolution of a widget. Without a unit, it is days. */
export function ownResolution(widget: DataWidget): Resolution {
  const unit = ownUnit(widget);
  return Object.values(RESOLUTION).find((each) => UNITS[each] === unit) ?? RESOLUTION.day;
}

function ownUnit({ type, unit }: DataWidget): TimeUnit | undefined {
  return unit ?? (DATA_TYPES[type].isOverTime ? "month" : undefined);
}

/**
 * Returns months for widgets without a unit, because some of their figures may still be requested by date.
 */
export function readUnit({ unit = "month" }: WidgetView): TimeUnit {
  return unit;
}

/** Leaves out future periods. Without figures, they would look like a collapse. */
export function listParts(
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
export function listPartsBefore(
  { rangeBefore: range, widget }: WidgetView,
  unit: TimeUnit,
  parts: readonly DateRange[],
): readonly Period[] {
  if (!widget.isCompared) return [];
  if (unit !== "week") return splitRange(range, unit).slice(0, parts.length);
  const shift = range.first - (parts[0]?.first ?? 0);
  return parts.flatMap(({ first, last }) => {
    const moved = { ...range, first: first + shift, last: Math.min(last + shift, range.last) };
    return moved.first > moved.last ? [] : [moved];
  });
}
