import {
  type DateChoice,
  type DateRange,
  shiftOneYearBack,
  type TimeUnit,
  toDay,
} from "../company/calendar.ts";
import { type Company, listCollectionDimensions } from "../company/company.ts";
import type { Dimension, Member } from "../company/dimensions.ts";
import { MEASURES, type Measure, type MeasureId } from "../company/measures.ts";
import {
  type FigureRow,
  type Filter,
  isEmptyRow,
  type Period,
  queryFigures,
  toCollectionFilters,
} from "../company/query.ts";
import { convertMeasure } from "./conversions.ts";
import { DATA_TYPES } from "./dataTypes.ts";
import { listInitialSetups } from "./dates/applyDates.ts";
import type { DateSetup } from "./dates/DateSetup.ts";
import { findTimeUnit } from "./dates/timeUnits.ts";
import type { DataWidget } from "./definition.ts";
import { type DrillState, replaySteps } from "./drills/drill.ts";
import { findSelectedMember, makeMemberFilters, type WidgetFilter } from "./drills/selections.ts";
import { type Fields, toFields, toList } from "./json.ts";

/** A filter for the focused member of another widget. `source` is the title of that widget. */
interface LinkedFilter extends Filter {
  readonly source: string;
}

/** What applies to every widget of an open dashboard. */
export interface WidgetContext {
  readonly company: Company;
  readonly features: Readonly<Record<string, boolean>>;
  /** The address from which clients load maps. */
  readonly mapService?: string | undefined;
  /** Grids have the format of older servers. */
  readonly hasOlderGrids?: boolean | undefined;
  /** The currency in which the user wants to see amounts. */
  readonly currencyId?: string | undefined;
  /** The dashboard's own filters. */
  readonly filters: readonly Filter[];
  /** The year whose prices the widget uses. */
  readonly priceYear?: number | undefined;
  /** If set, replaces the widgets' own dates. */
  readonly dates?: DateChoice | undefined;
  /** The focused members of the widgets that this one follows. */
  readonly linkedFilters?: readonly LinkedFilter[];
}

/** What a widget shows in its current state. */
export interface WidgetView extends WidgetContext {
  readonly widget: DataWidget;
  readonly parameter: Fields;
  readonly measures: readonly [Measure, ...Measure[]];
  readonly drill: DrillState;
  /** All filters that apply to the widget, including those of the dashboard. */
  readonly filters: readonly Filter[];
  /** The dimension by which the widget is grouped. */
  readonly by: Dimension | undefined;
  readonly crossBy: Dimension | undefined;
  /** All dates that the widget shows. `range` contains those of the first setup. */
  readonly setups: readonly (DateSetup & { readonly range: Period })[];
  readonly range: Period;
  readonly rangeBefore: Period;
  /** The unit of the time axis, or of the columns in the grid. */
  readonly unit: TimeUnit | undefined;
}

/** `parameter` is the state of the widget, as the client has sent it. */
export function makeWidgetView(
  widget: DataWidget,
  parameter: Fields,
  context: WidgetContext,
): WidgetView {
  const { company, linkedFilters = [] } = context;
  const hasOwnDates = widget.ignoresDates || widget.dateSetups;
  const dates = hasOwnDates ? undefined : context.dates;
  const filters = widget.ignoresFilters ? [] : context.filters;
  const levels = listInitialGroupBys(company, widget);
  const designerFilters = makeMemberFilters(company, widget.members);
  const crossBy = widget.crossBy && company.dimensions[widget.crossBy];
  const drill = replaySteps(
    company,
    levels,
    toList(parameter.downLevels),
    designerFilters,
    crossBy,
  );
  const datedWidget = dates ? { ...widget, dates } : widget;
  const setups = (widget.dateSetups ?? listInitialSetups(datedWidget, company.days)).map(
    (setup) => ({
      ...setup,
      range: addDateFilters(drill, setup.id, setup.range),
    }),
  );
  const addFirstSetupFilters = (dates: DateRange) => addDateFilters(drill, setups[0]?.id, dates);
  const range = addFirstSetupFilters(
    readRange(parameter.thisDateRange) ?? setups[0]?.range ?? company.days,
  );
  const [first, ...others] = widget.measures;
  const findMeasure = (id: MeasureId) =>
    convertMeasure(MEASURES[id], widget.conversions, context.currencyId);
  const [by] = drill.levels;
  return {
    ...context,
    widget,
    parameter,
    measures: [findMeasure(first), ...others.map(findMeasure)],
    drill,
    by,
    crossBy: crossBy && findCrossBy(drill, company),
    filters: [
      ...filters,
      ...linkedFilters,
      ...drill.filters.filter(appliesToAllDates),
      ...drill.steps,
    ],
    setups,
    range,
    rangeBefore: addFirstSetupFilters(
      readRange(parameter.lastDateRange) ??
        widget.dateSetups?.[0]?.compared?.range ??
        shiftOneYearBack(range),
    ),
    unit: findTimeUnit(widget),
  };
}

