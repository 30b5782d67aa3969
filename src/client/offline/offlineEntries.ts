import { readDateTime } from "../../shared/core/readers.ts";
import { formatDateTime } from "../../shared/text/dateFormats.ts";
import type { Entry } from "../catalogue/entries/entries.ts";
import type { OfflineFolder } from "./store/folders.ts";
import type { OfflineStore } from "./store/OfflineStore.ts";

/** The fields that are the same for all folders and dashboards on the device. */
const COMMON_FIELDS: Omit<Entry, "id" | "name" | "isFolder"> = {
  path: "",
  type: "offline",
  categoryId: undefined,
  isFavorite: false,
  isHome: false,
  lastAccessed: 0,
  image: undefined,
  badge: undefined,
};

export function foldersToEntries(folders: readonly OfflineFolder[]): readonly Entry[] {
  return folders.map(({ folderName: name, internalId: id }) => ({
    ...COMMON_FIELDS,
    id,
    name,
    isFolder: true,
  }));
}

/**
 * Returns the dashboards in a folder for a list. Reads their images, but not their figures, which would take
 * longer.
 */
export function readFolderEntries(
  store: OfflineStore,
  { folderData }: OfflineFolder,
): Promise<readonly Entry[]> {
  return Promise.all(
    folderData.map(async ({ savedName: name, internalId: id, imageUrl, savedAt }) => ({
      ...COMMON_FIELDS,
      id,
      name,
      isFolder: false,
      note: formatSavedAt(readDateTime(savedAt)),
      image: imageUrl ? await store.readImage(imageUrl) : undefined,
    })),
  );
}

function formatSavedAt(savedAt: Date | undefined): string | undefined {
  return savedAt && formatDateTime(savedAt);
}
