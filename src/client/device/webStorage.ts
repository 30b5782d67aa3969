import { createStore, del, get, promisifyRequest, set, type UseStore } from "idb-keyval";
import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import { log } from "../../shared/core/log.ts";
import type { TextStorage } from "../../shared/core/RecordStore.ts";
import { clientBasePath } from "./clientBasePath.ts";
import type { AsyncStore, Device } from "./Device.ts";
import { readOlderDatabase } from "./olderStorage.ts";

/** The first page waits for the database, but no longer than this. */
const DATABASE_TIMEOUT_MS = 3000;
const TEMPORARY_ERRORS = new Set(["InvalidStateError", "UnknownError"]);

/**
 * `open` is a function, because even reading `localStorage` throws if the browser doesn't let this page store
 * anything.
 */
export function createTextStorage(
  open: () => Storage,
  older?: Pick<Storage, "getItem">,
): TextStorage {
  const path = clientBasePath();
  try {
    const texts = open();
    return {
      getItem: (key) => texts.getItem(path + key) ?? older?.getItem(key) ?? null,
      setItem: (key, text) => texts.setItem(path + key, text),
    };
  } catch {
    return {
      getItem: () => null,
      setItem: () => {
        throw new Error("The browser keeps no texts for this page");
      },
    };
  }
}

export function createTextChangeEvents(): Device["textStorageChanges"] {
  const changes: Device["textStorageChanges"] = new EventEmitter();
  const path = clientBasePath();
  const fireChanged = (key: string | null) => {
    if (key?.startsWith(path)) changes.fireEvent("changed", key.slice(path.length));
  };
  addEventListener("storage", ({ key }) => fireChanged(key));
  // When the user goes to another page, browsers may suspend this one and restore it later. Meanwhile, it
  // gets no events. Therefore, it compares the texts when it is back.
  let textsBefore = new Map<string, string>();
  addEventListener("pagehide", () => {
    textsBefore = readTexts();
  });
  addEventListener("pageshow", ({ persisted }) => {
    if (!persisted) return;
    for (const [key, text] of readTexts()) if (textsBefore.get(key) !== text) fireChanged(key);
  });
  return changes;
}

function readTexts(): Map<string, string> {
  try {
    return new Map(Object.entries(localStorage));
  } catch {
    return new Map();
  }
}

/** Some browsers never report that they can't open a database. Therefore, there is a timeout. */
function openDatabase(): UseStore {
  const store = createStore(`orvane${clientBasePath()}`, "values");
  let hasAnswered = false;
  let isOpen = false;
  const opened = Promise.race([
    // Open the database in `then`. If the browser doesn't allow one, it may throw at once, which then becomes
    // a rejection.
    Promise.resolve()
      .then(() => store("readonly", (values) => promisifyRequest(values.count())))
      .then((count) => {
        hasAnswered = true;
        return count === 0 ? copyOlderValues(store) : undefined;
      })
      .then(() => {
        isOpen = true;
      }),
    new Promise((_, reject) => {
      setTimeout(() => {
        // There may be a lot of older data to copy, which happens only once. Therefore, don't give up once
        // the database has answered.
        if (!hasAnswered) reject(new Error("The database does not open"));
      }, DATABASE_TIMEOUT_MS);
    }),
  ]);
  // Ignore the error here, because callers get it when they use the database.
  opened.catch(() => undefined);
  return async (mode, work) => {
    // `opened` may have rejected after the timeout, and the database may have opened later. It can then be
    // used.
    if (!isOpen) await opened;
    return store(mode, work);
  };
}

/** When the client creates its own database, copies the data of older versions into it. */
async function copyOlderValues(store: UseStore): Promise<void> {
  try {
    const older = await readOlderDatabase();
    if (older.size > 0) await store("readwrite", (values) => writeChanges(values, older));
  } catch (error) {
    log.warn("What an earlier client kept can't be taken over", error);
  }
}

export function createAsyncStore(): AsyncStore {
  let store = openDatabase();
  // Systems may close the database of an app in the background, and browsers may fail to read it for a
  // moment. Therefore, it is opened again, but only once.
  const withRetry = async <Value>(work: () => Promise<Value>): Promise<Value> => {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof DOMException && TEMPORARY_ERRORS.has(error.name))) throw error;
      store = openDatabase();
      return work();
    }
  };
  return {
    getItem: (key) => withRetry(() => get(key, store)),
    setItem: (key, value) => withRetry(() => set(key, value, store)),
    removeItem: (key) => withRetry(() => del(key, store)),
    keys: (prefix) =>
      withRetry(() =>
        store("readonly", async (values) => {
          const range = IDBKeyRange.bound(prefix, `${prefix}\uffff`);
          return (await promisifyRequest(values.getAllKeys(range))).map(String);
        }),
      ),
    setItems: (changes) =>
      withRetry(() => store("readwrite", (values) => writeChanges(values, changes))),
    update: (key, work) =>
      withRetry(() =>
        store("readwrite", async (values) => {
          const current = await promisifyRequest(values.get(key));
          return writeChanges(values, work(current));
        }),
      ),
    requestPersistence: async () => {
      // `navigator.storage` is not available on plain HTTP pages. Browsers may also refuse the request.
      await navigator.storage?.persist().catch(() => false);
    },
  };
}

/** Writes either all changes or none. */
function writeChanges(
  values: IDBObjectStore,
  changes: ReadonlyMap<string, unknown>,
): Promise<void> {
  const { transaction } = values;
  try {
    for (const [key, value] of changes) {
      if (value === undefined) values.delete(key);
      else values.put(value, key);
    }
  } catch (error) {
    // One of the values can't be stored, so store none of them.
    transaction.abort();
    throw error;
  }
  // Without `commit`, the changes would be lost if the page closed now.
  transaction.commit();
  return promisifyRequest(transaction);
}
