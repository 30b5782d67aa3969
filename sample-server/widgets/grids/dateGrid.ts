import { formatPeriod } from "../../company/calendar.ts";
import { getTimeUnit, listShownPeriods } from "../dates/timeUnits.ts";
import type { DataWidget } from "../definition.ts";
import { countPassed, queryCountedMembers } from "../exceptions.ts";
import { describeCells } from "../gridRecords.ts";
import { describeSort, readSort, type Sort, sortMembers } from "../sorting.ts";
import type { MemberRow, WidgetView } from "../WidgetView.ts";
import { makeColumns } from "./columns.ts";
import { describeColumns } from "./headers.ts";

const DATE_COLUMN = { dataIndex: "member", text: "Date", headerType: "dateTime", sortable: true };
const BY_DATE: Sort = { field: DATE_COLUMN.dataIndex, isAscending: true, column: undefined };

export function hasDateRows({ type }: DataWidget): boolean {
  return type === "exceptiontimeseries";
}

/**
 * Creates a grid with a row for each period of the chart. It shows how many members were counted in that
 * period.
 */
export function makeDateGrid(view: WidgetView) {
  const { groups } = makeColumns(view);
  const columns = groups.flatMap((group) => group.columns);
  const unit = getTimeUnit(view);
  const parts = listShownPeriods(view, unit);
  const counted = queryCountedMembers(view, [], parts);
  const dates = parts.map((part, index): MemberRow => {
    const { passed, all } = countPassed(view, counted, index);
    const member = { hostCode: "", name: formatPeriod(part, unit) };
    return { member, row: Float64Array.of(passed, all) };
  });
  const sort = view.parameter.sort ? readSort(view, columns) : BY_DATE;
  return {
    columns: describeColumns(view, groups, [DATE_COLUMN]),
    records: sortDates(dates, sort).map(({ member: { name }, row }) => ({
      member: name,
      rowId: name,
      rowType: "date",
      ...describeCells(columns, row),
    })),
    rowTotals: [],
    sortInfo: describeSort(sort),
    paging: { foundIndex: -1, pageSize: parts.length },
    keyDimensions: [],
  };
}

/** Sorts the periods by date. By name, "Apr 2026" would be before "Jan 2026". */
function sortDates(dates: readonly MemberRow[], sort: Sort): readonly MemberRow[] {
  if (sort.column) return sortMembers(dates, sort);
  return sort.isAscending ? dates : dates.toReversed();
}
