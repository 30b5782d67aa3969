import type { Option } from "../controls/choices/Select.tsx";
import type { FilterHost } from "./FilterHost.ts";
import type { FilterItem } from "./filterItems.ts";

const TYPES_WITHOUT_MEMBERS = ["dateWidget", "equivWidget", "customGroup"];

/** For each kind of filter, a function that lists the active ones. */
const ACTIVE_FILTERS_BY_KIND: Readonly<
  Record<string, (host: FilterHost) => readonly FilterItem[]>
> = {
  workspace: (host) =>
    host.useDashboardFilters || host.applyDafToDynamicFilters
      ? filterByGroup(host.existingDashboardFiltersList, "workspace").filter(
          ({ type }) => !TYPES_WITHOUT_MEMBERS.includes(String(type)),
        )
      : [],
  downlevel: (host) =>
    host.isTrendWidget === true
      ? []
      : filterByGroup(host.existingWidgetFiltersList, "breadcrumb").filter(
          ({ type }) => type !== "firstBy",
        ),
  widget: (host) => listWidgetFilters(host, false),
  widgetLinking: (host) => filterByGroup(host.existingWidgetFiltersList, "widgetLinking"),
  recipient: (host) => listWidgetFilters(host, true),
};

function filterByGroup(items: readonly FilterItem[] = [], group: string): readonly FilterItem[] {
  return items.filter((item) => item.group === group);
}

function listWidgetFilters(host: FilterHost, isOfRecipient: boolean): readonly FilterItem[] {
  return filterByGroup(host.existingWidgetFiltersList, "widget").filter(
    (item) =>
      item !== host.existingDynamicFilterNodeItem && item.isRecipientFilter === isOfRecipient,
  );
}

/**
 * Returns the active filters of these kinds, for example "Workspace : Region, Widget Linking : Stores -
 * Benelux".
 */
export function summarizeAppliedFilters(host: FilterHost, kinds: readonly Option[]): string {
  return kinds
    .flatMap(({ value, label }) => {
      const items = ACTIVE_FILTERS_BY_KIND[value]?.(host) ?? [];
      return items.length > 0 ? `${label} : ${items.map(describeFilter).join(", ")}` : [];
    })
    .join(", ");
}

function describeFilter(item: FilterItem): string {
  const { widgetLinkingSourceWidgetTitle: source, displayText, filterTreeFilter } = item;
  if (source) return `${source} - ${displayText}`;
  const isUnsaved = item.isServerDynamic && filterTreeFilter && !filterTreeFilter.filterId;
  return String((isUnsaved ? filterTreeFilter.formulaString : displayText) ?? "");
}
