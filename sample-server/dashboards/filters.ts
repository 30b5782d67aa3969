import { DATE_CHOICES, type DateChoice, isDateChoice } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { Dimension, Member } from "../company/dimensions.ts";
import type { Filter } from "../company/query.ts";
import type { ButtonWidget } from "../widgets/definition.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import {
  describeDimension,
  findMembers,
  readSelections,
  toFilters,
  toKeyText,
} from "../widgets/selections.ts";
import type { DashboardContent } from "./definition.ts";

const OWN_DATES = "As in each widget";

/** What the user has chosen for the whole dashboard. */
export interface Selections {
  readonly filters: readonly Filter[];
  readonly dates: DateChoice | undefined;
}

/** `selections` comes from the filters panel; buttons of the dashboard may add to it. */
export function readDashboardFilters(
  company: Company,
  content: DashboardContent,
  selections: unknown,
  parameters: ReadonlyMap<number, Fields>,
): Selections {
  const given = toFields(selections);
  const dimension = renameKeys(company, content, toFields(given.dimension));
  const pressed = findPressed(content, parameters);
  return {
    filters: [
      ...readSelections(company, { ...given, dimension }),
      ...pressed.flatMap(({ members }) => toFilters(company, members)),
    ],
    dates: pressed.find(({ dates }) => dates)?.dates ?? readDates(given.date),
  };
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

function readDates(value: unknown): DateChoice | undefined {
  const label = typeof value === "string" ? value : toFields(value).value;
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

/** The filters panel, in the form that the client knows from its server. */
export function describeDashboardFilters(
  company: Company,
  { filters: offered = [] }: DashboardContent,
  { filters, dates }: Selections,
  features: Readonly<Record<string, boolean>>,
) {
  const items = offered.map((id, index) => {
    const dimension = company.dimensions[id];
    const chosen = filters.find((filter) => filter.dimension === dimension);
    const members = chosen ? findMembers(chosen) : [];
    return { id: index + 1, dimension, members, isExcluded: chosen?.isExcluded ?? false };
  });
  const date = dates ? DATE_CHOICES[dates] : OWN_DATES;
  const labels = [OWN_DATES, ...Object.values(DATE_CHOICES)];
  if (!features.privateCollections) {
    const options = labels.map((label) => ({
      name: label,
      value: label,
      selected: label === date,
    }));
    const dateFilter = { id: items.length + 1, type: "dateFilter", title: "Dates", options };
    return { filters: [...items.map(describeOldItem), { ...dateFilter, filterType: "selectOne" }] };
  }
  const dateItem = { id: items.length + 1, type: "dateWidget", group: "workspace", name: "Dates" };
  return {
    filterList: [...items.map((item) => describeItem(company, item)), { ...dateItem, members: [] }],
    dateFilter: { value: date, dateFilter: { dates: labels } },
  };
}

interface Item {
  readonly id: number;
  readonly dimension: Dimension;
  readonly members: readonly Member[];
  readonly isExcluded: boolean;
}

function describeItem(company: Company, { id, dimension, members, isExcluded }: Item) {
  return {
    id,
    type: "filterWidget",
    group: "workspace",
    filterType: "selectMany",
    ...describeDimension(company, dimension),
    identifier: toKeyText(dimension),
    name: dimension.name,
    title: dimension.name,
    displayText: `${dimension.name}: ${members.map(({ name }) => name).join(", ")}`,
    members: members.map(({ name, hostCode }) => ({ name, value: hostCode, selected: true })),
    isExclude: isExcluded,
    permissions: { canView: true, edit: true },
  };
}

function describeOldItem({ id, dimension, members, isExcluded }: Item) {
  const selectedOptions = members.map(({ name, hostCode }) => ({ name, value: hostCode }));
  return {
    id,
    type: "dimensionFilter",
    title: dimension.name,
    filterType: "selectMany",
    dimFilterType: isExcluded ? "exclude" : "include",
    options: selectedOptions,
    selectedOptions,
    selectedMembers: members,
    properties: {
      keyDim: { keyId: dimension.keyId, dimensionId: dimension.dimId ?? -1 },
      availableMembers: dimension.members.length,
      isAllMembers: members.length === 0,
    },
  };
}
