import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readText } from "../../../shared/core/readers.ts";
import { uuid } from "../../../shared/core/uuid.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { DashboardResponse } from "../../dashboard/DashboardResponse.ts";
import { isDashboardFilter } from "../../filters/selections.ts";
import { buildCopy, type DashboardCopy } from "../copies/DashboardCopy.ts";
import { fetchFiles } from "../copies/embedFiles.ts";
import { fetchThumbnail, type Thumbnail } from "../copies/fetchThumbnail.ts";
import { addOrReplaceEntry } from "../store/folders.ts";
import type { FoldersUpdate, OfflineStore } from "../store/OfflineStore.ts";
import { loadMissingData } from "./loadMissingData.ts";

interface CopyTarget {
  readonly folderId: string;
  readonly savedName: string;
  /** The id of an existing copy that the user has agreed to replace. */
  readonly replacedId?: string;
}

type Outcome = { readonly isDone: true } | { readonly takenBy: string } | { readonly isGone: true };

/**
 * Saves the open dashboard in a folder on this device. Returns false if this fails, or if the user cancels.
 */
export async function saveCopy(
  app: App,
  store: OfflineStore,
  dashboard: Dashboard,
  target: CopyTarget,
): Promise<boolean> {
  const { mask, messages, texts } = app;
  try {
    const result = await mask.runCancellable(
      (cancelSignal) => makeCopy(app, dashboard, cancelSignal),
      texts.LOADING,
    );
    if (result) return await confirmAndSave(app, store, target, result.copy, result.thumbnail);
    // The user has left the dashboard before all its data had loaded. After a logout, the next user must not
    // get this message.
    if (dashboard.closed.aborted && !app.closed.aborted)
      void messages.alert("", texts.DASHBOARD_SAVED_FAILURE);
    return false;
  } catch (error) {
    log.error("The dashboard could not be kept", error);
    void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
    return false;
  }
}

/**
 * Returns undefined if the user has cancelled. Also returns undefined if something could not be loaded, and
 * then shows an error message.
 */
async function makeCopy(app: App, dashboard: Dashboard, cancelSignal: AbortSignal) {
  const answer = await loadMissingData(app, dashboard, cancelSignal);
  if (cancelSignal.aborted) return undefined;
  if (!answer.ok) {
    app.connection.showFailure(answer);
    return undefined;
  }
  const dashboardInfo = await fetchNotes(dashboard, answer.data);
  // Servers list only some members of a long selection. The copy on the device needs all of them, because a
  // later sync no longer has this dashboard's handle to request the others.
  const filters = await dashboard.loadCompleteFilters(dashboard.filters.filter(isDashboardFilter));
  if (!dashboardInfo || !filters) return undefined;
  const copy = buildCopy(app, dashboard, { ...answer.data, dashboardInfo }, filters);
  const address = answer.data.imageUrl ?? dashboard.description.imageUrl;
  const [thumbnail, files] = await Promise.all([
    fetchThumbnail(app, address, cancelSignal),
    fetchFiles(app, copy, {}, cancelSignal),
  ]);
  return { copy: { ...copy, ...files }, thumbnail };
}

/**
 * If the user has saved the dashboard under another name, the answer still contains the notes about the
 * original dashboard. Then, load the notes about the new one.
 */
async function fetchNotes(
  { interaction: { knowledge }, isSavedAsCopy }: Dashboard,
  { dashboardInfo }: DashboardResponse,
): Promise<JsonObject | undefined> {
  if (!isSavedAsCopy) return toObject(dashboardInfo);
  return knowledge.allowedTabs.includes("dashboardInfoTab")
    ? knowledge.dashboardInformation.fetchFromServer()
    : {};
}

async function confirmAndSave(
  app: App,
  store: OfflineStore,
  target: CopyTarget,
  copy: DashboardCopy,
  thumbnail: Thumbnail,
): Promise<boolean> {
  const { messages, texts } = app;
  const outcome = await saveUnlessTaken(store, target, copy, thumbnail);
  if ("isDone" in outcome) {
    void app.device.store.requestPersistence();
    return true;
  }
  if ("isGone" in outcome) {
    void messages.alert("", texts.OFFLINE_FOLDER_GONE);
    return false;
  }
  if (!(await messages.confirm("", texts.OFFLINE_NAME_OVERWRITE))) return false;
  return confirmAndSave(app, store, { ...target, replacedId: outcome.takenBy }, copy, thumbnail);
}

/**
 * Stores the dashboard, unless its name is taken. Checks this in the stored folder, because another browser
 * tab may have used the name since the user opened the folder.
 */
async function saveUnlessTaken(
  store: OfflineStore,
  { folderId, savedName, replacedId }: CopyTarget,
  copy: DashboardCopy,
  { imageUrl, images }: Thumbnail,
): Promise<Outcome> {
  let outcome: Outcome = { isDone: true };
  await store.updateFolders((folders): FoldersUpdate | undefined => {
    const folder = folders.find((each) => each.internalId === folderId);
    const namesake = folder?.folderData.find((entry) => entry.savedName === savedName);
    if (!folder || (namesake && namesake.internalId !== replacedId)) {
      outcome = namesake ? { takenBy: namesake.internalId } : { isGone: true };
      return undefined;
    }
    const internalId = namesake?.internalId ?? uuid();
    const preferences = pickPreferences(copy);
    const savedAt = readText(copy.savedAt);
    const entry = { savedName, imageUrl, internalId, preferences, ...(savedAt && { savedAt }) };
    return {
      folders: addOrReplaceEntry(folders, folderId, entry),
      dashboards: new Map([[internalId, { ...copy, internalId, imageUrl }]]),
      images,
    };
  });
  return outcome;
}

function pickPreferences({ preferences = {} }: DashboardResponse): JsonObject {
  const { layoutMode, breakpointConfigs } = preferences;
  return { layoutMode, breakpointConfigs };
}
