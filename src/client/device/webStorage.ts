import { createStore, del, get, promisifyRequest, set, type UseStore } from "idb-keyval";
import { Events } from "../../shared/core/Events.ts";
import { log } from "../../shared/core/log.ts";
import type { TextStorage } from "../../shared/core/Shelf.ts";
import type { AsyncStore, Device } from "./Device.ts";
import { readOlderValues } from "./olderStorage.ts";
import { ownPath } from "./ownPath.ts";

/** The first page waits for the database. */
const DATABASE_TIMEOUT_MS = 3000;
const PASSING_ERRORS = new Set(["InvalidStateError", "UnknownError"]);

/** A browser that keeps nothing for this page throws as soon as the storage is named. */
export function textStorage(open: () => Storage, older?: Pick<Storage, "getItem">): TextStorage {
  const path = ownPath();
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

export function textChanges(): Device["textChanges"] {
  const changes: Device["textChanges"] = new Events();
  const path = ownPath();
  const tell = (key: string | null) => {
    if (key?.startsWith(path)) changes.fireEvent("changed", key.slice(path.length));
  };
  addEventListener("storage", ({ key }) => tell(key));
  // Where the user went on to another address, browsers may keep this page for the way back. It rests
  // then, and hears of nothing.
  let left = new Map<string, string>();
  addEventListener("pagehide", () => {
    left = readTexts();
  });
  addEventListener("pageshow", ({ persisted }) => {
    if (!persisted) return;
    for (const [key, text] of readTexts()) if (left.get(key) !== text) tell(key);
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

/** Some browsers never say that they can't open a database. */
function openDatabase(): UseStore {
  const store = createStore(`orvane${ownPath()}`, "values");
  let hasAnswered = false;
  let isOpen = false;
  const opened = Promise.race([
    // A browser that allows no database may also throw at once.
    Promise.resolve()
      .then(() => store("readonly", (values) => promisifyRequest(values.count())))
      .then((count) => {
        hasAnswered = true;
        return count === 0 ? takeOver(store) : undefined;
      })
      .then(() => {
        isOpen = true;
      }),
    new Promise((_, reject) => {
      setTimeout(() => {
        // What there is to take over may be large, and comes but once.
        if (!hasAnswered) reject(new Error("The database does not open"));
      }, DATABASE_TIMEOUT_MS);
    }),
  ]);
  // Whoever uses it hears of the failure.
  opened.catch(() => undefined);
  return async (mode, work) => {
    // One that was merely slow to open serves all the same.
    if (!isOpen) await opened;
    return store(mode, work);
  };
}

/** The first time that a client has a database of its own, it begins with what was there before. */
async function takeOver(store: UseStore): Promise<void> {
  try {
    const older = await readOlderValues();
    if (older.size > 0) await store("readwrite", (values) => write(values, older));
  } catch (error) {
    log.warn("What an earlier client kept can't be taken over", error);
  }
}

export function asyncStore(): AsyncStore {
  let store = openDatabase();
  // A system may close the database of an app in the background, and a browser fail to read it for a
  // moment: open it anew, once.
  const retrying = async <Value>(work: () => Promise<Value>): Promise<Value> => {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof DOMException && PASSING_ERRORS.has(error.name))) throw error;
      store = openDatabase();
      return work();
    }
  };
  return {
    getItem: (key) => retrying(() => get(key, store)),
    setItem: (key, value) => retrying(() => set(key, value, store)),
    removeItem: (key) => retrying(() => del(key, store)),
    keys: (prefix) =>
      retrying(() =>
        store("readonly", async (values) => {
          const range = IDBKeyRange.bound(prefix, `${prefix}\uffff`);
          return (await promisifyRequest(values.getAllKeys(range))).map(String);
        }),
      ),
    change: (changes) => retrying(() => store("readwrite", (values) => write(values, changes))),
    revise: (key, work) =>
      retrying(() =>
        store("readwrite", async (values) => {
          const kept = await promisifyRequest(values.get(key));
          return write(values, work(kept));
        }),
      ),
    protect: async () => {
      // Missing on plain http pages. A browser may also say no.
      await navigator.storage?.persist().catch(() => false);
    },
  };
}

/** All of the changes or none of them. */
function write(values: IDBObjectStore, changes: ReadonlyMap<string, unknown>): Promise<void> {
  const { transaction } = values;
  try {
    for (const [key, value] of changes) {
      if (value === undefined) values.delete(key);
      else values.put(value, key);
    }
  } catch (error) {
    // A value that can't be kept.
    transaction.abort();
    throw error;
  }
  // Without this, a page that closes takes back what it has just written.
  transaction.commit();
  return promisifyRequest(transaction);
}
