import { isSameId, type WidgetId } from "../../../src/embedded/host/HostApi.ts";
import { toObject } from "../../../src/shared/core/json.ts";
import type { Viewer } from "../../Viewer.ts";
import { findRuleFilter, listActiveFilters } from "./FilterItem.ts";

/** Filters the whole dashboard or one widget by rules. Returns a message if the server refuses them. */
export async function applyRules(
  { dashboard, server }: Viewer,
  rules: unknown,
  widgetId?: WidgetId,
): Promise<string | undefined> {
  const body = { sid: dashboard?.sid, widgetId, dynamicFilterData: rules };
  const { message, responseWithFilters } = toObject(
    await server.fetchData("api/filters/apply", { body }),
  );
  if (message) return String(message);
  dashboard?.applyAnswer(responseWithFilters);
  return undefined;
}

/** After a change of saved rules, applies them again to the dashboard and all widgets that use them. */
export async function reapplySavedRules(viewer: Viewer, savedFilter: unknown): Promise<void> {
  const { dashboard, messages, server } = viewer;
  const { filterId } = toObject(savedFilter);
  const isActive = (filters: unknown, group: "widget" | "workspace") => {
    const rules = findRuleFilter(listActiveFilters(filters), group)?.filterTreeFilter;
    return rules?.filterId != null && isSameId(rules.filterId, filterId);
  };
  const { record, widgets = [] } = dashboard ?? {};
  const filtered = widgets.filter((widget) => isActive(widget.record.get("filters"), "widget"));
  const widgetIds = [
    ...(isActive(record?.get("filterList"), "workspace") ? [undefined] : []),
    ...filtered.map(({ id }) => id),
  ];
  for (const widgetId of widgetIds) {
    const refusal = await applyRules(viewer, savedFilter, widgetId).catch((failure: unknown) =>
      server.handleFailure(Object(failure)),
    );
    if (refusal) messages.showError(refusal);
  }
}
