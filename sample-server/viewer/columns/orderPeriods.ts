import { calculateMeasure, type FigureRow } from "../../company/query.ts";
import type { ColumnGroup, Columns } from "../../widgets/grids/columns.ts";
import { toFields, toList } from "../../widgets/json.ts";
import { queryTotal, type WidgetView } from "../../widgets/WidgetView.ts";
import type { WidgetChanges } from "../dashboard/changes.ts";
import type { ColumnSort } from "./ColumnSettings.ts";
import { DATE } from "./sorts.ts";

/** Sorts the periods of a grid as the user has chosen. The group for all periods stays at the end. */
export function orderPeriods(
  { periods, groups }: Columns,
  view: WidgetView,
  changes: WidgetChanges,
): readonly ColumnGroup[] {
  const order = readOrder(changes);
  if (!view.unit || order.length === 0) return groups;
  const { row } = queryTotal(view, periods);
  const parts = groups.slice(0, -1).map((group, period) => ({ group, period }));
  const sorted = order.reduceRight((sorted, { field, isAscending }) => {
    const sign = isAscending ? 1 : -1;
    const read = ({ period }: { period: number }) =>
      field === DATE ? period : readMeasure(view, row, field, period);
    return sorted.toSorted((one, other) => sign * (read(one) - read(other)));
  }, parts);
  return [...sorted.map(({ group }) => group), ...groups.slice(-1)];
}

function readMeasure(
  { measures }: WidgetView,
  row: FigureRow,
  field: string,
  period: number,
): number {
  const measure = measures.find(({ id }) => String(id) === field);
  const value = measure ? calculateMeasure(row, measure, period) : 0;
  // Missing figures count as the smallest ones.
  return Number.isFinite(value) ? value : -Number.MAX_VALUE;
}

/** The field by which rows are sorted ends with the id of the measure. */
function readOrder({ columns, sort }: WidgetChanges): readonly ColumnSort[] {
  if (columns?.order !== "asRows") return columns?.order ?? [];
  return (Array.isArray(sort) ? toList(sort) : [sort]).map(toFields).map(({ item1, item2 }) => ({
    field: /_(\d+)$/.exec(String(item2))?.[1] ?? DATE,
    isAscending: item1 === "ASCENDING",
  }));
}