/** Returns the group-bys that the widget has from the start. */
export function listInitialGroupBys(
  company: Company,
  { by = [], collection }: DataWidget,
): Dimension[] {
  const [first, ...others] = by.map((id): Dimension => company.dimensions[id]);
  if (!first) return [];
  const collectionDimension = listCollectionDimensions(company, first).find(
    (group) => group.collection?.name === collection,
  );
  return [collectionDimension ?? first, ...others];
}

function appliesToAllDates({ dateSetupId }: WidgetFilter): boolean {
  return dateSetupId === undefined;
}

/** Adds the filters that apply only to these dates. */
function addDateFilters(
  { filters }: DrillState,
  id: string | undefined,
  { first, last }: DateRange,
): Period {
  const own = filters.filter(({ dateSetupId }) => dateSetupId && dateSetupId === id);
  return own.length > 0 ? { first, last, filters: own } : { first, last };
}

/** Returns the second dimension. If a drill has grouped the widget by it, returns another one. */
function findCrossBy(
  { crossBy, levels }: DrillState,
  { dimensions }: Company,
): Dimension | undefined {
  const candidates = [crossBy, ...levels, dimensions.department, dimensions.region];
  return candidates.find((dimension) => dimension && dimension !== levels[0]);
}

/** Whether the chart shows members. Some types only show a single figure, or its development. */
export function isChartOfMembers({ by, widget }: WidgetView): boolean {
  return by !== undefined && !DATA_TYPES[widget.type].hasNoMembers;
}

function readRange(value: unknown): DateRange | undefined {
  const { item1, item2 } = toFields(value);
  // Ignore the time and its zone, so that the dates are the same wherever client and server are.
  const [first = 0, last = 0] = [item1, item2].map((date) => toDay(String(date).slice(0, 10)));
  return first <= last ? { first, last } : undefined;
}

export interface MemberRow {
  readonly member: Member;
  readonly row: FigureRow;
}

/** Returns the members that have figures, in the order of the dimension. */
export function listMembersWithFigures(
  view: WidgetView,
  dimension: Dimension,
  periods: readonly Period[],
  filters: readonly Filter[] = view.filters,
): MemberRow[] {
  const rows = queryFigures(view.company, {
    measures: view.measures,
    by: [dimension],
    periods,
    filters,
  });
  return dimension.members.flatMap((member, position) => {
    const row = rows[position];
    return row && !isEmptyRow(row) ? [{ member, row }] : [];
  });
}

/** Returns the sum of everything that passes the widget's filters. */
export function queryTotal(view: WidgetView, periods: readonly Period[]): MemberRow {
  const { company, measures, drill, by } = view;
  const filters = [...view.filters, ...(by ? toCollectionFilters(by) : [])];
  const [row = new Float64Array()] = queryFigures(company, { measures, periods, filters });
  return { member: findSelectedMember(drill.steps), row };
}
