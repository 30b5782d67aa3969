import { formatPeriod, toTime } from "../../company/calendar.ts";
import type { Dimension, Member } from "../../company/dimensions.ts";
import { listParts, readUnit } from "../dates/units.ts";
import { askCounted, type Count, countPassed } from "../exceptions.ts";
import { countExceptions, listCounts } from "../grids/exceptionColumns.ts";
import { isShown } from "../grids/gridSetup.ts";
import { readSort, sortMembers } from "../listing.ts";
import type { WidgetView } from "../view.ts";
import { describeMemberAxis, findWanted, GREEN, RED } from "./chartParts.ts";
import { describeTimeAxis } from "./timeCharts.ts";

/**
 * Shows for each member how many of those below it reach the target, as parts of one bar. The members have
 * the same order as in the widget's grid.
 */
export function drawExceptions(view: WidgetView, by: Dimension) {
  const columns = countExceptions(view).groups.flatMap((group) => group.columns);
  const rows = sortMembers(listCounts(view, by, view.filters), readSort(view, columns));
  const members = rows.map(({ member, row: [passed = 0, all = 0] }) => ({
    member,
    count: { passed, all },
  }));
  const draw = (isPassed: boolean) => ({
    ...describeSeries(isPassed),
    data: members.map(({ member, count }) => writeCount(count, isPassed, member)),
  });
  return {
    xAxis: [describeMemberAxis(view, members)],
    yAxis: [{ min: 0, max: 100 }],
    series: [true, false].filter((isPassed) => isDrawn(view, isPassed)).map(draw),
    paging: findWanted(
      view,
      members.map(({ member }) => [member]),
    ),
  };
}

/** Shows how many members reach the target in each period. */
export function drawExceptionsOverTime(view: WidgetView) {
  const unit = readUnit(view);
  const parts = listParts(view, unit);
  const rows = askCounted(view, [], parts);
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

const NOTHING: Count = { passed: 0, all: 0 };

function isDrawn({ widget }: WidgetView, isPassed: boolean): boolean {
  const name = isPassed ? "passed" : "failed";
  const hasColumn = isShown(widget, `de_${name}`) || isShown(widget, `de_percent${name}`);
  return hasColumn && !widget.hiddenExceptions?.includes(name);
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
