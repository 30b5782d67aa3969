import type { JsonObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readMap, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import { type DashboardResponse, readDashboard } from "../../dashboard/DashboardResponse.ts";
import { encodeParameters } from "../../dashboard/historyState.ts";
import { clientFields, stateFields } from "../../dashboard/requestFields.ts";
import { encodeSelections } from "../../filters/selections.ts";
import { writeLocations } from "../../location/Locations.ts";
import { renewProperties } from "../../widgets/mergeAnswer.ts";
import {
  type DashboardCopy,
  describeSession,
  parametersOf,
  selectionsOf,
  statesOf,
} from "../copies/DashboardCopy.ts";
import { fetchFiles } from "../copies/embedFiles.ts";
import { fetchPicture } from "../copies/fetchPicture.ts";
import { entriesOf, putEntry } from "../store/folders.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";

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
    const answer = readDashboard(
      await app.connection.requestData(fieldsFor(app, copy), { signal }),
    );
    const { data } = answer.ok ? answer : { data: null };
    if (!data?.widgets?.length || data.errorMessage) return false;
    await keep(app, store, id, copy, data);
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

/** Asks for all widgets of this dashboard, as its user had left it. */
function fieldsFor(app: App, copy: DashboardCopy): RequestFields {
  return {
    resource: "dashboard",
    action: "update",
    subAction: "offlineSync",
    ...clientFields(app, false),
    id: copy.id,
    widgetIds: JSON.stringify(copy.widgets?.map(({ id }) => id) ?? []),
    ...stateFields(statesOf(copy) ?? []),
    widgets: encodeParameters(parametersOf(copy)),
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
): Promise<void> {
  const [{ imageUrl, pictures }, kept] = await Promise.all([
    fetchPicture(app, answer.imageUrl),
    fetchFiles(app, answer, readMap(readText)(copy.files)),
  ]);
  const session = describeSession(app);
  const savedAt = readText(session.savedAt);
  const fresh = {
    ...copy,
    ...answer,
    ...kept,
    preferences: { ...copy.preferences, ...answer.preferences },
    widgets: renewWidgets(copy.widgets ?? [], answer.widgets ?? []),
    imageUrl: imageUrl || copy.imageUrl,
    ...session,
  };
  await store.revise((folders) => {
    const entry = entriesOf(folders).find(({ internalId }) => internalId === id);
    const folder = folders.find(({ folderData }) => entry && folderData.includes(entry));
    // It was deleted meanwhile.
    if (!entry || !folder) return undefined;
    const renewed = { ...entry, ...(imageUrl && { imageUrl }), ...(savedAt && { savedAt }) };
    return {
      folders: putEntry(folders, folder.internalId, renewed),
      dashboards: new Map([[id, fresh]]),
      pictures,
    };
  });
}

/** Widgets that the answer leaves out, or brings without data, stay as they were. */
function renewWidgets(
  kept: readonly JsonObject[],
  sent: readonly JsonObject[],
): readonly JsonObject[] {
  const before = new Map(kept.map((widget) => [widget.id, widget]));
  const fresh = new Map(sent.map((each) => [each.id, renew(before.get(each.id), each)]));
  const known = new Set(kept.map(({ id }) => id));
  return [
    ...kept.map((widget) => {
      const renewed = fresh.get(widget.id);
      return renewed && (renewed.isLoaded !== false || !widget.isLoaded) ? renewed : widget;
    }),
    ...[...fresh.values()].filter(({ id }) => !known.has(id)),
  ];
}

function renew(before: JsonObject = {}, sent: JsonObject): JsonObject {
  const properties = renewProperties(before, sent);
  return { ...sent, properties, chartDirty: false, gridDirty: false };
}
