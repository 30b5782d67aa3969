import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { stateFields } from "../../dashboard/requestFields.ts";
import { ExpandedPaths } from "../../grid-widgets/ExpandedPaths.ts";
import type { Widget } from "../../widgets/Widget.ts";

/**
 * Has the server send what the open dashboard lacks to be whole: the data of widgets that have none
 * yet, the other form of those that show a chart or a grid, and grids with all the rows that the user
 * has opened since they came.
 */
export async function askForAll(app: App, dashboard: Dashboard): ReturnType<Dashboard["ask"]> {
  const { parameters, widgets, widgetStates } = dashboard;
  const turned = widgets.flatMap((widget) => {
    const mode = otherForm(widget);
    return mode ? [parameters.begin(widget.id, { parameters: { mode } })] : [];
  });
  const missing = widgets.filter(
    (widget) => !widget.isLoaded || !new ExpandedPaths(widget, dashboard).isEmpty,
  );
  const asked = dashboard.ask(
    {
      subAction: "offlineSync",
      fullWidgetRefresh: false,
      widgetIds: JSON.stringify(missing.map(({ id }) => id)),
      // They go on showing the form that they have.
      ...stateFields(widgetStates),
    },
    {},
    { useLocalMode: true },
  );
  // Only this request speaks of the other forms.
  for (const change of turned) change.takeBack();
  const answer = await asked;
  if (!answer.ok) return answer;
  const told = new Set(answer.data.widgets?.map(({ id }) => Number(id)));
  const left = missing.filter(({ id }) => !told.has(id));
  // Half a dashboard must not take the place of a whole one that was kept before.
  const isEmpty = told.size === 0 && turned.length + missing.length > 0;
  return isEmpty || !(await askForEach(dashboard, left)) ? app.connection.noServer() : answer;
}

/** What a server leaves out of many, it may still give alone. False if it could not be asked. */
async function askForEach(dashboard: Dashboard, widgets: readonly Widget[]): Promise<boolean> {
  const answers = await Promise.all(
    widgets.map(({ id }) => dashboard.ask({ widgetId: id }, { mask: false })),
  );
  return answers.every((answer) => answer.ok || answer.reason === "server");
}

function otherForm({ properties }: Widget): "chart" | "grid" | undefined {
  if (properties?.mode === "grid") return "chart";
  return properties?.mode === "chart" ? "grid" : undefined;
}
