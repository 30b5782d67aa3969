import { formatPath, parentPathOf } from "../paths.ts";
import type { Entry } from "./entries.ts";

/**
 * If several dashboards have the same name, adds the names of their folders. Otherwise, users could not
 * distinguish a copy from its original.
 */
export function addFolderToDuplicateNames(entries: readonly Entry[]): readonly Entry[] {
  const dashboards = entries.filter(({ isFolder }) => !isFolder);
  const foldersByName = new Map<string, Set<string>>();
  for (const entry of dashboards) {
    const name = normalizeName(entry);
    const folders = foldersByName.get(name) ?? new Set();
    foldersByName.set(name, folders.add(parentPathOf(entry.path)));
  }
  if (foldersByName.size === dashboards.length) return entries;
  return entries.map((entry) => {
    const count = entry.isFolder ? 0 : (foldersByName.get(normalizeName(entry))?.size ?? 0);
    return count > 1 ? { ...entry, note: formatPath(parentPathOf(entry.path)) } : entry;
  });
}

/** Users don't see the difference between names that differ only in case, or in spaces at their ends. */
const normalizeName = ({ name }: Entry) => name.trim().toLowerCase();
