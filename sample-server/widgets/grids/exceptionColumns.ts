import type { Dimension } from "../../company/dimensions.ts";
import { formatValue, type Measure } from "../../company/measures.ts";
import type { FigureRow, Filter } from "../../company/query.ts";
import type { DataWidget } from "../definition.ts";
import { findSelectedMember } from "../drills/selections.ts";
import {
  countPassed,
  countPassedByMember,
  type PassedCount,
  queryCountedMembers,
} from "../exceptions.ts";
import type { MemberRow, WidgetView } from "../WidgetView.ts";
import type { Column, Columns } from "./columns.ts";
import { isColumnShown } from "./gridSetup.ts";

const percentOf = (part: number, { all }: PassedCount) => (100 * part) / all;

/** All columns that the grid of an exception widget can have, in this order. */
const COLUMNS: Readonly<Record<string, { text: string; read: (count: PassedCount) => number }>> = {
  de_totals: { text: "Totals", read: ({ all }) => all },
  de_passed: { text: "Passed", read: ({ passed }) => passed },
  de_percentpassed: { text: "% Passed", read: (count) => percentOf(count.passed, count) },
  de_failed: { text: "Failed", read: ({ all, passed }) => all - passed },
  de_percentfailed: {
    text: "% Failed",
    read: (count) => percentOf(count.all - count.passed, count),
  },
};

export function isExceptionWidget({ type }: DataWidget): boolean {
  return type === "dimensionexception" || type === "exceptiontimeseries";
}

/** Returns for each column whether the widget shows it. */
export function listColumnVisibility({ widget }: WidgetView): Record<string, boolean> {
  return Object.fromEntries(Object.keys(COLUMNS).map((id) => [id, isColumnShown(widget, id)]));
}

/**
 * Returns columns that show how many members are counted in each row, and how many of them reach the target.
 */
export function makeExceptionColumns(view: WidgetView): Columns {
  const [measure] = view.measures;
  const columns = Object.entries(COLUMNS)
    .filter(([id]) => isColumnShown(view.widget, id))
    .map(([id, { text, read }]) => makeColumn(id, text, read, measure));
  return {
    periods: [],
    groups: columns.map((column) => ({ id: column.dataIndex, columns: [column] })),
    listRows: (by, filters) => listCountRows(view, by, filters),
  };
}

function makeColumn(
  dataIndex: string,
  text: string,
  read: (count: PassedCount) => number,
  measure: Measure,
): Column {
  const unit = text.startsWith("%") ? "percent" : "number";
  return {
    dataIndex,
    text,
    measure,
    read: ([passed = 0, all = 0]) => read({ passed, all }),
    format: (value, decimals) => formatValue(value, unit, decimals),
    decimals: unit === "percent" ? 1 : 0,
    header: { canSpawn: true },
  };
}

/** Returns rows that contain counts. They can be added up like rows with sums. */
export function listCountRows(
  view: WidgetView,
  by: Dimension | undefined,
  filters: readonly Filter[],
): MemberRow[] {
  const toRow = ({ passed, all }: PassedCount): FigureRow => Float64Array.of(passed, all);
  if (!by) {
    const count = countPassed(view, queryCountedMembers(view, [], [view.range], filters));
    return [{ member: findSelectedMember(view.drill.steps), row: toRow(count) }];
  }
  const counts = countPassedByMember(view, by, filters);
  return by.members.flatMap((member, position) => {
    const count = counts[position];
    return count && count.all > 0 ? [{ member, row: toRow(count) }] : [];
  });
}
