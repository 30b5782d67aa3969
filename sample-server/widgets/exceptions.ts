import type { DateRange } from "../company/calendar.ts";
import type { Dimension } from "../company/dimensions.ts";
import { ask, type Filter, type Row, valueIn } from "../company/query.ts";
import type { WidgetView } from "./view.ts";

/** How many members reach the target, and how many have a figure at all. */
export interface Count {
  readonly passed: number;
  readonly all: number;
}

/** Returns the dimension whose members an exception widget counts. */
export function countedIn({ company, widget }: WidgetView): Dimension {
  return company.dimensions[widget.target?.counted ?? "store"];
}

/** Returns a row for each counted member. The rows below the same member of `by` are consecutive. */
export function askCounted(
  view: WidgetView,
  by: readonly Dimension[],
  periods: readonly DateRange[],
  filters: readonly Filter[] = view.filters,
): Row[] {
  const { company, measures } = view;
  return ask(company, { measures, by: [...by, countedIn(view)], periods, filters });
}

/** Members without a value in the period are not counted. */
export function countPassed(view: WidgetView, rows: readonly Row[], period = 0): Count {
  const { measures, widget } = view;
  const values = rows
    .map((row) => valueIn(row, measures[0], period))
    .filter((value) => Number.isFinite(value));
  const atLeast = widget.target?.atLeast ?? 0;
  return { passed: values.filter((value) => value >= atLeast).length, all: values.length };
}

/** Like `countPassed`, for each member of a dimension. */
export function countByMember(
  view: WidgetView,
  by: Dimension,
  filters?: readonly Filter[],
): Count[] {
  const rows = askCounted(view, [by], [view.range], filters);
  const size = countedIn(view).members.length;
  return by.members.map((_, position) =>
    countPassed(view, rows.slice(position * size, (position + 1) * size)),
  );
}
