import { type DateRange, formatPeriod, splitRange, toTime } from "../../company/calendar.ts";
import type { Dimension, Member } from "../../company/dimensions.ts";

import { ask, type Row, valueIn } from "../../company/query.ts";
import type { WidgetView } from "../view.ts";
import { describeMemberAxis, findWanted, GREEN, RED } from "./chartParts.ts";
import { describeTimeAxis, readUnit } from "./timeCharts.ts";

/** For each member, how many of those below it reach the target, as parts of one bar. */
export function drawExceptions(view: WidgetView, by: Dimension) {
  const counted = countedIn(view);
  const size = counted.members.length;
  const rows = askCounted(view, [by, counted], [view.range]);
  const members = by.members.flatMap((member, position) => {
    const count = countPassed(view, rows.slice(position * size, (position + 1) * size), 0);
    return count.all > 0 ? [{ member, count }] : [];
  });
  const draw = (isPassed: boolean) => ({
    ...describeSeries(isPassed),
    data: members.map(({ member, count }) => writeCount(count, isPassed, member)),
  });
  return {
    xAxis: [
      describeMemberAxis(
        view,
        members.map(({ member }) => member),
      ),
    ],
    yAxis: [{ min: 0, max: 100 }],
    series: [true, false].filter((isPassed) => isDrawn(view, isPassed)).map(draw),
    paging: findWanted(
      view,
      members.map(({ member }) => [member]),
    ),
  };
}

/** How many members reach the target in each period. */
export function drawExceptionsOverTime(view: WidgetView) {
  const unit = readUnit(view);
  const parts = splitRange(view.range, unit);
  const rows = askCounted(view, [countedIn(view)], parts);
  const counts = parts.map((_, period) => countPassed(view, rows, period));
  const dates = parts.map((part) => formatPeriod(part, unit));
  const draw = (isPassed: boolean) => ({
    ...describeSeries(isPassed),
    type: "area",
    data: parts.map(({ first }, index) => ({
      x: toTime(first),
      ...writeCount(counts[index] ?? NOTHING, isPassed),
      dateString: dates[index],
      dateStringDataIndex: dates[index],
    })),
  });
  return {
    xAxis: [describeTimeAxis(parts, unit)],
    yAxis: [{ min: 0, max: 100 }],
    series: [draw(true), draw(false)],
    tooltipDataMap: Object.fromEntries(
      counts.map((count, index) => [
        dates[index],
        [true, false].map((isPassed) => ({
          key: isPassed ? "Passed" : "Failed",
          value: writeCount(count, isPassed).description,
          seriesId: describeSeries(isPassed).seriesId,
          canSpawn: true,
        })),
      ]),
    ),
  };
}

interface Count {
  readonly passed: number;
  readonly all: number;
}

const NOTHING: Count = { passed: 0, all: 0 };

function countedIn({ company, widget }: WidgetView): Dimension {
  return company.dimensions[widget.target?.counted ?? "store"];
}

function askCounted(view: WidgetView, by: Dimension[], periods: readonly DateRange[]): Row[] {
  const { company, measures, filters } = view;
  return ask(company, { measures, by, periods, filters });
}

/** Members without a value in the period are not counted. */
function countPassed({ measures, widget }: WidgetView, rows: readonly Row[], period: number) {
  const values = rows
    .map((row) => valueIn(row, measures[0], period))
    .filter((value) => Number.isFinite(value));
  const atLeast = widget.target?.atLeast ?? 0;
  return { passed: values.filter((value) => value >= atLeast).length, all: values.length };
}

function isDrawn({ widget }: WidgetView, isPassed: boolean): boolean {
  return !widget.hiddenExceptions?.includes(isPassed ? "passed" : "failed");
}

function describeSeries(isPassed: boolean) {
  return isPassed
    ? { seriesId: "passed", column: "passed", name: "Passed", color: GREEN }
    : { seriesId: "failed", column: "failed", name: "Failed", color: RED };
}

function writeCount({ passed, all }: Count, isPassed: boolean, member?: Member) {
  const y = isPassed ? passed : all - passed;
  const share = all > 0 ? `${Math.round((100 * y) / all)}%` : "";
  return {
    y,
    description: `${y} of ${all}`,
    dataLabelString: y > 0 ? share : "",
    ...(member && { hostCode: member.hostCode }),
  };
}
