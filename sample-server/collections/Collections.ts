import type { Member } from "../company/dimensions.ts";

/** The category that each user has for himself or herself. */
export const PRIVATE_ID = -1;

/** Where something is kept: in a category, among what belongs to the same members. */
export interface Shelf {
  readonly categoryId: number;
  /** The two ids of the dimension in one text. */
  readonly keyText: string;
  /** Whom a private one belongs to. */
  readonly owner?: string | undefined;
}

interface Named extends Shelf {
  readonly id: number;
  readonly name: string;
  /** The folder that holds it; 0 for the category itself. */
  readonly parentId: number;
}

interface Folder extends Named {
  readonly type: "folder";
}

/** A choice of members that has a name. */
export interface Collection extends Named {
  readonly type: "collection";
  readonly members: readonly Member[];
  readonly isExclude: boolean;
  /** The server works out anew each time who is in it. */
  readonly isDynamic?: boolean;
}

export type Entry = Folder | Collection;
type EntryType = Entry["type"];

/** The folders and collections of all users. On a shelf, no two of a kind share a name. */
export class Collections {
  #lastId = 0;
  entries: readonly Entry[] = [];

  add(entry: Omit<Folder, "id"> | Omit<Collection, "id">): Entry {
    this.#lastId += 1;
    const added = { ...entry, id: this.#lastId };
    this.entries = [...this.entries, added];
    return added;
  }

  find(id: unknown): Entry | undefined {
    return this.entries.find((entry) => entry.id === id);
  }

  findByName(type: EntryType, shelf: Shelf, name: unknown): Entry | undefined {
    return this.listOn(shelf).find((entry) => entry.type === type && entry.name === name);
  }

  listOn({ categoryId, keyText, owner }: Shelf): readonly Entry[] {
    return this.entries.filter(
      (entry) =>
        entry.categoryId === categoryId && entry.keyText === keyText && entry.owner === owner,
    );
  }

  change<Kind extends Entry>(entry: Kind, change: Partial<Kind>): Kind {
    const changed = { ...entry, ...change };
    this.entries = this.entries.map((each) => (each.id === entry.id ? changed : each));
    return changed;
  }

  holds(folder: Entry, entry: Entry | undefined): boolean {
    if (!entry) return false;
    return entry.parentId === folder.id || this.holds(folder, this.find(entry.parentId));
  }

  /** With all that a folder holds. */
  remove(id: number): void {
    for (const entry of this.entries) if (entry.parentId === id) this.remove(entry.id);
    this.entries = this.entries.filter((entry) => entry.id !== id);
  }
}
