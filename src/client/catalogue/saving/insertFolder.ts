import type { Entry } from "../entries/entries.ts";

/** Inserts a new folder into a list. The folders come first, sorted by name. */
export function insertFolder(entries: readonly Entry[], folder: Entry): readonly Entry[] {
  const name = folder.name.toLowerCase();
  const index = entries.findIndex((each) => !each.isFolder || each.name.toLowerCase() >= name);
  return entries.toSpliced(index < 0 ? entries.length : index, 0, folder);
}
