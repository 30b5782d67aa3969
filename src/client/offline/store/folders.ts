import type { JsonObject } from "../../../shared/core/json.ts";
import { readList, readObject, readText, readTextOrNumber } from "../../../shared/core/readers.ts";

/** A dashboard in a folder on this device. Its content is stored separately, under its `internalId`. */
export interface OfflineEntry {
  readonly internalId: string;
  readonly savedName: string;
  /** The address of the image at the server, under which the device also stores the image. */
  readonly imageUrl?: string;
  readonly preferences?: JsonObject;
  /** When the figures of the dashboard were loaded. */
  readonly savedAt?: string;
}

export interface OfflineFolder {
  readonly internalId: string;
  readonly folderName: string;
  readonly folderData: readonly OfflineEntry[];
}

type Folders = readonly OfflineFolder[];

/** Reads the list of folders. Leaves out folders and dashboards that can't be read. */
export const readFolders = readList(
  readObject<OfflineFolder>(
    {
      internalId: readText,
      folderName: readTextOrNumber,
      folderData: readList(
        readObject<OfflineEntry>(
          {
            internalId: readText,
            savedName: readTextOrNumber,
            imageUrl: readText,
            savedAt: readText,
            preferences: (data) => (data ?? undefined) as JsonObject | undefined,
          },
          "internalId",
          "savedName",
        ),
      ),
    },
    "internalId",
    "folderName",
    "folderData",
  ),
);

export function entriesOf(folders: Folders): readonly OfflineEntry[] {
  return folders.flatMap(({ folderData }) => folderData);
}

/** Adds a dashboard at the end of a folder, or replaces the one with the same id. */
export function addOrReplaceEntry(
  folders: Folders,
  folderId: string,
  entry: OfflineEntry,
): Folders {
  return updateFolderEntries(folders, folderId, (entries) => {
    const index = entries.findIndex(({ internalId }) => internalId === entry.internalId);
    return index < 0 ? [...entries, entry] : entries.with(index, entry);
  });
}

export function removeEntries(folders: Folders, ids: ReadonlySet<string>): Folders {
  return folders.map((folder) => ({
    ...folder,
    folderData: folder.folderData.filter(({ internalId }) => !ids.has(internalId)),
  }));
}

/**
 * Moves dashboards to the end of another folder. If that folder already contains a dashboard of the same
 * name, the moved one stays in its folder.
 */
export function moveEntries(folders: Folders, ids: ReadonlySet<string>, targetId: string): Folders {
  const target = folders.find(({ internalId }) => internalId === targetId);
  if (!target) return folders;
  const names = new Set(target.folderData.map(({ savedName }) => savedName));
  const moved: OfflineEntry[] = [];
  for (const entry of entriesOf(folders.filter((folder) => folder !== target))) {
    if (!ids.has(entry.internalId) || names.has(entry.savedName)) continue;
    names.add(entry.savedName);
    moved.push(entry);
  }
  const without = removeEntries(folders, new Set(moved.map(({ internalId }) => internalId)));
  return updateFolderEntries(without, targetId, (entries) => [...entries, ...moved]);
}

function updateFolderEntries(
  folders: Folders,
  id: string,
  change: (entries: readonly OfflineEntry[]) => readonly OfflineEntry[],
): Folders {
  return folders.map((folder) =>
    folder.internalId === id ? { ...folder, folderData: change(folder.folderData) } : folder,
  );
}
