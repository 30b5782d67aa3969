import { compareStructural } from "mobx";
import { readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { Answer, RequestFields } from "../../connection/Connection.ts";
import { type Failure, toRefusal } from "../../connection/Failure.ts";
import {
  type DashboardResponse,
  readDashboard,
  type WidgetAnswer,
} from "../../dashboard/DashboardResponse.ts";
import { fieldsAbout } from "../../dashboard/requestFields.ts";
import { retrace } from "../../dashboard/trail.ts";
import { isFilterWidget } from "../../filters/readFilters.ts";
import { encodeSelections } from "../../filters/selections.ts";
import { hasFigures } from "../../widgets/news.ts";
import { Widget } from "../../widgets/Widget.ts";
import type { WidgetParameter } from "../../widgets/WidgetParameters.ts";
import { typeOf } from "../../widgets/widgetTypes.ts";
import {
  type DashboardCopy,
  parametersOf,
  selectionsOf,
  statesOf,
  trailOf,
} from "../copies/DashboardCopy.ts";
import { otherForm } from "../saving/askForAll.ts";

/** An answer brings a chart or a grid, and a copy has both. */
export interface CopyAnswers {
  readonly ok: true;
  /** The dashboard with its widgets as they show. */
  readonly shown: DashboardResponse;
  /** The widgets in their other form. */
  readonly turned: readonly WidgetAnswer[];
}

/**
 * Asks for all widgets of a kept dashboard as its user had left it. Fails if the server can't tell just
 * these.
 */
export async function askForCopy(
  app: App,
  copy: DashboardCopy,
  signal: AbortSignal,
): Promise<CopyAnswers | Failure> {
  const { locationSelections: places = [], widgets = [] } = copy;
  const choices = encodeSelections(selectionsOf(copy), app.features);
  const told = { choices, looks: statesOf(copy) ?? [], places };
  const send = (fields: RequestFields) => request(app, fields, signal);
  const found = await retrace(app, trailOf(copy), told, send);
  if (!found.ok) return found;
  const ask = async (about: readonly WidgetAnswer[], steps: readonly WidgetParameter[]) => {
    const fields = {
      resource: "dashboard",
      action: "update",
      subAction: "offlineSync",
      widgetIds: JSON.stringify(about.map(({ id }) => id)),
      ...fieldsAbout(app, { ...told, names: { id: found.id ?? copy.id, sid: found.sid }, steps }),
      // To who sees one widget at a time, a server may send one. The others would keep their old figures.
      requestSingleLayout: false,
    };
    const answer = readDashboard(await send(fields));
    if (!answer.ok) return answer;
    const { data } = answer;
    return data?.widgets?.length
      ? { ok: true as const, data }
      : toRefusal(data?.errorMessage ?? "");
  };
  const shown = await ask(widgets, parametersOf(copy));
  if (!shown.ok) return shown;
  const obstacle = isSameAnalysis(copy, shown.data) ? findObstacle(copy, shown.data) : "";
  if (obstacle !== undefined) return toRefusal(obstacle);
  const all = [...widgets, ...listAdded(widgets, shown.data)];
  const turned = await ask(all, turnedParametersOf(copy, all));
  if (!turned.ok) return turned;
  return { ok: true, shown: shown.data, turned: turned.data.widgets ?? [] };
}

/**
 * A server that can work out nothing at the moment, or not for this user, may say so in place of each
 * widget. That is no reason to lose the figures of before.
 */
function findObstacle(copy: DashboardCopy, { widgets = [] }: DashboardResponse) {
  if (!copy.widgets?.some(hasFigures) || widgets.some(hasFigures)) return undefined;
  return widgets.map(({ message }) => readText(message)).find(Boolean);
}

/** A phone that goes from one network to the next has a line again by then. */
const GAP_MS = 1500;

/**
 * Whoever syncs a shelf of dashboards waits longer than some sessions last, and than a line does on a
 * train: it is asked once more then.
 */
async function request(
  app: App,
  fields: RequestFields,
  signal: AbortSignal,
): Promise<Answer<unknown>> {
  const { closed, connection, entrance, session } = app;
  // What got lost because the phone was put away is asked again, too.
  const options = { signal, mask: false, isRepeatable: true } as const;
  const answer = await connection.requestData(fields, options);
  if (answer.ok || !["network", "session"].includes(answer.reason)) return answer;
  if (answer.reason === "session") await entrance.guard.check();
  else await new Promise((resolve) => setTimeout(resolve, GAP_MS));
  const isOver = closed.aborted || !session.isLoggedIn;
  return isOver ? answer : connection.requestData(fields, options);
}

/** What the dashboard has gained since the copy was made comes unasked, and in one form. */
function listAdded(
  known: readonly WidgetAnswer[],
  { widgets = [] }: DashboardResponse,
): readonly WidgetAnswer[] {
  const ids = new Set(known.map(({ id }) => id));
  return widgets.filter((widget) => !ids.has(widget.id) && !isFilterWidget(widget));
}

/** Each widget in the form that its user does not see at first. */
function turnedParametersOf(
  copy: DashboardCopy,
  widgets: readonly WidgetAnswer[],
): readonly WidgetParameter[] {
  const parameters = new Map(parametersOf(copy).map((entry) => [entry.id, entry]));
  for (const widget of widgets) {
    const { id } = widget;
    const mode = otherForm(new Widget(widget));
    if (mode) parameters.set(id, { ...parameters.get(id), id, mode });
  }
  return [...parameters.values()];
}

/**
 * What somebody explores has the id of the dashboard that it came from. A server that can't lead there
 * once more may send that one, whose figures say nothing of what was explored.
 */
function isSameAnalysis(copy: DashboardCopy, answer: DashboardResponse): boolean {
  if (copy.currentMode !== "explore") return true;
  if (trailOf(copy).length === 0) return answer.currentMode === "explore";
  return compareStructural(typesIn(copy), typesIn(answer));
}

/** By id, without texts and pictures, of which answers may tell nothing (strict: `leaveOutTexts`). */
function typesIn({ widgets = [] }: DashboardResponse): object {
  const records = widgets.filter((each) => !isFilterWidget(each)).map((each) => new Widget(each));
  const withFigures = records.filter((widget) => !typeOf(widget).isSelfContained);
  return Object.fromEntries(withFigures.map(({ id, kind }) => [id, kind]));
}
