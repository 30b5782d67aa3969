import {
  type DateChoice,
  type DateRange,
  type TimeUnit,
  toDay,
  yearBefore,
} from "../company/calendar.ts";
import { type Company, listGroups } from "../company/company.ts";
import type { Dimension, Member } from "../company/dimensions.ts";
import { MEASURES, type Measure, type MeasureId } from "../company/measures.ts";
import {
  ask,
  type Filter,
  isEmpty,
  keepToCollection,
  type Period,
  type Row,
} from "../company/query.ts";
import { convert } from "./conversions.ts";
import { DATA_TYPES } from "./dataTypes.ts";
import { listSetups } from "./dates/applyDates.ts";
import type { DateSetup } from "./dates/DateSetup.ts";
import { findUnit } from "./dates/units.ts";
import type { DataWidget } from "./definition.ts";
import { type Drill, replay } from "./drills/drill.ts";
import { selectMember, toFilters, type WidgetFilter } from "./drills/selections.ts";
import { type Fields, toFields, toList } from "./json.ts";

/** A filter that another widget has set by its focus; `source` is the title of that widget. */
interface LinkedFilter extends Filter {
  readonly source: string;
}

/** What holds for every widget of an open dashboard. */
export interface Surroundings {
  readonly company: Company;
  readonly features: Readonly<Record<string, boolean>>;
  /** The address that clients fetch maps from. */
  readonly mapService?: string | undefined;
  /** Grids come in the form of older servers. */
  readonly hasOlderGrids?: boolean | undefined;
  /** In which the user wants to see amounts. */
  readonly currencyId?: string | undefined;
  /** The dashboard's own filters. */
  readonly filters: readonly Filter[];
  /** The year at whose prices the widget shows everything. */
  readonly prices?: number | undefined;
  /** Takes the place of the widgets' own dates. */
  readonly dates?: DateChoice | undefined;
  /** The members in focus in those widgets that this one follows. */
  readonly linked?: readonly LinkedFilter[];
}

/** What a widget is to show, after all that its user has done to it. */
export interface WidgetView extends Surroundings {
  readonly widget: DataWidget;
  readonly parameter: Fields;
  readonly measures: readonly [Measure, ...Measure[]];
  readonly drill: Drill;
  /** All that narrows what it shows, the dashboard's own filters too. */
  readonly filters: readonly Filter[];
  /** What it is grouped by. */
  readonly by: Dimension | undefined;
  readonly crossBy: Dimension | undefined;
  /** All dates that it shows; the first of them are `range`. */
  readonly setups: readonly (DateSetup & { readonly range: Period })[];
  readonly range: Period;
  readonly rangeBefore: Period;
  /** The steps of its time axis, and the columns of its grid. */
  readonly unit: TimeUnit | undefined;
}

/** `parameter` is what the client remembers of this widget. */
export function lookAt(
  widget: DataWidget,
  parameter: Fields,
  surroundings: Surroundings,
): WidgetView {
  const { company, linked = [] } = surroundings;
  const hasOwnDates = widget.ignoresDates || widget.dateSetups;
  const dates = hasOwnDates ? undefined : surroundings.dates;
  const filters = widget.ignoresFilters ? [] : surroundings.filters;
  const levels = listLevels(company, widget);
  const own = toFilters(company, widget.members);
  const crossBy = widget.crossBy && company.dimensions[widget.crossBy];
  const drill = replay(company, levels, toList(parameter.downLevels), own, crossBy);
  const given = dates ? { ...widget, dates } : widget;
  const setups = (widget.dateSetups ?? listSetups(given, company.days)).map((setup) => ({
    ...setup,
    range: filterDates(drill, setup.id, setup.range),
  }));
  const filterFirst = (dates: DateRange) => filterDates(drill, setups[0]?.id, dates);
  const range = filterFirst(readRange(parameter.thisDateRange) ?? setups[0]?.range ?? company.days);
  const [first, ...others] = widget.measures;
  const findMeasure = (id: MeasureId) =>
    convert(MEASURES[id], widget.conversions, surroundings.currencyId);
  const [by] = drill.levels;
  return {
    ...surroundings,
    widget,
    parameter,
    measures: [findMeasure(first), ...others.map(findMeasure)],
    drill,
    by,
    crossBy: crossBy && findCrossBy(drill, company),
    filters: [...filters, ...linked, ...drill.filters.filter(isOfAllDates), ...drill.steps],
    setups,
    range,
    rangeBefore: filterFirst(
      readRange(parameter.lastDateRange) ??
        widget.dateSetups?.[0]?.compared?.range ??
        yearBefore(range),
    ),
    unit: findUnit(widget),
  };
}

/** What a widget is grouped by before its user has done anything to it. */
export function listLevels(company: Company, { by = [], collection }: DataWidget): Dimension[] {
  const [first, ...others] = by.map((id): Dimension => company.dimensions[id]);
  if (!first) return [];
  const kept = listGroups(company, first).find((group) => group.collection?.name === collection);
  return [kept ?? first, ...others];
}

function isOfAllDates({ dateSetupId }: WidgetFilter): boolean {
  return dateSetupId === undefined;
}

/** With what filters these dates of a widget alone. */
function filterDates(
  { filters }: Drill,
  id: string | undefined,
  { first, last }: DateRange,
): Period {
  const own = filters.filter(({ dateSetupId }) => dateSetupId && dateSetupId === id);
  return own.length > 0 ? { first, last, filters: own } : { first, last };
}

/** After a drill, another dimension takes the place of one that the widget is now grouped by. */
function findCrossBy({ crossBy, levels }: Drill, { dimensions }: Company): Dimension | undefined {
  const candidates = [crossBy, ...levels, dimensions.department, dimensions.region];
  return candidates.find((dimension) => dimension && dimension !== levels[0]);
}

/** Some charts show one figure, or one after the other, whatever the widget is grouped by. */
export function drawsMembers({ by, widget }: WidgetView): boolean {
  return by !== undefined && !DATA_TYPES[widget.type].hasNoMembers;
}

function readRange(value: unknown): DateRange | undefined {
  const { item1, item2 } = toFields(value);
  // A date is meant as it was written, wherever client and server are.
  const [first = 0, last = 0] = [item1, item2].map((date) => toDay(String(date).slice(0, 10)));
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
  periods: readonly Period[],
  filters: readonly Filter[] = view.filters,
): MemberRow[] {
  const rows = ask(view.company, { measures: view.measures, by: [dimension], periods, filters });
  return dimension.members.flatMap((member, position) => {
    const row = rows[position];
    return row && !isEmpty(row) ? [{ member, row }] : [];
  });
}

/** The figures of a widget that shows no members: all that passes its filters. */
export function askForAll(view: WidgetView, periods: readonly Period[]): MemberRow {
  const { company, measures, drill, by } = view;
  const filters = [...view.filters, ...(by ? keepToCollection(by) : [])];
  const [row = new Float64Array()] = ask(company, { measures, periods, filters });
  return { member: selectMember(drill.steps), row };
}
