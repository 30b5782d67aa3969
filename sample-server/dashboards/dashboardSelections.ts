import { parseCollectionKey } from "../collections/collectionKeys.ts";
import { type DateChoice, findDateChoice } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { Dimension, DimensionId } from "../company/dimensions.ts";
import { readPriceYear } from "../company/prices.ts";
import type { ReceivedRequest } from "../requests.ts";
import type { ButtonWidget } from "../widgets/definition.ts";
import {
  formatDimensionIds,
  makeMemberFilters,
  readDimension,
  readMemberFilters,
  type WidgetFilter,
} from "../widgets/drills/selections.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";
import { type ButtonStates, listFilteredDimensions, readButtonStates } from "./buttonStates.ts";
import type { DashboardContent } from "./DashboardContent.ts";

/** The filters, dates and prices that apply to the whole dashboard. */
export interface DashboardSelections {
  readonly filters: readonly WidgetFilter[];
  readonly dates: DateChoice | undefined;
  readonly priceYear: number | undefined;
  readonly filterableDimensions: readonly DimensionId[];
  /** The buttons that have set some of these dates and filters. */
  readonly pressedButtons: readonly ButtonWidget[];
}

/**
 * `selections` is from the filters panel. Buttons of the dashboard may replace parts of it. `isComplete`
 * means that it contains all filters of the panel, even those without members.
 */
export function readDashboardSelections(
  company: Company,
  content: DashboardContent,
  selections: unknown,
  parameters: ReadonlyMap<number, Fields>,
  isComplete: boolean,
): DashboardSelections {
  const sentSelections = toFields(selections);
  const removals = listRemovedFilters(company, parameters);
  const buttons = readButtonStates(content, parameters, (button, pressedAt) => {
    const filteredDimensions: readonly Dimension[] = listFilteredDimensions(button).map(
      (id) => company.dimensions[id],
    );
    return removals.some(
      ({ dimension, time }) =>
        time > pressedAt && dimension && filteredDimensions.includes(dimension),
    );
  });
  const dimension = replaceNumbersByKeys(company, content, toFields(sentSelections.dimension));
  const replacedByButtons: readonly Dimension[] = [...buttons.pressed, ...buttons.formerlyPressed]
    .flatMap(listFilteredDimensions)
    .map((id) => company.dimensions[id]);
  const removedDimensions = removals.map((removal) => removal.dimension);
  const memberFilters = readMemberFilters(company, { ...sentSelections, dimension }).filter(
    (filter) =>
      filter.collection
        ? !removals.some(({ collection }) => collection === filter.collection?.index)
        : !(
            replacedByButtons.includes(filter.dimension) ||
            removedDimensions.includes(filter.dimension)
          ),
  );
  const available = isComplete
    ? listRemainingFilters(company, content, dimension)
    : (content.filters ?? []);
  return {
    filters: [
      ...memberFilters,
      ...buttons.pressed.flatMap(({ members }) => makeMemberFilters(company, members)),
    ],
    dates: chooseDates(findDateChoice(readChoice(sentSelections.date)), buttons),
    priceYear: readPriceYear(company, readChoice(sentSelections.equiv)),
    filterableDimensions: [
      ...available,
      ...findFiltersOfOtherDashboards(company, content, memberFilters),
    ],
    pressedButtons: buttons.pressed,
  };
}

/**
 * Reads the dates and prices that the user has selected for the whole dashboard, without those set by
 * buttons.
 */
export function readDatesAndPrices(
  company: Company,
  { filterSelections, workspaceFilters }: ReceivedRequest["fields"],
): Pick<DashboardContent, "savedDates" | "savedPriceYear"> {
  const { date, equiv } = toFields(parseJson(workspaceFilters ?? filterSelections));
  return {
    savedDates: findDateChoice(readChoice(date)),
    savedPriceYear: readPriceYear(company, readChoice(equiv)),
  };
}

/**
 * Lists the dashboard's filters that the user has removed in a widget. They stay removed as long as the
 * client sends that step.
 */
function listRemovedFilters(company: Company, parameters: ReadonlyMap<number, Fields>) {
  return [...parameters.values()]
    .flatMap(({ downLevels }) => toList(downLevels).map(toFields))
    .filter(isDashboardFilterRemoval)
    .map(({ applyDownlevelTime, filterItem }) => {
      const item = toFields(filterItem);
      const time = String(applyDownlevelTime);
      // The filter for a collection is separate from the filter for its dimension, which remains.
      const isCollection = parseCollectionKey(String(item.identifier)) !== undefined;
      return isCollection
        ? { collection: item.identifier, time }
        : { dimension: readDimension(company, item), time };
    });
}

export function isDashboardFilterRemoval({ action, filterItem }: Fields): boolean {
  return action === "removefilteritem" && toFields(filterItem).group === "workspace";
}

/** Returns the filters that the user has selected in other dashboards, and that this one doesn't offer. */
function findFiltersOfOtherDashboards(
  { dimensions }: Company,
  { filters: own = [] }: DashboardContent,
  selectedFilters: readonly WidgetFilter[],
): DimensionId[] {
  const ids = Object.keys(dimensions) as DimensionId[];
  const isSelected = (id: DimensionId) =>
    selectedFilters.some((filter) => filter.dimension === dimensions[id] && !filter.collection);
  return ids.filter((id) => !own.includes(id) && isSelected(id));
}

function chooseDates(
  selectedDates: DateChoice | undefined,
  { pressed, formerlyPressed }: ButtonStates,
) {
  const isReverted = formerlyPressed.some(
    ({ dates }) => dates !== undefined && dates === selectedDates,
  );
  return pressed.find(({ dates }) => dates)?.dates ?? (isReverted ? undefined : selectedDates);
}

/** Clients leave out the filters that the user has removed. If they send none at all, nothing was removed. */
function listRemainingFilters(
  company: Company,
  { filters = [], removableFilters = [] }: DashboardContent,
  members: Fields,
): DimensionId[] {
  const isSent = (id: DimensionId) => formatDimensionIds(company.dimensions[id]) in members;
  const isEmpty = Object.keys(members).length === 0;
  return filters.filter((id) => isEmpty || isSent(id) || !removableFilters.includes(id));
}

/** Without `globalFilterSets`, clients identify a filter by its number on the dashboard. */
function replaceNumbersByKeys(
  company: Company,
  { filters = [] }: DashboardContent,
  members: Fields,
): Fields {
  return Object.fromEntries(
    Object.entries(members).map(([key, value]) => {
      const id = filters[Number(key) - 1];
      return [id ? formatDimensionIds(company.dimensions[id]) : key, value];
    }),
  );
}

function readChoice(value: unknown): unknown {
  return typeof value === "string" ? value : toFields(value).value;
}
