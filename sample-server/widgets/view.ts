import {
  chooseRange,
  type DateChoice,
  type DateRange,
  toDay,
  yearBefore,
} from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { Dimension, Member } from "../company/dimensions.ts";
import { MEASURES, type Measure } from "../company/measures.ts";
import { ask, type Filter, isEmpty, type Row } from "../company/query.ts";
import type { DataWidget } from "./definition.ts";
import { type Drill, replay } from "./drill.ts";
import { type Fields, toFields, toList } from "./json.ts";
import { selectMember, toFilters } from "./selections.ts";

/** What holds for every widget of an open dashboard. */
export interface Surroundings {
  readonly company: Company;
  readonly features: Readonly<Record<string, boolean>>;
  /** The dashboard's own filters. */
  readonly filters: readonly Filter[];
  /** Takes the place of the widgets' own dates. */
  readonly dates?: DateChoice | undefined;
}

/** What a widget is to show, after all that its user has done to it. */
export interface WidgetView extends Surroundings {
  readonly widget: DataWidget;
  readonly parameter: Fields;
  readonly measures: readonly [Measure, ...Measure[]];
  readonly drill: Drill;
  /** The filters that only this widget has. */
  readonly ownFilters: readonly Filter[];
  /** What it is grouped by. */
  readonly by: Dimension | undefined;
  readonly crossBy: Dimension | undefined;
  readonly range: DateRange;
  readonly rangeBefore: DateRange;
}

/** `parameter` is what the client remembers of this widget. */
export function lookAt(
  widget: DataWidget,
  parameter: Fields,
  surroundings: Surroundings,
): WidgetView {
  const { company, dates } = surroundings;
  const levels = (widget.by ?? []).map((id) => company.dimensions[id]);
  const drill = replay(company, levels, toList(parameter.downLevels));
  const wanted = dates ?? widget.dates ?? "yearToDate";
  const range =
    readRange(parameter.thisDateRange) ??
    (typeof wanted === "string" ? chooseRange(wanted, company.days) : wanted);
  const [first, ...others] = widget.measures;
  const ownFilters = [...toFilters(company, widget.members), ...drill.filters];
  return {
    ...surroundings,
    widget,
    parameter,
    measures: [MEASURES[first], ...others.map((id) => MEASURES[id])],
    drill,
    ownFilters,
    by: drill.levels[0],
    crossBy: widget.crossBy && company.dimensions[widget.crossBy],
    filters: [...surroundings.filters, ...ownFilters, ...drill.steps],
    range,
    rangeBefore: readRange(parameter.lastDateRange) ?? yearBefore(range),
  };
}

function readRange(value: unknown): DateRange | undefined {
  const { item1, item2 } = toFields(value);
  const first = toDay(String(item1));
  const last = toDay(String(item2));
  return first <= last ? { first, last } : undefined;
}

export interface MemberRow {
  readonly member: Member;
  readonly row: Row;
}

/** The figures of all members that have any, in the order of the dimension. */
export function listMembers(
  view: WidgetView,
  dimension: Dimension,
  periods: readonly DateRange[],
  filters: readonly Filter[] = view.filters,
): MemberRow[] {
  const rows = ask(view.company, { measures: view.measures, by: [dimension], periods, filters });
  return dimension.members.flatMap((member, position) => {
    const row = rows[position];
    return row && !isEmpty(row) ? [{ member, row }] : [];
  });
}

/** The figures of a widget that shows no members: all that passes its filters. */
export function askForAll(view: WidgetView, periods: readonly DateRange[]): MemberRow {
  const { company, measures, filters, drill } = view;
  const [row = new Float64Array()] = ask(company, { measures, periods, filters });
  return { member: selectMember(drill.steps), row };
}
