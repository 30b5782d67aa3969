import type { Entry } from "../entries/entries.ts";

/** Puts a new folder among the others of a list, which stand in order before the dashboards. */
export function addFolder(entries: readonly Entry[], folder: Entry): readonly Entry[] {
  const name = folder.name.toLowerCase();
  const index = entries.findIndex((each) => !each.isFolder || each.name.toLowerCase() >= name);
  return entries.toSpliced(index < 0 ? entries.length : index, 0, folder);
}
