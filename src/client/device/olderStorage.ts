import { promisifyRequest } from "idb-keyval";
import { log } from "../../shared/core/log.ts";
import { ownPath } from "./ownPath.ts";

/** The client at the root of a host sets it: what is named after no path is its own. */
const ROOT_KEY = "orvane-root";

/**
 * The texts of earlier clients, which named nothing after their path; undefined where they can't be
 * this one's. They may belong to several clients, so they are only read.
 */
export function findOlderTexts(): Pick<Storage, "getItem"> | undefined {
  try {
    if (ownPath() !== "") return localStorage.getItem(ROOT_KEY) ? undefined : localStorage;
    localStorage.setItem(ROOT_KEY, "true");
  } catch (error) {
    log.debug("The browser keeps no texts for this page", error);
  }
  return undefined;
}

/** The same for the database, which builds until 26 December 2026 named so. */
export async function readOlderValues(): Promise<ReadonlyMap<string, unknown>> {
  const database = findOlderTexts() && (await openExisting("orvane"));
  if (!database) return new Map();
  try {
    const values = database.transaction("values").objectStore("values");
    const [names, kept] = await Promise.all([
      promisifyRequest(values.getAllKeys()),
      promisifyRequest(values.getAll()),
    ]);
    return new Map(names.map((name, index) => [String(name), kept[index]]));
  } finally {
    database.close();
  }
}

/** Undefined where there is none, which stays so. */
function openExisting(name: string): Promise<IDBDatabase | undefined> {
  return new Promise((resolve) => {
    const request = indexedDB.open(name);
    request.onupgradeneeded = () => request.transaction?.abort();
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => resolve(undefined);
  });
}
