import { isObject, parseJson } from "./json.ts";

/** Text storage of the page, such as local web storage. */
export type TextStorage = Pick<Storage, "getItem" | "setItem">;

interface Keepable {
  readonly recordId: string;
  toSaved(): object;
}

/**
 * Records of one kind in text storage: their ids joined by commas under the shelf's name, and each
 * record as JSON under the name, a hyphen and its id.
 */
export class Shelf {
  readonly #storage: TextStorage;
  readonly #name: string;

  constructor(storage: TextStorage, name: string) {
    this.#storage = storage;
    this.#name = name;
  }

  /** All records that can be read; a damaged one is passed over. */
  read(): { recordId: string; saved: object }[] {
    return this.#ids().flatMap((recordId) => {
      const saved = parseJson(this.#storage.getItem(`${this.#name}-${recordId}`) ?? "");
      return isObject(saved) ? [{ recordId, saved }] : [];
    });
  }

  /** Throws when the storage is full or closed. */
  write(record: Keepable): void {
    const { recordId } = record;
    this.#storage.setItem(`${this.#name}-${recordId}`, JSON.stringify(record.toSaved()));
    const ids = this.#ids();
    if (!ids.includes(recordId)) this.#storage.setItem(this.#name, [...ids, recordId].join(","));
  }

  /** Takes all records away. The storage has no way to forget a text, but an empty one takes no room. */
  clear(): void {
    const ids = this.#ids();
    this.#storage.setItem(this.#name, "");
    for (const id of ids) this.#storage.setItem(`${this.#name}-${id}`, "");
  }

  #ids(): string[] {
    return (this.#storage.getItem(this.#name) ?? "").split(",").filter((id) => id !== "");
  }
}
