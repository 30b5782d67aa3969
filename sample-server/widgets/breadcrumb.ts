import type { Filter } from "../company/query.ts";
import { describeDimension, findMembers } from "./selections.ts";
import type { WidgetView } from "./view.ts";

const MOST_NAMES = 3;

/** All that narrows a widget, and at the end what it is grouped by. */
export function describeFilters(view: WidgetView) {
  const { company, filters, by } = view;
  const items = filters.map((filter, index) => {
    const members = findMembers(filter);
    const text = describeMembers(view, filter);
    const group = nameGroup(view, filter);
    return {
      id: index + 1,
      type: "filterWidget",
      group,
      ...describeDimension(company, filter.dimension),
      displayText: filter.isExcluded ? `Excluded - ${text}` : text,
      tooltip: `${filter.dimension.name}: ${members.map(({ name }) => name).join(", ")}`,
      members: members.map(({ hostCode, name }) => ({ value: hostCode, name })),
      memberHostCodes: filter.hostCodes,
      isExclude: filter.isExcluded ?? false,
      isDownlevelItem: group === "breadcrumb",
      showInBreadcrumb: 1,
      permissions: describePermissions(view, filter),
    };
  });
  if (!by) return items;
  const groupBy = {
    id: items.length + 1,
    type: "firstBy",
    group: "breadcrumb",
    ...describeDimension(company, by),
    showInBreadcrumb: 1,
  };
  return [...items, groupBy];
}

function describeMembers({ features }: WidgetView, filter: Filter): string {
  const members = findMembers(filter);
  if (members.length > MOST_NAMES) return `${members.length} members`;
  // Some servers leave it to the client to find the names.
  const hasNames = !features.newBreadcrumb || features.filterBreadcrumbMemberNameFix;
  return members.map(({ hostCode, name }) => (hasNames ? name : hostCode)).join(", ");
}

function nameGroup({ drill, ownFilters, linked = [] }: WidgetView, filter: Filter): string {
  if (drill.steps.includes(filter)) return "breadcrumb";
  if (linked.includes(filter)) return "widgetLinking";
  return ownFilters.includes(filter) ? "widget" : "workspace";
}

/** Clients offer these in the order in which they come. */
function describePermissions({ drill }: WidgetView, filter: Filter) {
  if (drill.steps.includes(filter)) {
    const uplevelToHere = filter !== drill.steps.at(-1);
    return { uplevelToHere, edit: true, remove: true, clearPath: true };
  }
  if (drill.filters.includes(filter)) return { edit: true, remove: true, clearFilters: true };
  return { canView: true };
}
