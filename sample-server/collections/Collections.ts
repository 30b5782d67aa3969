import type { Member } from "../company/dimensions.ts";

/** The category that contains each user's private collections. */
export const PRIVATE_CATEGORY_ID = -1;

/** The category of a folder or collection, and the dimension of its members. */
export interface CollectionScope {
  readonly categoryId: number;
  /** The two ids of the dimension, such as "1 -1". */
  readonly dimensionIds: string;
  /** Only private entries have an owner. */
  readonly owner?: string | undefined;
}

interface NamedEntry extends CollectionScope {
  readonly id: number;
  readonly name: string;
  /** The id of the folder that contains this entry, or 0 if it is directly in the category. */
  readonly parentId: number;
}

interface Folder extends NamedEntry {
  readonly type: "folder";
}

/** A saved selection of members. */
export interface Collection extends NamedEntry {
  readonly type: "collection";
  readonly members: readonly Member[];
  readonly isExclude: boolean;
  /** The server determines the members again for each request. */
  readonly isDynamic?: boolean;
}

export type Entry = Folder | Collection;
type EntryType = Entry["type"];

/**
 * The folders and collections of all users. Within a category and dimension, no two folders have the same
 * name, and no two collections.
 */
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

  findByName(type: EntryType, scope: CollectionScope, name: unknown): Entry | undefined {
    return this.listIn(scope).find((entry) => entry.type === type && entry.name === name);
  }

  listIn({ categoryId, dimensionIds, owner }: CollectionScope): readonly Entry[] {
    return this.entries.filter(
      (entry) =>
        entry.categoryId === categoryId &&
        entry.dimensionIds === dimensionIds &&
        entry.owner === owner,
    );
  }

  update<Kind extends Entry>(entry: Kind, change: Partial<Kind>): Kind {
    const changed = { ...entry, ...change };
    this.entries = this.entries.map((each) => (each.id === entry.id ? changed : each));
    return changed;
  }

  containsEntry(folder: Entry, entry: Entry | undefined): boolean {
    if (!entry) return false;
    return entry.parentId === folder.id || this.containsEntry(folder, this.find(entry.parentId));
  }

  /** Also removes everything in a folder. */
  remove(id: number): void {
    for (const entry of this.entries) if (entry.parentId === id) this.remove(entry.id);
    this.entries = this.entries.filter((entry) => entry.id !== id);
  }
}
