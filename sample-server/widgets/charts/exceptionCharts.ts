import { formatPeriod, toTimestamp } from "../../company/calendar.ts";
import type { Dimension, Member } from "../../company/dimensions.ts";
import { getTimeUnit, listShownPeriods } from "../dates/timeUnits.ts";
import { countPassed, type PassedCount, queryCountedMembers } from "../exceptions.ts";
import { listCountRows, makeExceptionColumns } from "../grids/exceptionColumns.ts";
import { isColumnShown } from "../grids/gridSetup.ts";
import { readSort, sortMembers } from "../sorting.ts";
import type { WidgetView } from "../WidgetView.ts";
import { describeMemberAxis, findSearchedMember, GREEN, RED } from "./chartParts.ts";
import { describeTimeAxis } from "./timeCharts.ts";

/**
 * Shows for each member how many of those below it reach the target, as parts of one bar. The members have
 * the same order as in the widget's grid.
 */
export function makeExceptionChart(view: WidgetView, by: Dimension) {
  const columns = makeExceptionColumns(view).groups.flatMap((group) => group.columns);
  const rows = sortMembers(listCountRows(view, by, view.filters), readSort(view, columns));
  const members = rows.map(({ member, row: [passed = 0, all = 0] }) => ({
    member,
    count: { passed, all },
  }));
  const draw = (isPassed: boolean) => ({
    ...describeSeries(isPassed),
    data: members.map(({ member, count }) => describeCountPoint(count, isPassed, member)),
  });
  return {
    xAxis: [describeMemberAxis(view, members)],
    yAxis: [{ min: 0, max: 100 }],
    series: [true, false].filter((isPassed) => isSeriesVisible(view, isPassed)).map(draw),
    paging: findSearchedMember(
      view,
      members.map(({ member }) => [member]),
    ),
  };
}

/** Shows how many members reach the target in each period. */
export function makeExceptionTrendChart(view: WidgetView) {
  const unit = getTimeUnit(view);
  const parts = listShownPeriods(view, unit);
  const rows = queryCountedMembers(view, [], parts);
  const counts = parts.map((_, period) => countPassed(view, rows, period));
  const dates = parts.map((part) => formatPeriod(part, unit));
  const draw = (isPassed: boolean) => ({
    ...describeSeries(isPassed),
    type: "area",
    data: parts.map(({ first }, index) => ({
      x: toTimestamp(first),
      ...describeCountPoint(counts[index] ?? NOTHING, isPassed),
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
          value: describeCountPoint(count, isPassed).description,
          seriesId: describeSeries(isPassed).seriesId,
          canSpawn: true,
        })),
      ]),
    ),
  };
}

const NOTHING: PassedCount = { passed: 0, all: 0 };

function isSeriesVisible({ widget }: WidgetView, isPassed: boolean): boolean {
  const name = isPassed ? "passed" : "failed";
  const hasColumn =
    isColumnShown(widget, `de_${name}`) || isColumnShown(widget, `de_percent${name}`);
  return hasColumn && !widget.hiddenExceptions?.includes(name);
}

function describeSeries(isPassed: boolean) {
  return isPassed
    ? { seriesId: "passed", column: "passed", name: "Passed", color: GREEN }
    : { seriesId: "failed", column: "failed", name: "Failed", color: RED };
}

function describeCountPoint({ passed, all }: PassedCount, isPassed: boolean, member?: Member) {
  const y = isPassed ? passed : all - passed;
  const share = all > 0 ? `${Math.round((100 * y) / all)}%` : "";
  return {
    y,
    description: `${y} of ${all}`,
    dataLabelString: y > 0 ? share : "",
    ...(member && { hostCode: member.hostCode }),
  };
}
