import { isPointRecord } from "../../shared/charts/options.ts";
import type { Range } from "../../shared/charts/range.ts";
import type { DateSelection } from "../widgets/DateRanges.ts";
import type { WidgetChart, WidgetPoint, WidgetSeries } from "./WidgetChart.ts";

export function getAxisPosition(point: WidgetPoint, index: number): number {
  if (isPointRecord(point)) return point.x ?? index;
  return typeof point === "object" && point !== null ? (point[0] ?? index) : index;
}

function getDate(point: WidgetPoint | undefined): string {
  return isPointRecord(point) && "dateString" in point ? point.dateString : "";
}

function listHostCodes(series: readonly WidgetSeries[]) {
  return series.flatMap(({ hostCode }) => (typeof hostCode === "string" ? { hostCode } : []));
}

/**
 * Returns the first and the last date of the first series within the range, or undefined if there is none.
 */
export function findDateSelection(
  { series = [] }: WidgetChart,
  { min, max }: Range,
): DateSelection | undefined {
  const pointsInRange = (series[0]?.data ?? [])
    .map((point, index) => ({ point, x: getAxisPosition(point, index) }))
    .filter(({ x }) => x >= min && x <= max)
    .sort((one, other) => one.x - other.x);
  if (pointsInRange.length === 0) return undefined;
  return {
    min,
    max,
    xMinDate: getDate(pointsInRange[0]?.point),
    xMaxDate: getDate(pointsInRange.at(-1)?.point),
    hostCodes: listHostCodes(series),
  };
}
