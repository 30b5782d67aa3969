import { describeCollectionFilter } from "../collections/describeCollectionFilter.ts";
import { DATE_CHOICES } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import { countMembers, type Dimension, type Member } from "../company/dimensions.ts";
import { listYears } from "../company/prices.ts";
import { encodeHostCode } from "../widgets/drills/hostCodes.ts";
import {
  describeDimension,
  formatDimensionIds,
  listMembersForDisplay,
} from "../widgets/drills/selections.ts";
import { listFilteredDimensions } from "./buttonStates.ts";
import type { DashboardContent } from "./DashboardContent.ts";
import type { DashboardSelections } from "./dashboardSelections.ts";

const OWN_DATES = "As in each widget";
const OWN_PRICES = "None";

interface PanelFilter {
  readonly id: number;
  readonly dimension: Dimension;
  readonly members: readonly Member[];
  readonly isExcluded: boolean;
  readonly isRemovable: boolean;
  /** The user has selected this filter in another dashboard. This one doesn't offer it. */
  readonly isFromOtherDashboard: boolean;
  readonly groupTitle: string | undefined;
  /** The button that has set the filter. */
  readonly buttonId: number | undefined;
}

/** Servers with `privateCollections` use a newer format. */
export function describeDashboardFilters(
  company: Company,
  content: DashboardContent,
  selections: DashboardSelections,
  features: Readonly<Record<string, boolean>>,
) {
  return features.privateCollections
    ? describeNewFilters(company, content, selections)
    : { filters: describeOldFilters(company, content, selections) };
}

function listPanelFilters(
  company: Company,
  { filters: all = [], removableFilters, filterGroupTitles }: DashboardContent,
  { filters, filterableDimensions, pressedButtons }: DashboardSelections,
): PanelFilter[] {
  return filterableDimensions.map((id, index) => {
    const isAdded = !all.includes(id);
    const dimension = company.dimensions[id];
    const chosen = filters.find((filter) => filter.dimension === dimension && !filter.collection);
    return {
      // The two ids after the dashboard's own filters belong to its dates and prices.
      id: isAdded ? all.length + 3 + index : all.indexOf(id) + 1,
      isFromOtherDashboard: isAdded,
      dimension,
      members: chosen ? listMembersForDisplay(chosen) : [],
      isExcluded: chosen?.isExcluded ?? false,
      isRemovable: isAdded || (removableFilters?.includes(id) ?? false),
      groupTitle: filterGroupTitles?.[id],
      buttonId: pressedButtons.find((button) => listFilteredDimensions(button).includes(id))?.id,
    };
  });
}

function describeNewFilters(
  company: Company,
  content: DashboardContent,
  selections: DashboardSelections,
) {
  const { filters = [], hasUntidyFilters = false } = content;
  const { dates, priceYear } = selections;
  const noMembers = { group: "workspace", members: [] };
  const equivs = listYears(company).map((year) => ({
    name: String(year),
    ...(!hasUntidyFilters && { value: String(year) }),
    description: namePriceYear(year),
  }));
  const withoutPrices = hasUntidyFilters ? "Keine(s)" : OWN_PRICES;
  return {
    filterList: [
      ...listPanelFilters(company, content, selections).flatMap((item, index, items) => [
        ...(item.groupTitle && item.groupTitle !== items[index - 1]?.groupTitle
          ? [{ type: "customGroup", group: "workspace", name: item.groupTitle }]
          : []),
        describeItem(company, item, hasUntidyFilters),
      ]),
      ...selections.filters.flatMap((filter) => {
        const described = describeCollectionFilter(company, filter);
        const permissions = { canView: true, edit: true, remove: true };
        return described ? [{ ...described, group: "workspace", permissions }] : [];
      }),
      { ...noMembers, id: filters.length + 1, type: "dateWidget", name: "Dates" },
      { ...noMembers, id: filters.length + 2, type: "equivWidget", name: "Prices" },
    ],
    dateFilter: {
      value: dates ? DATE_CHOICES[dates] : OWN_DATES,
      // Offer the widgets' own dates only if the user has selected others before.
      dateFilter: { dates: [...(dates ? [OWN_DATES] : []), ...Object.values(DATE_CHOICES)] },
    },
    equivFilter: {
      value: priceYear ? namePriceYear(priceYear) : withoutPrices,
      equivFilter: { equivs },
    },
  };
}

export function namePriceYear(year: number): string {
  return `At prices of ${year}`;
}

function describeItem(
  company: Company,
  { id, dimension, members, isExcluded, isFromOtherDashboard, isRemovable, buttonId }: PanelFilter,
  isUntidy: boolean,
) {
  const { name } = dimension;
  return {
    id,
    type: isFromOtherDashboard ? "tempCollection" : "filterWidget",
    group: "workspace",
    filterType: "selectMany",
    ...describeDimension(company, dimension),
    identifier: formatDimensionIds(dimension),
    ...(buttonId !== undefined && { widgetId: buttonId }),
    name: isUntidy ? `${company.dimensions[dimension.key].name} <em>${name}</em>` : name,
    title: name,
    displayText: `${isExcluded ? "Excluded - " : ""}${name}: ${members.map((member) => member.name).join(", ")}`,
    members: members.map(({ name, hostCode }) => ({
      name,
      // Servers encode only the codes of the dashboard's own filters.
      value: isUntidy && !isFromOtherDashboard ? encodeHostCode(hostCode) : hostCode,
      selected: true,
    })),
    isExclude: isExcluded,
    permissions: { canView: true, edit: true, remove: isRemovable },
  };
}

export function describeOldFilters(
  company: Company,
  content: DashboardContent,
  selections: DashboardSelections,
) {
  const { filters = [] } = content;
  const { dates, priceYear } = selections;
  const date = dates ? DATE_CHOICES[dates] : "";
  const labels = Object.values(DATE_CHOICES);
  return [
    ...listPanelFilters(company, content, selections).map((item) => describeOldItem(company, item)),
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
        name: namePriceYear(year),
        value: String(year),
        selected: year === priceYear,
      })),
    },
  ];
}

function describeOldItem(company: Company, item: PanelFilter) {
  const { id, dimension, members: selectedMembers, isExcluded, buttonId } = item;
  const selectedOptions = selectedMembers.map(({ name, hostCode }) => ({ name, value: hostCode }));
  return {
    id,
    type: "dimensionFilter",
    title: dimension.name,
    filterType: "selectMany",
    dimFilterType: isExcluded ? "exclude" : "include",
    options: selectedOptions,
    selectedOptions,
    selectedMembers,
    ...(buttonId !== undefined && { widgetId: buttonId }),
    properties: {
      keyDim: { keyId: dimension.keyId, dimensionId: dimension.dimId ?? -1 },
      availableMembers: countMembers(company.dimensions, dimension),
      isAllMembers: selectedMembers.length === 0,
    },
  };
}
