import { describeChosen } from "../collections/describeChosen.ts";
import { DATE_CHOICES } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import { countMembers, type Dimension, type Member } from "../company/dimensions.ts";
import { listYears } from "../company/prices.ts";
import { encodeHostCode } from "../widgets/drills/hostCodes.ts";
import { describeDimension, listMembers, toKeyText } from "../widgets/drills/selections.ts";
import { dimensionsOf } from "./buttons.ts";
import type { DashboardContent } from "./definition.ts";
import type { Selections } from "./filters.ts";

const OWN_DATES = "As in each widget";
const OWN_PRICES = "None";

interface Item {
  readonly id: number;
  readonly dimension: Dimension;
  readonly members: readonly Member[];
  readonly isExcluded: boolean;
  readonly isRemovable: boolean;
  /** The user has selected this filter in another dashboard. This one doesn't offer it. */
  readonly isAdded: boolean;
  readonly heading: string | undefined;
  /** The button that has set the filter. */
  readonly setBy: number | undefined;
}

/** Servers with `privateCollections` use a newer format. */
export function describeDashboardFilters(
  company: Company,
  content: DashboardContent,
  selections: Selections,
  features: Readonly<Record<string, boolean>>,
) {
  return features.privateCollections
    ? describePanel(company, content, selections)
    : { filters: describeOldFilters(company, content, selections) };
}

function listItems(
  company: Company,
  { filters: all = [], removableFilters, filterHeadings }: DashboardContent,
  { filters, offered, pressed }: Selections,
): Item[] {
  return offered.map((id, index) => {
    const isAdded = !all.includes(id);
    const dimension = company.dimensions[id];
    const chosen = filters.find((filter) => filter.dimension === dimension && !filter.collection);
    return {
      // The two ids after the dashboard's own filters belong to its dates and prices.
      id: isAdded ? all.length + 3 + index : all.indexOf(id) + 1,
      isAdded,
      dimension,
      members: chosen ? listMembers(chosen) : [],
      isExcluded: chosen?.isExcluded ?? false,
      isRemovable: isAdded || (removableFilters?.includes(id) ?? false),
      heading: filterHeadings?.[id],
      setBy: pressed.find((button) => dimensionsOf(button).includes(id))?.id,
    };
  });
}

function describePanel(company: Company, content: DashboardContent, selections: Selections) {
  const { filters = [], hasUntidyFilters = false } = content;
  const { dates, prices } = selections;
  const choice = { group: "workspace", members: [] };
  const equivs = listYears(company).map((year) => ({
    name: String(year),
    ...(!hasUntidyFilters && { value: String(year) }),
    description: describePrices(year),
  }));
  const withoutPrices = hasUntidyFilters ? "Keine(s)" : OWN_PRICES;
  return {
    filterList: [
      ...listItems(company, content, selections).flatMap((item, index, items) => [
        ...(item.heading && item.heading !== items[index - 1]?.heading
          ? [{ type: "customGroup", group: "workspace", name: item.heading }]
          : []),
        describeItem(company, item, hasUntidyFilters),
      ]),
      ...selections.filters.flatMap((filter) => {
        const described = describeChosen(company, filter);
        const permissions = { canView: true, edit: true, remove: true };
        return described ? [{ ...described, group: "workspace", permissions }] : [];
      }),
      { ...choice, id: filters.length + 1, type: "dateWidget", name: "Dates" },
      { ...choice, id: filters.length + 2, type: "equivWidget", name: "Prices" },
    ],
    dateFilter: {
      value: dates ? DATE_CHOICES[dates] : OWN_DATES,
      // Offer the widgets' own dates only if the user has selected others before.
      dateFilter: { dates: [...(dates ? [OWN_DATES] : []), ...Object.values(DATE_CHOICES)] },
    },
    equivFilter: {
      value: prices ? describePrices(prices) : withoutPrices,
      equivFilter: { equivs },
    },
  };
}

export function describePrices(year: number): string {
  return `At prices of ${year}`;
}

function describeItem(
  company: Company,
  { id, dimension, members, isExcluded, isAdded, isRemovable, setBy }: Item,
  isUntidy: boolean,
) {
  const { name } = dimension;
  return {
    id,
    type: isAdded ? "tempCollection" : "filterWidget",
    group: "workspace",
    filterType: "selectMany",
    ...describeDimension(company, dimension),
    identifier: toKeyText(dimension),
    ...(setBy !== undefined && { widgetId: setBy }),
    name: isUntidy ? `${company.dimensions[dimension.key].name} <em>${name}</em>` : name,
    title: name,
    displayText: `${isExcluded ? "Excluded - " : ""}${name}: ${members.map((member) => member.name).join(", ")}`,
    members: members.map(({ name, hostCode }) => ({
      name,
      // Servers encode only the codes of the dashboard's own filters.
      value: isUntidy && !isAdded ? encodeHostCode(hostCode) : hostCode,
      selected: true,
    })),
    isExclude: isExcluded,
    permissions: { canView: true, edit: true, remove: isRemovable },
  };
}

export function describeOldFilters(
  company: Company,
  content: DashboardContent,
  selections: Selections,
) {
  const { filters = [] } = content;
  const { dates, prices } = selections;
  const date = dates ? DATE_CHOICES[dates] : "";
  const labels = Object.values(DATE_CHOICES);
  return [
    ...listItems(company, content, selections).map((item) => describeOldItem(company, item)),
    {
      id: filters.length + 1,
      type: "dateFilter",
      title: "Dates",
      filterType: "selectOne",
      options: [
        { name: OWN_DATES, value: "" },
        ...labels.map((name) => ({ name, value: name })),
      ].map((option) => ({ ...option, selected: option.value === date })),
    },
    {
      id: filters.length + 2,
      type: "equivFilter",
      title: "Prices",
      filterType: "selectOne",
      options: listYears(company).map((year) => ({
        name: describePrices(year),
        value: String(year),
        selected: year === prices,
      })),
    },
  ];
}

function describeOldItem(company: Company, item: Item) {
  const { id, dimension, members, isExcluded, setBy } = item;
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
    ...(setBy !== undefined && { widgetId: setBy }),
    properties: {
      keyDim: { keyId: dimension.keyId, dimensionId: dimension.dimId ?? -1 },
      availableMembers: countMembers(company.dimensions, dimension),
      isAllMembers: members.length === 0,
    },
  };
}
