import {
  type DateRange,
  formatPeriod,
  type TimeUnit,
  toTimestamp,
} from "../../company/calendar.ts";
import type { Dimension } from "../../company/dimensions.ts";
import type { Measure } from "../../company/measures.ts";
import type { FigureRow } from "../../company/query.ts";
import { getEarlierDateLabel } from "../dates/dateLabels.ts";
import { getTimeUnit, listEarlierPeriods, listShownPeriods } from "../dates/timeUnits.ts";
import { colorOfMember } from "../memberColors.ts";
import { queryTotal, type WidgetView } from "../WidgetView.ts";
import {
  combineSmallest,
  describePoint,
  GREYS,
  listLargestFirst,
  makeValueAxes,
} from "./chartParts.ts";

const MAX_SERIES = 6;

/** Shows one or several measures over time. */
export function makeTrendChart(view: WidgetView) {
  const { widget, measures } = view;
  const unit = getTimeUnit(view);
  const periods = listShownPeriods(view, unit);
  const earlierPeriods = listEarlierPeriods(view, unit, periods);
  const { row } = queryTotal(view, [...periods, ...earlierPeriods]);
  const { axes, axisOf } = makeValueAxes(view);
  const series = measures.flatMap((measure, index) => {
    const id = widget.measures[index];
    const isLast = index === measures.length - 1;
    const type =
      (id && widget.drawnAs?.[id]) ??
      (isLast ? (widget.properties?.chartSeriesType ?? "area") : "line");
    const common = { yAxis: axisOf(measure), column: `this_${measure.id}` };
    const now = {
      ...common,
      seriesId: `this_${measure.id}`,
      name: measure.name,
      type: widget.type === "comparativetimeseries" ? "line" : type,
      data: describePoints(row, measure, 0, periods, unit),
    };
    if (earlierPeriods.length === 0) return [now];
    const earlier = {
      ...common,
      seriesId: `last_${measure.id}`,
      name: `${measure.name}, ${getEarlierDateLabel(view)}`,
      type: "line",
      color: GREYS[index % GREYS.length],
      data: describePoints(row, measure, periods.length, earlierPeriods, unit, periods),
    };
    // The current dates must be the first series, because users mark dates on that one.
    return [now, earlier];
  });
  return { xAxis: [describeTimeAxis(periods, unit)], yAxis: axes, series };
}

/**
 * Shows one measure over time for each of the largest members, either as separate lines or as parts of the
 * whole.
 */
export function makeMemberTrendChart(view: WidgetView, by: Dimension) {
  const { widget, measures } = view;
  const [measure] = measures;
  const unit = getTimeUnit(view);
  const periods = listShownPeriods(view, unit);
  const all = listLargestFirst(view, by, [view.range, ...periods]);
  const isShare = widget.type === "sharetrend";
  const members = isShare ? combineSmallest(all, MAX_SERIES) : all.slice(0, MAX_SERIES);
  return {
    xAxis: [describeTimeAxis(periods, unit)],
    yAxis: makeValueAxes(view).axes,
    series: members.map(({ member, row }) => ({
      seriesId: member.hostCode || "others",
      ...(member.hostCode !== "" && { hostCode: member.hostCode }),
      name: member.name,
      ...colorOfMember(by, by.members.indexOf(member)),
      column: `this_${measure.id}`,
      ...(isShare && { stacking: widget.properties?.showPercent ? "percent" : "normal" }),
      data: describePoints(row, measure, 1, periods, unit),
    })),
  };
}

/**
 * The points of an earlier year are at the dates of the current year, but their text contains their own
 * dates.
 */
function describePoints(
  row: FigureRow,
  measure: Measure,
  firstPeriodIndex: number,
  periods: readonly DateRange[],
  unit: TimeUnit,
  shownPeriods = periods,
) {
  return periods.map((part, index) => ({
    x: toTimestamp((shownPeriods[index] ?? part).first),
    ...describePoint(row, measure, firstPeriodIndex + index),
    dateString: formatPeriod(part, unit),
  }));
}

const CLIENT_UNITS = {
  day: "daily",
  week: "weekly",
  month: "monthly",
  quarter: "period",
  year: "period",
};

interface TimeAxis {
  readonly type: "datetime";
  readonly timeUnit: string;
  readonly dateTimeLabelFormats?: Readonly<Record<string, string>>;
  /** The names of periods for which clients have no date format, such as quarters. */
  readonly periodData?: readonly { first: number; last: number; period: string }[];
}

export function describeTimeAxis(periods: readonly DateRange[], unit: TimeUnit): TimeAxis {
  const timeUnit = CLIENT_UNITS[unit];
  return {
    type: "datetime",
    timeUnit,
    ...(timeUnit === "period"
      ? {
          periodData: periods.map((part) => ({
            first: toTimestamp(part.first),
            last: toTimestamp(part.last),
            period: formatPeriod(part, unit),
          })),
        }
      : { dateTimeLabelFormats: { day: "%e %b", week: "%e %b", month: "%b %y" } }),
  };
}
