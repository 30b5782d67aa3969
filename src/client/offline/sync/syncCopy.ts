import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readMap, readText } from "../../../shared/core/readers.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import type { App } from "../../app/App.ts";
import { Widget } from "../../widgets/Widget.ts";
import { WidgetParameters } from "../../widgets/WidgetParameters.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";
import {
  type DashboardCopy,
  describeForeignOrigin,
  describeSession,
  parametersOf,
} from "../copies/DashboardCopy.ts";
import { fetchFiles } from "../copies/embedFiles.ts";
import { fetchThumbnail } from "../copies/fetchThumbnail.ts";
import { entriesOf, putEntry } from "../store/folders.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { type CopyAnswers, requestCurrentFigures } from "./requestCurrentFigures.ts";
import { updateWidgets } from "./updateWidgets.ts";
import { withoutRemoved } from "./withoutRemoved.ts";

/**
 * "full" means that the device has no space for the new figures. `refusal` is the server's reason, or empty.
 */
type Outcome = "done" | "full" | { readonly refusal: string };

/** The copy keeps its old figures, and there is no message from the server. */
const FAILED: Outcome = { refusal: "" };

/** Loads the current figures of a copy and stores them. */
export async function syncCopy(
  app: App,
  store: OfflineStore,
  id: string,
  signal: AbortSignal,
): Promise<Outcome> {
  try {
    const copy = await store.readDashboard(id);
    if (!copy) return FAILED;
    const elsewhere = describeForeignOrigin(app, copy);
    if (elsewhere) {
      return { refusal: `${app.texts.IDS_ST_USERDATA_SERVER}: ${escapeMarkup(elsewhere)}` };
    }
    const answers = await requestCurrentFigures(app, copy, signal);
    if (!answers.ok) return answers.reason === "server" ? { refusal: answers.message } : FAILED;
    const { hasOld, revise } = await prepareUpdate(app, id, copy, answers);
    if (signal.aborted) return FAILED;
    return await store.updateFolders(revise).then(
      () => (hasOld ? FAILED : "done"),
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
 * Returns a function for `updateFolders` that stores the new figures. `hasOldFigures` is true if some widgets
 * keep their old ones.
 */
async function prepareUpdate(
  app: App,
  id: string,
  copy: DashboardCopy,
  { shown, turned }: CopyAnswers,
) {
  const parameters = new WidgetParameters(parametersOf(copy));
  const description = {
    ...copy,
    ...shown,
    preferences: { ...copy.preferences, ...shown.preferences },
  };
  const told = shown.widgets ?? [];
  const before = withoutRemoved(copy.widgets ?? [], description, [...told, ...turned]);
  const widgets = updateWidgets(before, told, turned, parameters);
  const entries = parameters.toList().map((entry) => [entry.id, entry]);
  const session = describeSession(app);
  // The date of a copy is the date of its oldest figures.
  const hasOld = before.some((widget) => canBeOutdated(widget) && widgets.includes(widget));
  const savedAt = readText(hasOld ? copy.savedAt : session.savedAt);
  const fresh = {
    ...description,
    widgets,
    appliedParameters: {
      ...toObject(copy.appliedParameters),
      widgets: Object.fromEntries(entries),
    },
    ...session,
    savedAt,
  };
  const [{ imageUrl, pictures }, files] = await Promise.all([
    fetchThumbnail(app, shown.imageUrl),
    fetchFiles(app, fresh, readMap(readText)(copy.files)),
  ]);
  // If the new image could not be loaded, keep the old address. The device has the image for it.
  const image = pictures.size > 0 ? { imageUrl } : {};
  const revise: Parameters<OfflineStore["updateFolders"]>[0] = (folders) => {
    const entry = entriesOf(folders).find(({ internalId }) => internalId === id);
    const folder = folders.find(({ folderData }) => entry && folderData.includes(entry));
    // The copy has been deleted meanwhile.
    if (!entry || !folder) return undefined;
    // Another tab has saved a newer copy under the same name.
    if ((entry.savedAt ?? "") > (readText(copy.savedAt) ?? "")) return undefined;
    const renewed = { ...entry, ...image, ...(savedAt && { savedAt }) };
    const dashboard = { ...fresh, ...files, imageUrl: copy.imageUrl, ...image };
    return {
      folders: putEntry(folders, folder.internalId, renewed),
      dashboards: new Map([[id, dashboard]]),
      pictures,
    };
  };
  return { hasOld, revise };
}

/** Texts and images don't become outdated. */
function canBeOutdated(given: JsonObject): boolean {
  const widget = new Widget(given);
  return widget.isLoaded && !widgetTypeOf(widget).isSelfContained;
}
