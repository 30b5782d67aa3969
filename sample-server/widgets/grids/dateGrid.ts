import { formatPeriod } from "../../company/calendar.ts";
import { listParts, readUnit } from "../dates/units.ts";
import type { DataWidget } from "../definition.ts";
import { askCounted, countPassed } from "../exceptions.ts";
import { describeSort, readSort, type Sort, sortMembers } from "../listing.ts";
import { writeValues } from "../records.ts";
import type { MemberRow, WidgetView } from "../view.ts";
import { makeColumns } from "./columns.ts";
import { describeColumns } from "./headers.ts";

const DATE = { dataIndex: "member", text: "Date", headerType: "dateTime", sortable: true };
const BY_DATE: Sort = { field: DATE.dataIndex, isAscending: true, column: undefined };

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
  const unit = readUnit(view);
  const parts = listParts(view, unit);
  const counted = askCounted(view, [], parts);
  const dates = parts.map((part, index): MemberRow => {
    const { passed, all } = countPassed(view, counted, index);
    const member = { hostCode: "", name: formatPeriod(part, unit) };
    return { member, row: Float64Array.of(passed, all) };
  });
  const sort = view.parameter.sort ? readSort(view, columns) : BY_DATE;
  return {
    columns: describeColumns(view, groups, [DATE]),
    records: sortDates(dates, sort).map(({ member: { name }, row }) => ({
      member: name,
      rowId: name,
      rowType: "date",
      ...writeValues(columns, row),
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
