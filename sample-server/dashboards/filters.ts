import { DATE_CHOICES, type DateChoice, isDateChoice } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { DimensionId } from "../company/dimensions.ts";
import { listYears } from "../company/prices.ts";
import type { Filter } from "../company/query.ts";
import type { ButtonWidget } from "../widgets/definition.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import { readSelections, toFilters, toKeyText, type WidgetFilter } from "../widgets/selections.ts";
import type { DashboardContent } from "./definition.ts";

/** What holds for the whole dashboard. */
export interface Selections {
  readonly filters: readonly Filter[];
  readonly dates: DateChoice | undefined;
  /** The part that was chosen in the filters panel; buttons come on top while they are pressed. */
  readonly chosen: Pick<Selections, "dates"> & { readonly filters: readonly WidgetFilter[] };
  /** The year at whose prices everything is shown. */
  readonly prices: number | undefined;
  /** What the dashboard can still be filtered by. */
  readonly offered: readonly DimensionId[];
}

/**
 * `selections` comes from the filters panel; buttons of the dashboard may add to it. `isComplete`
 * says that it names all filters of the panel, also those without members.
 */
export function readDashboardFilters(
  company: Company,
  content: DashboardContent,
  selections: unknown,
  parameters: ReadonlyMap<number, Fields>,
  isComplete: boolean,
): Selections {
  const given = toFields(selections);
  const dimension = renameKeys(company, content, toFields(given.dimension));
  const pressed = findPressed(content, parameters);
  const chosen = {
    filters: readSelections(company, { ...given, dimension }),
    dates: readDates(given.date),
  };
  const offered = isComplete
    ? withoutRemoved(company, content, dimension)
    : (content.filters ?? []);
  return {
    chosen,
    filters: [...chosen.filters, ...pressed.flatMap(({ members }) => toFilters(company, members))],
    dates: pressed.find(({ dates }) => dates)?.dates ?? chosen.dates,
    prices: listYears(company).find((year) => String(year) === readChoice(given.equiv)),
    offered: [...offered, ...findAdded(company, content, chosen.filters)],
  };
}

/** What a user has chosen elsewhere also filters dashboards that do not offer it by themselves. */
function findAdded(
  { dimensions }: Company,
  { filters: own = [] }: DashboardContent,
  chosen: readonly WidgetFilter[],
): DimensionId[] {
  const ids = Object.keys(dimensions) as DimensionId[];
  const isChosen = (id: DimensionId) =>
    chosen.some((filter) => filter.dimension === dimensions[id] && !filter.collection);
  return ids.filter((id) => !own.includes(id) && isChosen(id));
}

/** What a user takes off the dashboard is missing from then on. */
function withoutRemoved(
  company: Company,
  { filters = [], removableFilters = [] }: DashboardContent,
  members: Fields,
): DimensionId[] {
  const isNamed = (id: DimensionId) => toKeyText(company.dimensions[id]) in members;
  const saysNothing = Object.keys(members).length === 0;
  return filters.filter((id) => saysNothing || isNamed(id) || !removableFilters.includes(id));
}

export function findPressed(
  { widgets }: DashboardContent,
  parameters: ReadonlyMap<number, Fields>,
): ButtonWidget[] {
  return widgets.filter(
    (widget): widget is ButtonWidget =>
      widget.type === "button" && isPressed(parameters.get(widget.id)),
  );
}

/** Clients of older servers name a filter by its number on the dashboard. */
function renameKeys(company: Company, { filters = [] }: DashboardContent, members: Fields): Fields {
  return Object.fromEntries(
    Object.entries(members).map(([key, value]) => {
      const id = filters[Number(key) - 1];
      return [id ? toKeyText(company.dimensions[id]) : key, value];
    }),
  );
}

function readChoice(value: unknown): unknown {
  return typeof value === "string" ? value : toFields(value).value;
}

function readDates(value: unknown): DateChoice | undefined {
  const label = readChoice(value);
  return Object.keys(DATE_CHOICES)
    .filter(isDateChoice)
    .find((choice) => DATE_CHOICES[choice] === label);
}

/** The last press of a button counts. */
export function isPressed(parameter: Fields | undefined): boolean {
  const presses = toList(parameter?.downLevels)
    .map(toFields)
    .map(({ applyButtonDate, applyButtonFilters }) => applyButtonDate ?? applyButtonFilters);
  return presses.findLast((press) => press !== undefined) === true;
}
