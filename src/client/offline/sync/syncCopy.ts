import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readMap, readText } from "../../../shared/core/readers.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import type { App } from "../../app/App.ts";
import { Widget } from "../../widgets/Widget.ts";
import { WidgetParameters } from "../../widgets/WidgetParameters.ts";
import { typeOf } from "../../widgets/widgetTypes.ts";
import {
  type DashboardCopy,
  describeSession,
  findElsewhere,
  parametersOf,
} from "../copies/DashboardCopy.ts";
import { fetchFiles } from "../copies/embedFiles.ts";
import { fetchPicture } from "../copies/fetchPicture.ts";
import { entriesOf, putEntry } from "../store/folders.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { askForCopy, type CopyAnswers } from "./askForCopy.ts";
import { renewWidgets } from "./renewWidgets.ts";
import { withoutRemoved } from "./withoutRemoved.ts";

/** The device had no room for the new figures, or the copy keeps its old ones for another reason. */
type Outcome = "done" | "full" | { readonly refusal: string };

/** The server has said nothing about it. */
const FAILED: Outcome = { refusal: "" };

/** Fetches the present figures of a kept dashboard, and keeps them. */
export async function syncCopy(
  app: App,
  store: OfflineStore,
  id: string,
  signal: AbortSignal,
): Promise<Outcome> {
  try {
    const copy = await store.readDashboard(id);
    if (!copy) return FAILED;
    const elsewhere = findElsewhere(app, copy);
    if (elsewhere) {
      return { refusal: `${app.texts.IDS_ST_USERDATA_SERVER}: ${escapeMarkup(elsewhere)}` };
    }
    const answers = await askForCopy(app, copy, signal);
    if (!answers.ok) return answers.reason === "server" ? { refusal: answers.message } : FAILED;
    const { hasOld, revise } = await renew(app, id, copy, answers);
    if (signal.aborted) return FAILED;
    return await store.revise(revise).then(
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

/** Gives what puts the answers into the place of the old figures, of which they may leave out some. */
async function renew(app: App, id: string, copy: DashboardCopy, { shown, turned }: CopyAnswers) {
  const parameters = new WidgetParameters(parametersOf(copy));
  const description = {
    ...copy,
    ...shown,
    preferences: { ...copy.preferences, ...shown.preferences },
  };
  const told = shown.widgets ?? [];
  const before = withoutRemoved(copy.widgets ?? [], description, [...told, ...turned]);
  const widgets = renewWidgets(before, told, turned, parameters);
  const entries = parameters.toList().map((entry) => [entry.id, entry]);
  const session = describeSession(app);
  // A copy is as old as the oldest of its figures.
  const hasOld = before.some((widget) => canAge(widget) && widgets.includes(widget));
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
    fetchPicture(app, shown.imageUrl),
    fetchFiles(app, fresh, readMap(readText)(copy.files)),
  ]);
  // Under the old address, there is a picture until the new one has come.
  const image = pictures.size > 0 ? { imageUrl } : {};
  const revise: Parameters<OfflineStore["revise"]>[0] = (folders) => {
    const entry = entriesOf(folders).find(({ internalId }) => internalId === id);
    const folder = folders.find(({ folderData }) => entry && folderData.includes(entry));
    // It was deleted meanwhile.
    if (!entry || !folder) return undefined;
    // Another tab has saved something newer in its place.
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

/** Texts and pictures don't age. */
function canAge(given: JsonObject): boolean {
  const widget = new Widget(given);
  return widget.isLoaded && !typeOf(widget).isSelfContained;
}
