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
 * Loads everything that a dashboard needs offline, and that has not loaded yet: each widget both as a chart
 * and as a grid, and the rows that the user has expanded. If the figures are from an earlier day, loads all
 * widgets again.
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
  /** Requests several widgets at once. If the answer leaves out some of them, requests these one by one. */
  const requestWidgets = async (
    refresh: Refresh,
    expected: readonly Widget[],
    requested = expected,
  ): ReturnType<Refresh> => {
    const fields = {
      subAction: "offlineSync",
      fullWidgetRefresh: false,
      widgetIds: JSON.stringify(requested.map(({ id }) => id)),
      // Without these fields, the server would switch widgets between chart and grid.
      ...widgetStateFields(widgetStates),
    };
    const answer = await refresh(fields, { isRepeatable: true }, { isForHiddenMode: true });
    if (!answer.ok) return answer;
    const omitted = expected.filter(({ id }) => !answer.loadedIds.has(id));
    const { sid, widgets: answered = [] } = answer.data;
    // Return a failure. Otherwise, an incomplete dashboard would replace a complete one on the device.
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

  // Saving a dashboard on the device needs each widget both as a chart and as a grid, but an answer contains
  // only one of them. The user already sees one, so request the other.
  const otherModes = await requestWidgets(
    requestOtherModes(dashboard),
    widgets.filter(otherModeOf),
    incomplete,
  );
  if (!otherModes.ok || cancelSignal.aborted) return otherModes;
  // If the answer contains other dates for a widget, the server has newer figures. Then, also request what
  // the user sees.
  const missing = widgets.filter(
    (widget) =>
      incomplete.includes(widget) ||
      haveDatesChanged(oldTooltipData.get(widget), widget.tooltipData),
  );
  if (missing.length === 0) return otherModes;
  const answer = await requestWidgets(dashboard.refresh, missing);
  if (answer.ok) return answer;
  // The hidden charts and grids of these widgets may now have newer figures than the visible ones. Load the
  // visible ones again.
  for (const widget of missing) dashboard.markOutdated(widget);
  dashboard.loadVisibleWidgets();
  return answer;
}

/**
 * Returns a function that requests each chart as a grid, and each grid as a chart. What the user sees doesn't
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

/**
 * Returns "grid" for a chart and "chart" for a grid. Undefined for widgets without figures, such as texts.
 */
export function otherModeOf(widget: Widget): "chart" | "grid" | undefined {
  const { mode } = widget.properties ?? {};
  if (mode === "grid") return "chart";
  // A map counts as a chart. Some servers send no mode for it (strict: `leaveOutMode`).
  return mode === "chart" || widgetTypeOf(widget).isMap ? "grid" : undefined;
}
