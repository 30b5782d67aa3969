import { describePath, parentOf } from "../paths.ts";
import type { Entry } from "./entries.ts";

/**
 * If several dashboards have the same name, adds their folders as notes. Otherwise, users could not
 * distinguish a copy from its original.
 */
export function addFolderNotes(entries: readonly Entry[]): readonly Entry[] {
  const dashboards = entries.filter(({ isFolder }) => !isFolder);
  const foldersOf = new Map<string, Set<string>>();
  for (const entry of dashboards) {
    const name = comparedName(entry);
    const folders = foldersOf.get(name) ?? new Set();
    foldersOf.set(name, folders.add(parentOf(entry.path)));
  }
  if (foldersOf.size === dashboards.length) return entries;
  return entries.map((entry) => {
    const count = entry.isFolder ? 0 : (foldersOf.get(comparedName(entry))?.size ?? 0);
    return count > 1 ? { ...entry, note: describePath(parentOf(entry.path)) } : entry;
  });
}

/** Names that differ only in case or in spaces at their ends look the same to users. */
const comparedName = ({ name }: Entry) => name.trim().toLowerCase();
