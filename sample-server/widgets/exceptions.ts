import type { DateRange } from "../company/calendar.ts";
import type { Dimension } from "../company/dimensions.ts";
import { calculateMeasure, type FigureRow, type Filter, queryFigures } from "../company/query.ts";
import type { WidgetView } from "./WidgetView.ts";

/** How many members reach the target, and how many have a figure at all. */
export interface PassedCount {
  readonly passed: number;
  readonly all: number;
}

/** Returns the dimension whose members an exception widget counts. */
export function getCountedDimension({ company, widget }: WidgetView): Dimension {
  return company.dimensions[widget.target?.counted ?? "store"];
}

/** Returns a row for each counted member. The rows below the same member of `by` are consecutive. */
export function queryCountedMembers(
  view: WidgetView,
  by: readonly Dimension[],
  periods: readonly DateRange[],
  filters: readonly Filter[] = view.filters,
): FigureRow[] {
  const { company, measures } = view;
  return queryFigures(company, {
    measures,
    by: [...by, getCountedDimension(view)],
    periods,
    filters,
  });
}

/** Members without a value in the period are not counted. */
export function countPassed(view: WidgetView, rows: readonly FigureRow[], period = 0): PassedCount {
  const { measures, widget } = view;
  const values = rows
    .map((row) => calculateMeasure(row, measures[0], period))
    .filter((value) => Number.isFinite(value));
  const atLeast = widget.target?.atLeast ?? 0;
  return { passed: values.filter((value) => value >= atLeast).length, all: values.length };
}

/** Like `countPassed`, for each member of a dimension. */
export function countPassedByMember(
  view: WidgetView,
  by: Dimension,
  filters?: readonly Filter[],
): PassedCount[] {
  const rows = queryCountedMembers(view, [by], [view.range], filters);
  const size = getCountedDimension(view).members.length;
  return by.members.map((_, position) =>
    countPassed(view, rows.slice(position * size, (position + 1) * size)),
  );
}
