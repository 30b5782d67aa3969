import { describeCollectionFilter } from "../../collections/describeCollectionFilter.ts";
import type { Company } from "../../company/company.ts";
import type { Dimension, DimensionId } from "../../company/dimensions.ts";
import type { Filter } from "../../company/query.ts";
import type { WidgetView } from "../WidgetView.ts";
import {
  describeDimension,
  findFilterMembers,
  formatDimensionIds,
  formatMemberNames,
  type WidgetFilter,
} from "./selections.ts";

/** The dimensions by which users can filter a widget, unless its designer has selected others. */
const DEFAULT_FILTERS: readonly DimensionId[] = ["store", "department", "segment"];

/** Returns the active filters of a widget, then its group-by, and then the filters that are not in use. */
export function describeFilters(view: WidgetView) {
  const { company, drill, filters, by, setups } = view;
  const dateFilters = drill.filters.filter(({ dateSetupId }) =>
    setups.some(({ id }) => id === dateSetupId),
  );
  const items = [...filters, ...dateFilters].map((filter) => describeFilter(view, filter));
  const groupBy = by && {
    type: "firstBy",
    group: "breadcrumb",
    ...describeGroup(company, by),
    showInBreadcrumb: 1,
  };
  return [...items, ...(groupBy ? [groupBy] : []), ...listUnusedFilters(view)].map(
    (item, index) => ({
      id: index + 1,
      ...item,
    }),
  );
}

function describeFilter(view: WidgetView, filter: WidgetFilter) {
  const members = findFilterMembers(filter);
  const { group, ...origin } = findFilterGroup(view, filter);
  return {
    ...describeItem(view, filter.dimension, group, filter.dateSetupId),
    ...origin,
    displayText: describeMembers(view, filter),
    tooltip: `${filter.dimension.name}: ${members.map(({ name }) => name).join(", ")}`,
    members: members.map(({ hostCode, name }) => ({ value: hostCode, name })),
    memberCount: members.length,
    memberHostCodes: filter.hostCodes,
    isExclude: filter.isExcluded ?? false,
    isDownlevelItem: group === "breadcrumb",
    showInBreadcrumb: 1,
    permissions: describePermissions(view, filter),
    ...describeCollectionFilter(view.company, filter),
  };
}

function describeItem(
  { company, widget }: WidgetView,
  dimension: Dimension,
  group: string,
  dateSetupId?: string,
) {
  return {
    type: "filterWidget",
    group,
    ...describeGroup(company, dimension),
    name: dimension.name,
    title: dimension.name,
    widgetId: widget.id,
    identifier: toIdentifier(dimension, dateSetupId),
    ...(dateSetupId && { dateSetupId }),
  };
}

function describeGroup(company: Company, dimension: Dimension) {
  const { collectionId, ...others } = describeDimension(company, dimension);
  return { ...others, ...(collectionId && { groupByCollection: collectionId }) };
}

function toIdentifier(dimension: Dimension, dateSetupId?: string): string {
  const key = formatDimensionIds(dimension);
  return dateSetupId ? `${key} ${dateSetupId}` : key;
}

/** Returns the filters that are not in use, without those that the user has removed. */
function listUnusedFilters(view: WidgetView) {
  const { company, widget, drill } = view;
  const ids = new Set<string>([
    ...(widget.filters ?? DEFAULT_FILTERS),
    ...Object.keys(widget.members ?? {}),
  ]);
  const dimensions = Object.entries<Dimension>(company.dimensions).filter(([id]) => ids.has(id));
  // Only these widgets have separate filters for each of their dates.
  const hasFilteredDates = widget.type === "multicomparative";
  const setupIds = hasFilteredDates ? view.setups.map(({ id }) => id) : [];
  const ownFilters = drill.filters.filter(({ collection }) => !collection);
  const used = ownFilters.map(({ dimension, dateSetupId }) => toIdentifier(dimension, dateSetupId));
  const { remainingFilterKeys } = drill;
  return [undefined, ...setupIds]
    .flatMap((id) =>
      dimensions.map(([, each]) => describeItem(view, each, id ? "date" : "widget", id)),
    )
    .filter(({ identifier }) => !used.includes(identifier))
    .filter(({ identifier }) => remainingFilterKeys?.includes(identifier) ?? true)
    .map((item) => ({
      ...item,
      // Clients have their own text for all members.
      displayText: "",
      members: [],
      memberCount: 0,
      isExclude: false,
      showInBreadcrumb: 0,
      permissions: { canView: true, edit: true, remove: true },
    }));
}

function describeMembers({ features }: WidgetView, filter: Filter): string {
  // With `newBreadcrumb` alone, clients expect host codes, and look up the names.
  const hasNames = !features.newBreadcrumb || features.filterBreadcrumbMemberNameFix;
  return formatMemberNames(filter, ({ hostCode, name }) => (hasNames ? name : hostCode));
}

function findFilterGroup({ drill, linkedFilters = [] }: WidgetView, filter: Filter) {
  if (drill.steps.includes(filter)) return { group: "breadcrumb" };
  const link = linkedFilters.find((other) => other === filter);
  if (link) return { group: "widgetLinking", widgetLinkingSourceWidgetTitle: link.source };
  const own = drill.filters.find((other) => other === filter);
  if (own) return { group: own.dateSetupId ? "date" : "widget" };
  return { group: "workspace" };
}

/** Clients show the actions in this order. */
function describePermissions({ drill }: WidgetView, filter: Filter) {
  if (drill.steps.includes(filter)) {
    const uplevelToHere = filter !== drill.steps.at(-1);
    return { uplevelToHere, edit: true, remove: true, clearPath: true };
  }
  if (drill.filters.includes(filter)) return { edit: true, remove: true, clearFilters: true };
  return { canView: true };
}
