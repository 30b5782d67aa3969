import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readMap, readText } from "../../../shared/core/readers.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import type { App } from "../../app/App.ts";
import { Widget } from "../../widgets/Widget.ts";
import { WidgetParameters } from "../../widgets/WidgetParameters.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";
import {
  collectSessionFields,
  type DashboardCopy,
  describeForeignOrigin,
  widgetParametersOf,
} from "../copies/DashboardCopy.ts";
import { fetchFiles } from "../copies/embedFiles.ts";
import { fetchThumbnail } from "../copies/fetchThumbnail.ts";
import { addOrReplaceEntry, entriesOf } from "../store/folders.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { omitRemovedWidgets } from "./omitRemovedWidgets.ts";
import { type CopyAnswers, requestCurrentFigures } from "./requestCurrentFigures.ts";
import { updateWidgets } from "./updateWidgets.ts";

/**
 * The result of a sync. "full" means that the device has no space for the new figures. `refusal` is the
 * server's reason, or an empty text.
 */
type Outcome = "done" | "full" | { readonly refusal: string };

/** The dashboard on the device keeps its old figures, and there is no message from the server. */
const FAILED: Outcome = { refusal: "" };

/** Loads the current figures of a dashboard on the device, and stores them. */
export async function syncCopy(
  app: App,
  store: OfflineStore,
  id: string,
  signal: AbortSignal,
): Promise<Outcome> {
  try {
    const copy = await store.readDashboard(id);
    if (!copy) return FAILED;
    const foreignOrigin = describeForeignOrigin(app, copy);
    if (foreignOrigin) {
      return { refusal: `${app.texts.IDS_ST_USERDATA_SERVER}: ${escapeMarkup(foreignOrigin)}` };
    }
    const answers = await requestCurrentFigures(app, copy, signal);
    if (!answers.ok) return answers.reason === "server" ? { refusal: answers.message } : FAILED;
    const { hasOldFigures, changeFolders } = await createCopyUpdate(app, id, copy, answers);
    if (signal.aborted) return FAILED;
    return await store.updateFolders(changeFolders).then(
      () => (hasOldFigures ? FAILED : "done"),
      (error: unknown) => {
        log.error("The new figures of an offline dashboard could not be kept", error);
        return "full";
      },
    );
  } catch (error) {
    log.error("An offline dashboard could not be synced", error);
    return FAILED;
  }
}

/**
 * Returns a function for `updateFolders` that stores the dashboard with its new figures. `hasOldFigures` is
 * true if some widgets keep their old figures.
 */
async function createCopyUpdate(
  app: App,
  id: string,
  copy: DashboardCopy,
  { currentModes, otherModes }: CopyAnswers,
) {
  const parameters = new WidgetParameters(widgetParametersOf(copy));
  const description = {
    ...copy,
    ...currentModes,
    preferences: { ...copy.preferences, ...currentModes.preferences },
  };
  const answered = currentModes.widgets ?? [];
  const before = omitRemovedWidgets(copy.widgets ?? [], description, [...answered, ...otherModes]);
  const widgets = updateWidgets(before, answered, otherModes, parameters);
  const entries = parameters.toList().map((entry) => [entry.id, entry]);
  const session = collectSessionFields(app);
  // The date of a stored dashboard is that of its oldest figures. If a widget gets no new figures, the old
  // date stays.
  const hasOldFigures = before.some((widget) => canBeOutdated(widget) && widgets.includes(widget));
  const savedAt = readText(hasOldFigures ? copy.savedAt : session.savedAt);
  const updatedCopy = {
    ...description,
    widgets,
    appliedParameters: {
      ...toObject(copy.appliedParameters),
      widgets: Object.fromEntries(entries),
    },
    ...session,
    savedAt,
  };
  const [{ imageUrl, images }, files] = await Promise.all([
    fetchThumbnail(app, currentModes.imageUrl),
    fetchFiles(app, updatedCopy, readMap(readText)(copy.files)),
  ]);
  // If the new image could not be loaded, keep the old address, because the device still has the image for
  // it.
  const image = images.size > 0 ? { imageUrl } : {};
  const changeFolders: Parameters<OfflineStore["updateFolders"]>[0] = (folders) => {
    const entry = entriesOf(folders).find(({ internalId }) => internalId === id);
    const folder = folders.find(({ folderData }) => entry && folderData.includes(entry));
    // The user has deleted the dashboard from the device during the sync.
    if (!entry || !folder) return undefined;
    // Another browser tab has stored a newer version of this dashboard during the sync.
    if ((entry.savedAt ?? "") > (readText(copy.savedAt) ?? "")) return undefined;
    const updatedEntry = { ...entry, ...image, ...(savedAt && { savedAt }) };
    const dashboard = { ...updatedCopy, ...files, imageUrl: copy.imageUrl, ...image };
    return {
      folders: addOrReplaceEntry(folders, folder.internalId, updatedEntry),
      dashboards: new Map([[id, dashboard]]),
      images,
    };
  };
  return { hasOldFigures, changeFolders };
}

/** Texts and images have no figures, and therefore never become outdated. */
function canBeOutdated(storedWidget: JsonObject): boolean {
  const widget = new Widget(storedWidget);
  return widget.isLoaded && !widgetTypeOf(widget).showsNoFigures;
}
