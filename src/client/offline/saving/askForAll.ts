import type { App } from "../../app/App.ts";
import { type Failure, isPutOff } from "../../connection/Failure.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { stateFields } from "../../dashboard/requestFields.ts";
import { ExpandedPaths } from "../../grid-widgets/ExpandedPaths.ts";
import { hasOtherDates } from "../../widgets/news.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { typeOf } from "../../widgets/widgetTypes.ts";

type Refresh = Dashboard["refresh"];

/**
 * Has the server send what the open dashboard lacks to be whole: the other form of widgets that show a
 * chart or a grid, the data of those that have none yet, and grids with all the rows that the user has
 * opened since they came. After a night it lacks everything, and so it does once the server has newer figures.
 */
export async function askForAll(
  app: App,
  dashboard: Dashboard,
  givenUp: AbortSignal,
): ReturnType<Refresh> {
  const { isOfAnotherDay, widgets, widgetStates } = dashboard;
  const lacking = widgets.filter(
    (widget) => isOfAnotherDay || !widget.isLoaded || !new ExpandedPaths(widget, dashboard).isEmpty,
  );
  const before = new Map(widgets.map((widget) => [widget, widget.tooltipData]));
  /** What a server leaves out of many, it may still give alone. */
  const askFor = async (
    refresh: Refresh,
    wanted: readonly Widget[],
    named = wanted,
  ): ReturnType<Refresh> => {
    const fields = {
      subAction: "offlineSync",
      fullWidgetRefresh: false,
      widgetIds: JSON.stringify(named.map(({ id }) => id)),
      // They go on showing the form that they have.
      ...stateFields(widgetStates),
    };
    const answer = await refresh(fields, { isRepeatable: true }, { useLocalMode: true });
    if (!answer.ok) return answer;
    const left = wanted.filter(({ id }) => !answer.brought.has(id));
    const { sid, widgets: told = [] } = answer.data;
    // Half a dashboard must not take the place of a whole one that was kept before.
    if (!sid && told.length === 0 && left.length > 0) return app.connection.noServer();
    const others = await Promise.all(
      left.map(({ id }) => refresh({ widgetId: id }, { mask: false }, { useLocalMode: true })),
    );
    const isLasting = (other: Failure) => other.reason === "server" && !isPutOff(other);
    const isWhole = others.every((other) => other.ok || isLasting(other));
    return isWhole ? answer : app.connection.noServer();
  };

  // An answer brings one form of each widget.
  const turned = await askFor(askTurned(dashboard), widgets.filter(otherForm), lacking);
  if (!turned.ok || givenUp.aborted) return turned;
  // Some may come for other dates than those on show: the server has got newer figures since.
  const missing = widgets.filter(
    (widget) => lacking.includes(widget) || hasOtherDates(before.get(widget), widget.tooltipData),
  );
  if (missing.length === 0) return turned;
  const answer = await askFor(dashboard.refresh, missing);
  if (answer.ok) return answer;
  // What they have by now is not on show.
  for (const widget of missing) dashboard.outdate(widget);
  dashboard.loadVisible();
  return answer;
}

/** Asks for the form that each widget does not show. No other request speaks of that. */
function askTurned(dashboard: Dashboard): Refresh {
  const { parameters, widgets } = dashboard;
  return (...question) => {
    const changes = widgets.map((widget) => {
      const mode = otherForm(widget);
      return parameters.begin(widget.id, mode ? { parameters: { mode } } : {});
    });
    const asked = dashboard.refresh(...question);
    for (const change of changes) change.takeBack();
    return asked;
  };
}

/** What a widget of figures can show in place of its present form. */
export function otherForm(widget: Widget): "chart" | "grid" | undefined {
  const { mode } = widget.properties ?? {};
  if (mode === "grid") return "chart";
  // A map may have no mode (strict: `leaveOutMode`).
  return mode === "chart" || typeOf(widget).isMap ? "grid" : undefined;
}
