import type { App } from "../../app/App.ts";
import { type Failure, isRejectedByBusyServer } from "../../connection/Failure.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { widgetStateFields } from "../../dashboard/requestFields.ts";
import { ExpandedPaths } from "../../grid-widgets/ExpandedPaths.ts";
import { haveDatesChanged } from "../../widgets/classifyAnswer.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";

type Refresh = Dashboard["refresh"];

/**
 * Loads what a copy needs and the open dashboard hasn't loaded yet: each widget both as a chart and as a
 * grid, the data of widgets that have not loaded, and the rows that the user has expanded. If the figures are
 * from an earlier day, loads all widgets again.
 */
export async function loadMissingData(
  app: App,
  dashboard: Dashboard,
  cancelSignal: AbortSignal,
): ReturnType<Refresh> {
  const { hasFiguresOfEarlierDay, widgets, widgetStates } = dashboard;
  const incomplete = widgets.filter(
    (widget) =>
      hasFiguresOfEarlierDay || !widget.isLoaded || !new ExpandedPaths(widget, dashboard).isEmpty,
  );
  const oldTooltipData = new Map(widgets.map((widget) => [widget, widget.tooltipData]));
  /** Requests several widgets at once. Then requests those that the answer leaves out one by one. */
  const requestWidgets = async (
    refresh: Refresh,
    expected: readonly Widget[],
    requested = expected,
  ): ReturnType<Refresh> => {
    const fields = {
      subAction: "offlineSync",
      fullWidgetRefresh: false,
      widgetIds: JSON.stringify(requested.map(({ id }) => id)),
      // Without these fields, the server would switch the mode of the widgets.
      ...widgetStateFields(widgetStates),
    };
    const answer = await refresh(fields, { isRepeatable: true }, { isForHiddenMode: true });
    if (!answer.ok) return answer;
    const omitted = expected.filter(({ id }) => !answer.loadedIds.has(id));
    const { sid, widgets: answered = [] } = answer.data;
    // Fail, so that an incomplete copy doesn't replace a complete one that was saved before.
    if (!sid && answered.length === 0 && omitted.length > 0)
      return app.connection.createInvalidResponseFailure();
    const others = await Promise.all(
      omitted.map(({ id }) =>
        refresh({ widgetId: id }, { mask: false }, { isForHiddenMode: true }),
      ),
    );
    const isLasting = (other: Failure) =>
      other.reason === "server" && !isRejectedByBusyServer(other);
    const isComplete = others.every((other) => other.ok || isLasting(other));
    return isComplete ? answer : app.connection.createInvalidResponseFailure();
  };

  // An answer contains each widget in only one mode. Request the mode that isn't visible first.
  const otherModes = await requestWidgets(
    requestOtherModes(dashboard),
    widgets.filter(otherModeOf),
    incomplete,
  );
  if (!otherModes.ok || cancelSignal.aborted) return otherModes;
  // If the dates of a widget have changed, the server has newer figures. Then, load the visible mode again,
  // too.
  const missing = widgets.filter(
    (widget) =>
      incomplete.includes(widget) ||
      haveDatesChanged(oldTooltipData.get(widget), widget.tooltipData),
  );
  if (missing.length === 0) return otherModes;
  const answer = await requestWidgets(dashboard.refresh, missing);
  if (answer.ok) return answer;
  // These widgets may now have new figures only in the mode that isn't visible. Load them again.
  for (const widget of missing) dashboard.markOutdated(widget);
  dashboard.loadVisibleWidgets();
  return answer;
}

/**
 * Returns a function that requests each widget in the mode that isn't visible. The visible mode doesn't
 * change.
 */
function requestOtherModes(dashboard: Dashboard): Refresh {
  const { parameters, widgets } = dashboard;
  return (...options) => {
    const changes = widgets.map((widget) => {
      const mode = otherModeOf(widget);
      return parameters.beginChange(widget.id, mode ? { parameters: { mode } } : {});
    });
    const answer = dashboard.refresh(...options);
    for (const change of changes) change.revert();
    return answer;
  };
}

/** Returns "grid" for a chart and "chart" for a grid. Undefined if the user can't switch the widget. */
export function otherModeOf(widget: Widget): "chart" | "grid" | undefined {
  const { mode } = widget.properties ?? {};
  if (mode === "grid") return "chart";
  // Some servers send no mode for maps (strict: `leaveOutMode`).
  return mode === "chart" || widgetTypeOf(widget).isMap ? "grid" : undefined;
}
