import { type DateRange, formatPeriod, type TimeUnit, toTime } from "../../company/calendar.ts";
import type { Dimension } from "../../company/dimensions.ts";
import type { Measure } from "../../company/measures.ts";
import type { Row } from "../../company/query.ts";
import { nameBefore } from "../dates/nameDates.ts";
import { listParts, listPartsBefore, readUnit } from "../dates/units.ts";
import { colorOfMember } from "../memberColors.ts";
import { askForAll, type WidgetView } from "../view.ts";
import { GREYS, joinSmallest, listLargest, makeValueAxes, writePoint } from "./chartParts.ts";

const MOST_SERIES = 6;

/** Shows one or several measures over time. */
export function drawTrend(view: WidgetView) {
  const { widget, measures } = view;
  const unit = readUnit(view);
  const parts = listParts(view, unit);
  const before = listPartsBefore(view, unit, parts);
  const { row } = askForAll(view, [...parts, ...before]);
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
      data: drawPoints(row, measure, 0, parts, unit),
    };
    if (before.length === 0) return [now];
    const earlier = {
      ...common,
      seriesId: `last_${measure.id}`,
      name: `${measure.name}, ${nameBefore(view)}`,
      type: "line",
      color: GREYS[index % GREYS.length],
      data: drawPoints(row, measure, parts.length, before, unit, parts),
    };
    // The current dates must be the first series, because users mark dates on that one.
    return [now, earlier];
  });
  return { xAxis: [describeTimeAxis(parts, unit)], yAxis: axes, series };
}

/**
 * Shows one measure over time for each of the largest members, either as separate lines or as parts of the
 * whole.
 */
export function drawMembersOverTime(view: WidgetView, by: Dimension) {
  const { widget, measures } = view;
  const [measure] = measures;
  const unit = readUnit(view);
  const parts = listParts(view, unit);
  const all = listLargest(view, by, [view.range, ...parts]);
  const isShare = widget.type === "sharetrend";
  const members = isShare ? joinSmallest(all, MOST_SERIES) : all.slice(0, MOST_SERIES);
  return {
    xAxis: [describeTimeAxis(parts, unit)],
    yAxis: makeValueAxes(view).axes,
    series: members.map(({ member, row }) => ({
      seriesId: member.hostCode || "others",
      ...(member.hostCode !== "" && { hostCode: member.hostCode }),
      name: member.name,
      ...colorOfMember(by, by.members.indexOf(member)),
      column: `this_${measure.id}`,
      ...(isShare && { stacking: widget.properties?.showPercent ? "percent" : "normal" }),
      data: drawPoints(row, measure, 1, parts, unit),
    })),
  };
}

/**
 * The points of an earlier year are at the dates of the current year, but their text contains their own
 * dates.
 */
function drawPoints(
  row: Row,
  measure: Measure,
  start: number,
  parts: readonly DateRange[],
  unit: TimeUnit,
  places = parts,
) {
  return parts.map((part, index) => ({
    x: toTime((places[index] ?? part).first),
    ...writePoint(row, measure, start + index),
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

export function describeTimeAxis(parts: readonly DateRange[], unit: TimeUnit): TimeAxis {
  const timeUnit = CLIENT_UNITS[unit];
  return {
    type: "datetime",
    timeUnit,
    ...(timeUnit === "period"
      ? {
          periodData: parts.map((part) => ({
            first: toTime(part.first),
            last: toTime(part.last),
            period: formatPeriod(part, unit),
          })),
        }
      : { dateTimeLabelFormats: { day: "%e %b", week: "%e %b", month: "%b %y" } }),
  };
}
