import type { App } from "../../app/App.ts";
import { type Failure, isDeferred } from "../../connection/Failure.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { widgetStateFields } from "../../dashboard/requestFields.ts";
import { ExpandedPaths } from "../../grid-widgets/ExpandedPaths.ts";
import { haveDatesChanged } from "../../widgets/news.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";

type Refresh = Dashboard["refresh"];

/**
 * Loads everything that a copy needs and the open dashboard doesn't have yet. For widgets that can switch
 * between a chart and a grid, this is the other mode. For widgets that have not loaded, it is their data, and
 * for grids, the rows that the user has expanded. After a night, or if the server has newer figures, all
 * widgets are loaded again.
 */
export async function loadMissingData(
  app: App,
  dashboard: Dashboard,
  givenUp: AbortSignal,
): ReturnType<Refresh> {
  const { hasFiguresOfEarlierDay, widgets, widgetStates } = dashboard;
  const lacking = widgets.filter(
    (widget) =>
      hasFiguresOfEarlierDay || !widget.isLoaded || !new ExpandedPaths(widget, dashboard).isEmpty,
  );
  const before = new Map(widgets.map((widget) => [widget, widget.tooltipData]));
  /** If the server leaves some widgets out of its answer, it may still send them one by one. */
  const askFor = async (
    refresh: Refresh,
    wanted: readonly Widget[],
    named = wanted,
  ): ReturnType<Refresh> => {
    const fields = {
      subAction: "offlineSync",
      fullWidgetRefresh: false,
      widgetIds: JSON.stringify(named.map(({ id }) => id)),
      // The widgets stay in their current mode.
      ...widgetStateFields(widgetStates),
    };
    const answer = await refresh(fields, { isRepeatable: true }, { useLocalMode: true });
    if (!answer.ok) return answer;
    const left = wanted.filter(({ id }) => !answer.brought.has(id));
    const { sid, widgets: told = [] } = answer.data;
    // An incomplete copy must not replace a complete one that was saved before.
    if (!sid && told.length === 0 && left.length > 0)
      return app.connection.invalidResponseFailure();
    const others = await Promise.all(
      left.map(({ id }) => refresh({ widgetId: id }, { mask: false }, { useLocalMode: true })),
    );
    const isLasting = (other: Failure) => other.reason === "server" && !isDeferred(other);
    const isWhole = others.every((other) => other.ok || isLasting(other));
    return isWhole ? answer : app.connection.invalidResponseFailure();
  };

  // An answer contains only one mode of each widget, so the other one is requested first.
  const turned = await askFor(requestOtherModes(dashboard), widgets.filter(otherModeOf), lacking);
  if (!turned.ok || givenUp.aborted) return turned;
  // If the dates of a widget have changed, the server has newer figures. The visible mode must then be loaded
  // again, too.
  const missing = widgets.filter(
    (widget) =>
      lacking.includes(widget) || haveDatesChanged(before.get(widget), widget.tooltipData),
  );
  if (missing.length === 0) return turned;
  const answer = await askFor(dashboard.refresh, missing);
  if (answer.ok) return answer;
  // Some of these widgets have figures only for the mode that isn't visible, so load them again.
  for (const widget of missing) dashboard.markOutdated(widget);
  dashboard.loadVisibleWidgets();
  return answer;
}

/** Requests the mode that each widget doesn't show. The change of mode applies only to this request. */
function requestOtherModes(dashboard: Dashboard): Refresh {
  const { parameters, widgets } = dashboard;
  return (...question) => {
    const changes = widgets.map((widget) => {
      const mode = otherModeOf(widget);
      return parameters.beginChange(widget.id, mode ? { parameters: { mode } } : {});
    });
    const asked = dashboard.refresh(...question);
    for (const change of changes) change.revert();
    return asked;
  };
}

/** Returns the mode to which the user could switch a widget. Undefined if it has only one. */
export function otherModeOf(widget: Widget): "chart" | "grid" | undefined {
  const { mode } = widget.properties ?? {};
  if (mode === "grid") return "chart";
  // Some servers send no mode for maps (strict: `leaveOutMode`).
  return mode === "chart" || widgetTypeOf(widget).isMap ? "grid" : undefined;
}
