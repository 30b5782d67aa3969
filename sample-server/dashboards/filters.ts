import { readIndex } from "../collections/indexes.ts";
import { type DateChoice, findDateChoice } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { Dimension, DimensionId } from "../company/dimensions.ts";
import { findPrices } from "../company/prices.ts";
import type { ReceivedRequest } from "../requests.ts";
import type { ButtonWidget } from "../widgets/definition.ts";
import {
  readDimension,
  readSelections,
  toFilters,
  toKeyText,
  type WidgetFilter,
} from "../widgets/drills/selections.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";
import { type Buttons, dimensionsOf, readButtons } from "./buttons.ts";
import type { DashboardContent } from "./definition.ts";

/** The filters, dates and prices that apply to the whole dashboard. */
export interface Selections {
  readonly filters: readonly WidgetFilter[];
  readonly dates: DateChoice | undefined;
  readonly prices: number | undefined;
  readonly offered: readonly DimensionId[];
  /** The buttons that have set some of these dates and filters. */
  readonly pressed: readonly ButtonWidget[];
}

/**
 * `selections` is from the filters panel. Buttons of the dashboard may replace parts of it. `isComplete`
 * means that it contains all filters of the panel, even those without members.
 */
export function readDashboardFilters(
  company: Company,
  content: DashboardContent,
  selections: unknown,
  parameters: ReadonlyMap<number, Fields>,
  isComplete: boolean,
): Selections {
  const given = toFields(selections);
  const removals = listRemovals(company, parameters);
  const buttons = readButtons(content, parameters, (button, pressedAt) => {
    const set: readonly Dimension[] = dimensionsOf(button).map((id) => company.dimensions[id]);
    return removals.some(({ of, time }) => time > pressedAt && of && set.includes(of));
  });
  const dimension = renameKeys(company, content, toFields(given.dimension));
  const replaced: readonly Dimension[] = [...buttons.pressed, ...buttons.ended]
    .flatMap(dimensionsOf)
    .map((id) => company.dimensions[id]);
  const removed = removals.map(({ of }) => of);
  const chosen = readSelections(company, { ...given, dimension }).filter((filter) =>
    filter.collection
      ? !removals.some(({ collection }) => collection === filter.collection?.index)
      : !(replaced.includes(filter.dimension) || removed.includes(filter.dimension)),
  );
  const offered = isComplete
    ? withoutRemoved(company, content, dimension)
    : (content.filters ?? []);
  return {
    filters: [...chosen, ...buttons.pressed.flatMap(({ members }) => toFilters(company, members))],
    dates: chooseDates(findDateChoice(readChoice(given.date)), buttons),
    prices: findPrices(company, readChoice(given.equiv)),
    offered: [...offered, ...findAdded(company, content, chosen)],
    pressed: buttons.pressed,
  };
}

/**
 * Reads the dates and prices that the user has selected for the whole dashboard, without those set by
 * buttons.
 */
export function readSaved(
  company: Company,
  { filterSelections, workspaceFilters }: ReceivedRequest["fields"],
): Pick<DashboardContent, "savedDates" | "savedPrices"> {
  const { date, equiv } = toFields(parse(workspaceFilters ?? filterSelections));
  return {
    savedDates: findDateChoice(readChoice(date)),
    savedPrices: findPrices(company, readChoice(equiv)),
  };
}

/**
 * Lists the dashboard's filters that the user has removed in a widget. They stay removed as long as the
 * client sends that step.
 */
function listRemovals(company: Company, parameters: ReadonlyMap<number, Fields>) {
  return [...parameters.values()]
    .flatMap(({ downLevels }) => toList(downLevels).map(toFields))
    .filter(isRemoval)
    .map(({ applyDownlevelTime, filterItem }) => {
      const item = toFields(filterItem);
      const time = String(applyDownlevelTime);
      // The filter for a collection is separate from the filter for its dimension, which remains.
      const isCollection = readIndex(String(item.identifier)) !== undefined;
      return isCollection
        ? { collection: item.identifier, time }
        : { of: readDimension(company, item), time };
    });
}

export function isRemoval({ action, filterItem }: Fields): boolean {
  return action === "removefilteritem" && toFields(filterItem).group === "workspace";
}

/** Returns the filters that the user has selected in other dashboards, and that this one doesn't offer. */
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

function chooseDates(chosen: DateChoice | undefined, { pressed, ended }: Buttons) {
  const isOver = ended.some(({ dates }) => dates !== undefined && dates === chosen);
  return pressed.find(({ dates }) => dates)?.dates ?? (isOver ? undefined : chosen);
}

/** Clients leave out the filters that the user has removed. If they send none at all, nothing was removed. */
function withoutRemoved(
  company: Company,
  { filters = [], removableFilters = [] }: DashboardContent,
  members: Fields,
): DimensionId[] {
  const isNamed = (id: DimensionId) => toKeyText(company.dimensions[id]) in members;
  const saysNothing = Object.keys(members).length === 0;
  return filters.filter((id) => saysNothing || isNamed(id) || !removableFilters.includes(id));
}

/** Without `globalFilterSets`, clients identify a filter by its number on the dashboard. */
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
