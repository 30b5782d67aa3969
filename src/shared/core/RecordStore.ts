import { isObject, parseJson } from "./json.ts";

/** Synchronous text storage, such as `localStorage`. */
export type TextStorage = Pick<Storage, "getItem" | "setItem">;

interface StorableRecord {
  readonly recordId: string;
  getSavedFields(): object;
}

/**
 * Stores records of one kind as JSON, each under `<name>-<id>`. Their ids are stored under the name, joined
 * by commas.
 */
export class RecordStore {
  readonly #storage: TextStorage;
  readonly #name: string;

  constructor(storage: TextStorage, name: string) {
    this.#storage = storage;
    this.#name = name;
  }

  /** Skips records that can't be parsed. */
  readAll(): { recordId: string; saved: object }[] {
    return this.#readIds().flatMap((recordId) => {
      const saved = parseJson(this.#storage.getItem(`${this.#name}-${recordId}`) ?? "");
      return isObject(saved) ? [{ recordId, saved }] : [];
    });
  }

  /** Throws if the storage is full or blocked. */
  write(record: StorableRecord): void {
    const { recordId } = record;
    this.#storage.setItem(`${this.#name}-${recordId}`, JSON.stringify(record.getSavedFields()));
    const ids = this.#readIds();
    if (!ids.includes(recordId)) this.#storage.setItem(this.#name, [...ids, recordId].join(","));
  }

  /** Removes all records. `TextStorage` can't delete entries, so they become empty texts. */
  clear(): void {
    const ids = this.#readIds();
    this.#storage.setItem(this.#name, "");
    for (const id of ids) this.#storage.setItem(`${this.#name}-${id}`, "");
  }

  #readIds(): string[] {
    return (this.#storage.getItem(this.#name) ?? "").split(",").filter((id) => id !== "");
  }
}
