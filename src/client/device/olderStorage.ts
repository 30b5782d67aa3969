import { promisifyRequest } from "idb-keyval";
import { within } from "../../shared/core/inTime.ts";
import { log } from "../../shared/core/log.ts";
import { ownPath } from "./ownPath.ts";

/** The client at the root of a host sets it: what is named after no path is its own. */
const ROOT_KEY = "orvane-root";
/** Clients of all times have written one of them, if anything that is worth keeping. */
const WRITTEN = ["serverURL", "offline-folders"];
/** Another app's own pages may keep its database from opening for as long as they are there. */
const OPENING_PATIENCE_MS = 5000;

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

/**
 * The same for the database. Builds until 26 December 2026 named it so; the one of an earlier client is
 * known by what is in it.
 */
export async function readOlderValues(): Promise<ReadonlyMap<string, unknown>> {
  const path = ownPath();
  if (path !== "" && !findOlderTexts()) return new Map();
  const present = (await indexedDB.databases?.()) ?? [];
  const names = new Set(["orvane", ...present.map(({ name = "" }) => name)]);
  for (const name of names) {
    const isOfPresentClient = name === `orvane${path}` || name.startsWith("orvane/");
    const values = isOfPresentClient ? undefined : await readValues(name);
    if (values) return values;
  }
  return new Map();
}

/** Undefined where no client has written them. */
async function readValues(name: string): Promise<ReadonlyMap<string, unknown> | undefined> {
  const opening = openExisting(name);
  const database = await within(OPENING_PATIENCE_MS, opening);
  if (!database) {
    void opening.then((late) => late?.close());
    return undefined;
  }
  try {
    for (const part of database.objectStoreNames) {
      const values = database.transaction(part).objectStore(part);
      const keys = (await promisifyRequest(values.getAllKeys())).map(String);
      if (!WRITTEN.some((key) => keys.includes(key))) continue;
      const kept = await promisifyRequest(values.getAll());
      return new Map(keys.map((key, index) => [key, kept[index]]));
    }
    return undefined;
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
