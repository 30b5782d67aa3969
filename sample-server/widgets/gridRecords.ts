import type { Measure } from "../company/measures.ts";
import { type FigureRow, queryFigures, sumRows } from "../company/query.ts";
import type { Column, Columns } from "./grids/columns.ts";
import { toList } from "./json.ts";
import type { MemberRow, WidgetView } from "./WidgetView.ts";

export type GridRecord = Record<string, unknown>;

export function describeCells(columns: readonly Column[], row: FigureRow): GridRecord {
  return Object.assign({}, ...columns.map((column) => describeCell(column.dataIndex, column, row)));
}

/** Returns the fields of a cell. Good and bad figures get an arrow in their colour. */
export function describeCell(field: string, column: Column, row: FigureRow): GridRecord {
  const { measure, read, format, decimals, findColor, write } = column;
  if (write) return { [field]: write(row) };
  const value = read(row);
  const color = findColor?.(value);
  if (!color) return { [field]: format(value, decimals) };
  return {
    [field]: format(value, decimals),
    [`${field}_color`]: color,
    [`${field}_style`]: `highstyle-${getArrowStyle(measure)}`,
    [`${field}_styleWidth`]: 15,
  };
}

/** Returns the style of a measure's arrows. A red arrow points down, or up if lower figures are better. */
export function getArrowStyle({ isLowerBetter }: Measure): string {
  return isLowerBetter ? "arrow-swapped" : "arrow";
}

/** Returns the rows below the members, such as the total and the average. */
export function makeSummaryRows(
  {
    view,
    leaves,
    periods,
  }: Pick<Columns, "periods"> & { view: WidgetView; leaves: readonly Column[] },
  members: readonly MemberRow[],
  visibleMembers: readonly MemberRow[],
): GridRecord[] {
  const total = sumRows(members.map(({ row }) => row));
  const average = total.map((count) => count / members.length);
  const summary = (rowId: string, name: string, row: FigureRow) => ({
    rowId,
    member: name,
    ...describeCells(leaves, row),
  });
  const codes = toList(view.parameter.checkedMembers);
  const checked = members.filter(({ member }) => codes.includes(member.hostCode));
  const selected = sumRows(checked.map(({ row }) => row));
  const rows = [
    ...(checked.length > 0 ? [summary("selected", `Selected (${checked.length})`, selected)] : []),
    summary("total", "Total", total),
    summary("average", "Average", average),
  ];
  if (!view.widget.grid?.hasAllSummaries) return rows;
  const pageTotal = sumRows(visibleMembers.map(({ row }) => row));
  const unfiltered = periods.map(({ first, last }) => ({ first, last }));
  const [companyTotal = total] = queryFigures(view.company, {
    measures: view.measures,
    periods: unfiltered,
  });
  const share = (rowId: string, name: string, part: FigureRow, whole: FigureRow) => ({
    rowId,
    member: name,
    ...describeShareCells(leaves, part, whole),
  });
  return [
    ...rows,
    share("totalpercent", "% of company", total, companyTotal),
    summary("netcumulative", "On this page", pageTotal),
    share("participation", "% on this page", pageTotal, total),
  ];
}

/** Percentages and prices can't be added up, so they have no shares. */
function describeShareCells(
  columns: readonly Column[],
  part: FigureRow,
  whole: FigureRow,
): GridRecord {
  const additive = columns.filter(
    ({ measure: { unit }, findColor, write }) =>
      (unit === "money" || unit === "number") && !findColor && !write,
  );
  return Object.fromEntries(
    additive.map(({ dataIndex, read }) => {
      const percent = (100 * read(part)) / read(whole);
      return [dataIndex, Number.isFinite(percent) ? `${percent.toFixed(1)}%` : ""];
    }),
  );
}
