import type { Measure } from "../company/measures.ts";
import { addRows, ask, type Row } from "../company/query.ts";
import type { Column, Columns } from "./grids/columns.ts";
import { toList } from "./json.ts";
import type { MemberRow, WidgetView } from "./view.ts";

export type GridRecord = Record<string, unknown>;

export function writeValues(columns: readonly Column[], row: Row): GridRecord {
  return Object.assign({}, ...columns.map((column) => writeValue(column.dataIndex, column, row)));
}

/** Returns the fields of a cell. Good and bad figures get an arrow in their colour. */
export function writeValue(name: string, column: Column, row: Row): GridRecord {
  const { measure, read, format, decimals, rate, write } = column;
  if (write) return { [name]: write(row) };
  const value = read(row);
  const color = rate?.(value);
  if (!color) return { [name]: format(value, decimals) };
  return {
    [name]: format(value, decimals),
    [`${name}_color`]: color,
    [`${name}_style`]: `highstyle-${arrowFor(measure)}`,
    [`${name}_styleWidth`]: 15,
  };
}

/** Returns the style of a measure's arrows. A red arrow points down, or up if lower figures are better. */
export function arrowFor({ isBurden }: Measure): string {
  return isBurden ? "arrow-swapped" : "arrow";
}

/** Returns the rows below the members, such as the total and the average. */
export function summarize(
  {
    view,
    leaves,
    periods,
  }: Pick<Columns, "periods"> & { view: WidgetView; leaves: readonly Column[] },
  members: readonly MemberRow[],
  shown: readonly MemberRow[],
): GridRecord[] {
  const total = addRows(members.map(({ row }) => row));
  const average = total.map((count) => count / members.length);
  const summary = (rowId: string, name: string, row: Row) => ({
    rowId,
    member: name,
    ...writeValues(leaves, row),
  });
  const codes = toList(view.parameter.checkedMembers);
  const checked = members.filter(({ member }) => codes.includes(member.hostCode));
  const selected = addRows(checked.map(({ row }) => row));
  const rows = [
    ...(checked.length > 0 ? [summary("selected", `Selected (${checked.length})`, selected)] : []),
    summary("total", "Total", total),
    summary("average", "Average", average),
  ];
  if (!view.widget.grid?.hasAllSummaries) return rows;
  const onPage = addRows(shown.map(({ row }) => row));
  const unfiltered = periods.map(({ first, last }) => ({ first, last }));
  const [company = total] = ask(view.company, { measures: view.measures, periods: unfiltered });
  const share = (rowId: string, name: string, part: Row, whole: Row) => ({
    rowId,
    member: name,
    ...writeShares(leaves, part, whole),
  });
  return [
    ...rows,
    share("totalpercent", "% of company", total, company),
    summary("netcumulative", "On this page", onPage),
    share("participation", "% on this page", onPage, total),
  ];
}

/** Percentages and prices can't be added up, so they have no shares. */
function writeShares(columns: readonly Column[], part: Row, whole: Row): GridRecord {
  const additive = columns.filter(
    ({ measure: { unit }, rate, write }) =>
      (unit === "money" || unit === "number") && !rate && !write,
  );
  return Object.fromEntries(
    additive.map(({ dataIndex, read }) => {
      const percent = (100 * read(part)) / read(whole);
      return [dataIndex, Number.isFinite(percent) ? `${percent.toFixed(1)}%` : ""];
    }),
  );
}
