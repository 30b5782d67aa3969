import { compareStructural } from "mobx";
import { readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { Answer, RequestFields } from "../../connection/Connection.ts";
import { createRefusal, type Failure } from "../../connection/Failure.ts";
import {
  type DashboardResponse,
  readDashboardAnswer,
  type WidgetAnswer,
} from "../../dashboard/DashboardResponse.ts";
import { dashboardContextFields } from "../../dashboard/requestFields.ts";
import { replayTrail } from "../../dashboard/trail.ts";
import { isFilterSentAsWidget } from "../../filters/readFilters.ts";
import { jsonSelectionsToFields } from "../../filters/selections.ts";
import { hasFigures } from "../../widgets/classifyAnswer.ts";
import { Widget } from "../../widgets/Widget.ts";
import type { WidgetParameter } from "../../widgets/WidgetParameters.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";
import {
  type DashboardCopy,
  filterSelectionsOf,
  trailOf,
  widgetParametersOf,
  widgetStatesOf,
} from "../copies/DashboardCopy.ts";
import { otherModeOf } from "../saving/loadMissingData.ts";

/**
 * The two answers that update a dashboard on the device. An answer contains each widget either as a chart or
 * as a grid, and both are needed offline.
 */
export interface CopyAnswers {
  readonly ok: true;
  /** The dashboard, with each widget as the user sees it: as a chart or as a grid. */
  readonly currentModes: DashboardResponse;
  /** The same widgets, with charts as grids and grids as charts. */
  readonly otherModes: readonly WidgetAnswer[];
}

/**
 * Loads the current figures for a dashboard on the device, with everything that the user had changed in it.
 * Fails if the server can't restore exactly this state.
 */
export async function requestCurrentFigures(
  app: App,
  copy: DashboardCopy,
  signal: AbortSignal,
): Promise<CopyAnswers | Failure> {
  const { locationSelections: locations = [], widgets = [] } = copy;
  const choices = jsonSelectionsToFields(filterSelectionsOf(copy), app.features);
  const userChoices = {
    filterFields: choices,
    widgetStates: widgetStatesOf(copy) ?? [],
    locations,
  };
  const send = (fields: RequestFields) => requestWithRetry(app, fields, signal);
  const found = await replayTrail(app, trailOf(copy), userChoices, send);
  if (!found.ok) return found;
  const requestWidgets = async (
    requested: readonly WidgetAnswer[],
    parameters: readonly WidgetParameter[],
  ) => {
    const fields = {
      resource: "dashboard",
      action: "update",
      subAction: "offlineSync",
      widgetIds: JSON.stringify(requested.map(({ id }) => id)),
      ...dashboardContextFields(app, {
        ...userChoices,
        identifyingFields: { id: found.id ?? copy.id, sid: found.sid },
        parameters,
      }),
      // If the user has chosen to see one widget at a time, a server may send only that widget. The others
      // would keep their old figures.
      requestSingleLayout: false,
    };
    const answer = readDashboardAnswer(await send(fields));
    if (!answer.ok) return answer;
    const { data } = answer;
    return data?.widgets?.length
      ? { ok: true as const, data }
      : createRefusal(data?.errorMessage ?? "");
  };
  const currentModes = await requestWidgets(widgets, widgetParametersOf(copy));
  if (!currentModes.ok) return currentModes;
  const errorMessage = isSameAnalysis(copy, currentModes.data)
    ? findErrorMessage(copy, currentModes.data)
    : "";
  if (errorMessage !== undefined) return createRefusal(errorMessage);
  const allWidgets = [...widgets, ...listAddedWidgets(widgets, currentModes.data)];
  const otherModes = await requestWidgets(allWidgets, otherModeParameters(copy, allWidgets));
  if (!otherModes.ok) return otherModes;
  return { ok: true, currentModes: currentModes.data, otherModes: otherModes.data.widgets ?? [] };
}

/**
 * Returns the server's message if the answer contains messages, but no figures. The server may be unable to
 * calculate anything now, or for this user. The dashboard on the device then keeps its old figures.
 */
function findErrorMessage(copy: DashboardCopy, { widgets = [] }: DashboardResponse) {
  if (!copy.widgets?.some(hasFigures) || widgets.some(hasFigures)) return undefined;
  return widgets.map(({ message }) => readText(message)).find(Boolean);
}

/** When a phone has switched to another network, it is usually connected again after this time. */
const RETRY_DELAY_MS = 1500;

/**
 * Sends a request, and repeats it once if the session or the connection was lost. This is likely while many
 * dashboards are synced.
 */
async function requestWithRetry(
  app: App,
  fields: RequestFields,
  signal: AbortSignal,
): Promise<Answer<unknown>> {
  const { closed, connection, entrance, session } = app;
  // With `isRepeatable`, a request is also repeated if it was lost while the client was in the background.
  const options = { signal, mask: false, isRepeatable: true } as const;
  const answer = await connection.requestData(fields, options);
  if (answer.ok || !["network", "session"].includes(answer.reason)) return answer;
  if (answer.reason === "session") await entrance.guard.checkSession();
  else await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
  const isOver = closed.aborted || !session.isLoggedIn;
  return isOver ? answer : connection.requestData(fields, options);
}

/**
 * Returns the widgets that were added to the dashboard since it was saved on the device. They are needed both
 * as a chart and as a grid, too.
 */
function listAddedWidgets(
  known: readonly WidgetAnswer[],
  { widgets = [] }: DashboardResponse,
): readonly WidgetAnswer[] {
  const ids = new Set(known.map(({ id }) => id));
  return widgets.filter((widget) => !ids.has(widget.id) && !isFilterSentAsWidget(widget));
}

/** Returns the parameters with which the server sends each chart as a grid, and each grid as a chart. */
function otherModeParameters(
  copy: DashboardCopy,
  widgets: readonly WidgetAnswer[],
): readonly WidgetParameter[] {
  const parameters = new Map(widgetParametersOf(copy).map((entry) => [entry.id, entry]));
  for (const widget of widgets) {
    const { id } = widget;
    const mode = otherModeOf(new Widget(widget));
    if (mode) parameters.set(id, { ...parameters.get(id), id, mode });
  }
  return [...parameters.values()];
}

/**
 * Whether the answer contains the dashboard of this copy. An explored dashboard has the same id as its
 * original. If the server can't restore the explored one, it may send the original, whose figures would be
 * wrong here.
 */
function isSameAnalysis(copy: DashboardCopy, answer: DashboardResponse): boolean {
  if (copy.currentMode !== "explore") return true;
  if (trailOf(copy).length === 0) return answer.currentMode === "explore";
  return compareStructural(widgetTypesById(copy), widgetTypesById(answer));
}

/**
 * Returns the type of each widget, by its id. Leaves out texts and images, because some servers don't repeat
 * them in their answers (strict: `leaveOutWidgetsWithoutFigures`).
 */
function widgetTypesById({ widgets = [] }: DashboardResponse): object {
  const records = widgets
    .filter((each) => !isFilterSentAsWidget(each))
    .map((each) => new Widget(each));
  const withFigures = records.filter((widget) => !widgetTypeOf(widget).showsNoFigures);
  return Object.fromEntries(withFigures.map(({ id, kind }) => [id, kind]));
}
