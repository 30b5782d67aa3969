import type { Option } from "../controls/choices/Select.tsx";
import type { FilterHost } from "./FilterHost.ts";
import type { FilterItem } from "./filterItems.ts";

const NO_MEMBERS = ["dateWidget", "equivWidget", "customGroup"];

/** For each kind of filter, a function that lists the active ones. */
const SOURCES: Readonly<Record<string, (host: FilterHost) => readonly FilterItem[]>> = {
  workspace: (host) =>
    host.useDashboardFilters || host.applyDafToDynamicFilters
      ? filterByGroup(host.existingDashboardFiltersList, "workspace").filter(
          ({ type }) => !NO_MEMBERS.includes(String(type)),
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
export function summarizeAppliedFilters(host: FilterHost, chosen: readonly Option[]): string {
  return chosen
    .flatMap(({ value, label }) => {
      const items = SOURCES[value]?.(host) ?? [];
      return items.length > 0 ? `${label} : ${items.map(describe).join(", ")}` : [];
    })
    .join(", ");
}

function describe(item: FilterItem): string {
  const { widgetLinkingSourceWidgetTitle: source, displayText, filterTreeFilter } = item;
  if (source) return `${source} - ${displayText}`;
  const isUnsaved = item.isServerDynamic && filterTreeFilter && !filterTreeFilter.filterId;
  return String((isUnsaved ? filterTreeFilter.formulaString : displayText) ?? "");
}
