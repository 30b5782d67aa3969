import { xOf } from "../dateSelection.ts";
import { toPointRecord } from "../memberInfo.ts";
import type { WidgetChart, WidgetPoint, WidgetSeries } from "../WidgetChart.ts";
import { mapSeries, stackingOf } from "./mapSeries.ts";

/** The empty points for the gaps in a series, by their position on the axis. */
type Places = ReadonlyMap<number, WidgetPoint>;

function fillGaps(series: WidgetSeries, places: Places): WidgetSeries {
  const { data = [] } = series;
  if (data.length >= places.size) return series;
  const points = new Map(data.map((point, index) => [xOf(point, index), point]));
  const isKnown = [...points.keys()].every((x) => places.has(x));
  if (!isKnown) return series;
  return { ...series, data: Array.from(places, ([x, empty]) => points.get(x) ?? empty) };
}

/**
 * Adds empty points for members without a value, which servers may leave out (strict: `leaveOutEmptyPoints`).
 * Otherwise, lines and areas would connect the neighbours of these members.
 */
export function fillMissingMembers(chart: WidgetChart): WidgetChart {
  const { categories = [] } = chart.xAxis?.[0] ?? {};
  const places = new Map(categories.map((_, index) => [index, null]));
  return mapSeries(chart, (series) => fillGaps(series, places));
}

/** Gives all stacked series the same dates. Otherwise, they would overlap where one of them lacks a date. */
export function fillMissingDates(chart: WidgetChart): WidgetChart {
  const isStacked = (series: WidgetSeries) => Boolean(stackingOf(series, chart));
  const dates = new Map<number, WidgetPoint>();
  for (const point of (chart.series ?? []).filter(isStacked).flatMap(({ data = [] }) => data)) {
    const { x, dateString = "", dateStringDataIndex } = toPointRecord(point);
    const told = { dateString, ...(dateStringDataIndex !== undefined && { dateStringDataIndex }) };
    if (typeof x === "number" && !dates.has(x)) dates.set(x, { x, y: null, ...told });
  }
  const places = new Map([...dates].toSorted(([one], [other]) => one - other));
  return mapSeries(chart, (series) => (isStacked(series) ? fillGaps(series, places) : series));
}
