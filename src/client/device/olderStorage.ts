import { promisifyRequest } from "idb-keyval";
import { log } from "../../shared/core/log.ts";
import { waitAtMost } from "../../shared/core/withTimeout.ts";
import { clientBasePath } from "./clientBasePath.ts";

/**
 * A client at the root of the host stores this key. It means that all values without a path in their name
 * belong to that client.
 */
const ROOT_KEY = "orvane-root";
/** Every older client that has stored anything important has stored at least one of these values. */
const KNOWN_KEYS = ["serverURL", "offline-folders"];
/**
 * The client doesn't wait longer for a database to open. That of another app may stay locked while the app's
 * pages are open.
 */
const OPENING_TIMEOUT_MS = 5000;

/**
 * Returns the texts that older versions have stored, without a path in their names. Undefined if they belong
 * to another client. Several clients may share them, so they are never changed.
 */
export function findOlderTextStorage(): Pick<Storage, "getItem"> | undefined {
  try {
    if (clientBasePath() !== "") return localStorage.getItem(ROOT_KEY) ? undefined : localStorage;
    localStorage.setItem(ROOT_KEY, "true");
  } catch (error) {
    log.debug("The browser keeps no texts for this page", error);
  }
  return undefined;
}

/**
 * Returns the values that older versions have stored in a database. Builds until 26 December 2026 called it
 * `orvane`. Even older ones used other names, so the database is recognised by its contents.
 */
export async function readOlderDatabase(): Promise<ReadonlyMap<string, unknown>> {
  const path = clientBasePath();
  if (path !== "" && !findOlderTextStorage()) return new Map();
  const databases = (await indexedDB.databases?.()) ?? [];
  const names = new Set(["orvane", ...databases.map(({ name = "" }) => name)]);
  for (const name of names) {
    const isCurrentDatabase = name === `orvane${path}` || name.startsWith("orvane/");
    const values = isCurrentDatabase ? undefined : await readClientValues(name);
    if (values) return values;
  }
  return new Map();
}

/** Returns undefined if the database doesn't belong to a client. */
async function readClientValues(name: string): Promise<ReadonlyMap<string, unknown> | undefined> {
  const opening = openExistingDatabase(name);
  const database = await waitAtMost(OPENING_TIMEOUT_MS, opening);
  if (!database) {
    void opening.then((late) => late?.close());
    return undefined;
  }
  try {
    for (const storeName of database.objectStoreNames) {
      const values = database.transaction(storeName).objectStore(storeName);
      const keys = (await promisifyRequest(values.getAllKeys())).map(String);
      if (!KNOWN_KEYS.some((key) => keys.includes(key))) continue;
      const contents = await promisifyRequest(values.getAll());
      return new Map(keys.map((key, index) => [key, contents[index]]));
    }
    return undefined;
  } finally {
    database.close();
  }
}

/** Returns undefined if the database doesn't exist, and doesn't create it. */
function openExistingDatabase(name: string): Promise<IDBDatabase | undefined> {
  return new Promise((resolve) => {
    const request = indexedDB.open(name);
    request.onupgradeneeded = () => request.transaction?.abort();
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => resolve(undefined);
  });
}
