import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readMap, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import { type DashboardResponse, readDashboard } from "../../dashboard/DashboardResponse.ts";
import { encodeParameters } from "../../dashboard/historyState.ts";
import { clientFields, stateFields } from "../../dashboard/requestFields.ts";
import { encodeSelections } from "../../filters/selections.ts";
import { writeLocations } from "../../location/Locations.ts";
import { type WidgetParameter, WidgetParameters } from "../../widgets/WidgetParameters.ts";
import {
  type DashboardCopy,
  describeSession,
  parametersOf,
  selectionsOf,
  statesOf,
} from "../copies/DashboardCopy.ts";
import { fetchFiles } from "../copies/embedFiles.ts";
import { fetchPicture } from "../copies/fetchPicture.ts";
import { otherForm } from "../saving/askForAll.ts";
import { entriesOf, putEntry } from "../store/folders.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { renewWidgets } from "./renewWidgets.ts";

/** Fetches the present figures of a kept dashboard. False if it keeps its old ones. */
export async function syncCopy(
  app: App,
  store: OfflineStore,
  id: string,
  signal: AbortSignal,
): Promise<boolean> {
  try {
    const copy = await store.readDashboard(id);
    if (!copy || !isFromHere(app, copy)) return false;
    const ask = async (parameters: readonly WidgetParameter[]) => {
      const fields = fieldsFor(app, copy, parameters);
      const answer = readDashboard(await app.connection.requestData(fields, { signal }));
      const { data } = answer.ok ? answer : { data: null };
      return data?.widgets?.length && !data.errorMessage ? data : undefined;
    };
    // An answer brings a chart or a grid, and a copy has both.
    const answer = await ask(parametersOf(copy));
    const others = answer && (await ask(turnedParametersOf(copy)));
    if (!others) return false;
    await keep(app, store, id, copy, answer, others.widgets ?? []);
    return true;
  } catch (error) {
    log.error("An offline dashboard could not be synced", error);
    return false;
  }
}

/** A test server often knows the same dashboards by the same ids, but with other figures. */
function isFromHere(app: App, { savedFrom }: DashboardCopy): boolean {
  return savedFrom === undefined || savedFrom === app.entrance.server.key;
}

/** Each widget in the form that its user does not see at first. */
function turnedParametersOf(copy: DashboardCopy): readonly WidgetParameter[] {
  const parameters = new Map(parametersOf(copy).map((entry) => [entry.id, entry]));
  for (const widget of copy.widgets ?? []) {
    const id = Number(widget.id);
    const mode = otherForm(widget);
    if (mode) parameters.set(id, { ...parameters.get(id), id, mode });
  }
  return [...parameters.values()];
}

/** Asks for all widgets of this dashboard, as its user had left it. */
function fieldsFor(
  app: App,
  copy: DashboardCopy,
  parameters: readonly WidgetParameter[],
): RequestFields {
  return {
    resource: "dashboard",
    action: "update",
    subAction: "offlineSync",
    ...clientFields(app),
    id: copy.id,
    widgetIds: JSON.stringify(copy.widgets?.map(({ id }) => id) ?? []),
    ...stateFields(statesOf(copy) ?? []),
    widgets: encodeParameters(parameters),
    locationSelections: writeLocations(copy.locationSelections ?? []),
    ...encodeSelections(selectionsOf(copy), app.features),
  };
}

async function keep(
  app: App,
  store: OfflineStore,
  id: string,
  copy: DashboardCopy,
  answer: DashboardResponse,
  others: readonly JsonObject[],
): Promise<void> {
  const parameters = new WidgetParameters(parametersOf(copy));
  const widgets = renewWidgets(copy.widgets ?? [], answer.widgets ?? [], others, parameters);
  const entries = parameters.toList().map((entry) => [entry.id, entry]);
  const preferences = { ...copy.preferences, ...answer.preferences };
  const [{ imageUrl, pictures }, kept] = await Promise.all([
    fetchPicture(app, answer.imageUrl),
    // Also what widgets show that have stayed as they were.
    fetchFiles(app, { preferences, widgets }, readMap(readText)(copy.files)),
  ]);
  const hasOld = copy.widgets?.some((widget) => widget.isLoaded && widgets.includes(widget));
  const session = describeSession(app);
  // A copy is as old as the oldest of its figures.
  const savedAt = readText(hasOld ? copy.savedAt : session.savedAt);
  const fresh = {
    ...copy,
    ...answer,
    ...kept,
    preferences,
    widgets,
    appliedParameters: {
      ...toObject(copy.appliedParameters),
      widgets: Object.fromEntries(entries),
    },
    imageUrl: pictures.size > 0 ? imageUrl : copy.imageUrl,
    ...session,
    savedAt,
  };
  await store.revise((folders) => {
    const entry = entriesOf(folders).find(({ internalId }) => internalId === id);
    const folder = folders.find(({ folderData }) => entry && folderData.includes(entry));
    // It was deleted meanwhile.
    if (!entry || !folder) return undefined;
    const renewed = {
      ...entry,
      ...(pictures.size > 0 && { imageUrl }),
      ...(savedAt && { savedAt }),
    };
    return {
      folders: putEntry(folders, folder.internalId, renewed),
      dashboards: new Map([[id, fresh]]),
      pictures,
    };
  });
}
