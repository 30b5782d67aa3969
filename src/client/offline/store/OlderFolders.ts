import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import { RecordStore, type TextStorage } from "../../../shared/core/RecordStore.ts";
import { readText, readTextOrNumber } from "../../../shared/core/readers.ts";
import { entriesOf, type OfflineEntry, type OfflineFolder } from "./folders.ts";
import type { FoldersUpdate } from "./OfflineStore.ts";

interface OlderDashboard {
  readonly entry: OfflineEntry;
  readonly dashboard: JsonObject;
}

/**
 * Reads the folders that older versions of the client have stored in `localStorage`. These contain complete
 * dashboards. Entries that only list the name of a dashboard are ignored.
 */
export class OlderFolders {
  readonly #folders: RecordStore;
  readonly #images: RecordStore;

  constructor(texts: TextStorage) {
    this.#folders = new RecordStore(texts, "offlineFoldersStoreKey");
    this.#images = new RecordStore(texts, "offlineBadgeStoreKey");
  }

  get isEmpty(): boolean {
    return this.#folders.readAll().length === 0 && this.#images.readAll().length === 0;
  }

  /**
   * Adds the folders that older versions of the client have stored. Their dashboards replace current ones
   * with the same id, unless this version has saved these.
   */
  mergeInto(folders: readonly OfflineFolder[]): FoldersUpdate {
    const known = new Map(entriesOf(folders).map((entry) => [entry.internalId, entry]));
    const dashboards = new Map<string, JsonObject>();
    const result = [...folders];
    for (const { recordId, saved } of this.#folders.readAll()) {
      const { internalId, folderName, folderData } = saved as JsonObject;
      const storedDashboards = Array.isArray(folderData) ? folderData : [];
      const newer = readOlderDashboards(storedDashboards, recordId).filter(
        ({ entry }) => !known.get(entry.internalId)?.savedAt,
      );
      for (const { entry, dashboard } of newer) dashboards.set(entry.internalId, dashboard);
      const added = newer.filter(({ entry }) => !known.has(entry.internalId));
      // Don't create a new id. Two browser tabs may add the same folder at the same time, and must use the
      // same id for it.
      const id = readText(internalId) || recordId;
      const index = result.findIndex((folder) => folder.internalId === id);
      const folder = result[index] ?? {
        internalId: id,
        folderName: readTextOrNumber(folderName) ?? "",
        folderData: [],
      };
      if (added.length === 0 && storedDashboards.length > 0) continue;
      const entries = [...folder.folderData, ...added.map(({ entry }) => entry)];
      result.splice(index < 0 ? result.length : index, 1, { ...folder, folderData: entries });
    }
    return { folders: result, dashboards, images: this.#readImagesByAddress() };
  }

  clear(): void {
    this.#folders.clear();
    this.#images.clear();
  }

  #readImagesByAddress(): ReadonlyMap<string, string> {
    return new Map(
      this.#images.readAll().flatMap(({ saved }) => {
        const { imageUrl, encodedBadgeData } = saved as JsonObject;
        const [address, image] = [readText(imageUrl), readText(encodedBadgeData)];
        return address && image ? [[address, image] as const] : [];
      }),
    );
  }
}

const HTML_ENTITIES = new Map([
  ["&amp;", "&"],
  ["&gt;", ">"],
  ["&lt;", "<"],
  ["&quot;", '"'],
]);

/** Older versions of the client stored the names of dashboards as HTML, such as "P&amp;L". */
function decodeEntities(name: string | undefined): string | undefined {
  return name?.replace(/&\w+;/g, (entity) => HTML_ENTITIES.get(entity) ?? entity);
}

function readOlderDashboards(
  storedDashboards: readonly unknown[],
  recordId: string,
): OlderDashboard[] {
  return storedDashboards.flatMap((dashboard, index) => {
    if (!isObject(dashboard) || !Array.isArray(dashboard.widgets)) return [];
    const internalId = readText(dashboard.internalId) || `${recordId}-${index}`;
    const savedName =
      decodeEntities(readTextOrNumber(dashboard.savedName)) ??
      readTextOrNumber(dashboard.name) ??
      "";
    const imageUrl = readText(dashboard.imageUrl);
    const entry = { internalId, savedName, ...(imageUrl && { imageUrl }) };
    return [{ entry, dashboard: { ...dashboard, internalId } }];
  });
}
