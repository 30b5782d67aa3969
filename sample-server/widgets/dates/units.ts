import { type DateRange, splitRange, type TimeUnit } from "../../company/calendar.ts";
import type { Period } from "../../company/query.ts";
import { DATA_TYPES } from "../dataTypes.ts";
import type { DataWidget } from "../definition.ts";
import type { WidgetView } from "../view.ts";
import { RESOLUTION, type Resolution, UNITS } from "./periods.ts";

/** Into what a widget divides its time: as its user has chosen with the dates, else as it began. */
export function findUnit(widget: DataWidget): TimeUnit | undefined {
  const own = ownUnit(widget);
  const { resolution = RESOLUTION.hidden } = widget.dateSetups?.[0] ?? {};
  return own && resolution !== RESOLUTION.hidden ? UNITS[resolution] : own;
}

/** With which a widget begins. Those that don't divide their time count in days. */
export function ownResolution(widget: DataWidget): Resolution {
  const unit = ownUnit(widget);
  return Object.values(RESOLUTION).find((each) => UNITS[each] === unit) ?? RESOLUTION.day;
}

function ownUnit({ type, unit }: DataWidget): TimeUnit | undefined {
  return unit ?? (DATA_TYPES[type].isOverTime ? "month" : undefined);
}

/** Whatever a widget shows, some of its figures may be asked for by date. */
export function readUnit({ unit = "month" }: WidgetView): TimeUnit {
  return unit;
}

/** What has not begun yet has no figures, and is not to look like a collapse. */
export function listParts(
  { company, range, setups }: WidgetView,
  unit: TimeUnit,
): readonly Period[] {
  return splitRange(range, unit, setups[0]?.weekEnding).filter(
    ({ first }) => first <= company.days.last,
  );
}

/**
 * With what the parts are compared, if at all. Weeks begin on other dates each year, so those of an
 * earlier one are counted from its first day.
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
