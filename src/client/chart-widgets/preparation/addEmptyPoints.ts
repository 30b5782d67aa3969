import { toPointRecord } from "../chartMembers.ts";
import { getAxisPosition } from "../dateSelection.ts";
import type { WidgetChart, WidgetPoint, WidgetSeries } from "../WidgetChart.ts";
import { getStacking, mapSeries } from "./mapSeries.ts";

/** The empty points for the gaps in a series, by their position on the axis. */
type EmptyPoints = ReadonlyMap<number, WidgetPoint>;

function fillGaps(series: WidgetSeries, emptyPoints: EmptyPoints): WidgetSeries {
  const { data = [] } = series;
  if (data.length >= emptyPoints.size) return series;
  const points = new Map(data.map((point, index) => [getAxisPosition(point, index), point]));
  const isKnown = [...points.keys()].every((x) => emptyPoints.has(x));
  if (!isKnown) return series;
  return { ...series, data: Array.from(emptyPoints, ([x, empty]) => points.get(x) ?? empty) };
}

/**
 * Adds empty points for members without a value, which servers may leave out (strict: `leaveOutEmptyPoints`).
 * Otherwise, lines and areas would connect the neighbours of these members.
 */
export function addEmptyPointsForMembers(chart: WidgetChart): WidgetChart {
  const { categories = [] } = chart.xAxis?.[0] ?? {};
  const emptyPoints = new Map(categories.map((_, index) => [index, null]));
  return mapSeries(chart, (series) => fillGaps(series, emptyPoints));
}

/** Gives all stacked series the same dates. Otherwise, they would overlap where one of them lacks a date. */
export function addEmptyPointsForDates(chart: WidgetChart): WidgetChart {
  const isStacked = (series: WidgetSeries) => Boolean(getStacking(series, chart));
  const dates = new Map<number, WidgetPoint>();
  for (const point of (chart.series ?? []).filter(isStacked).flatMap(({ data = [] }) => data)) {
    const { x, dateString = "", dateStringDataIndex } = toPointRecord(point);
    const dateFields = {
      dateString,
      ...(dateStringDataIndex !== undefined && { dateStringDataIndex }),
    };
    if (typeof x === "number" && !dates.has(x)) dates.set(x, { x, y: null, ...dateFields });
  }
  const emptyPoints = new Map([...dates].toSorted(([one], [other]) => one - other));
  return mapSeries(chart, (series) => (isStacked(series) ? fillGaps(series, emptyPoints) : series));
}
