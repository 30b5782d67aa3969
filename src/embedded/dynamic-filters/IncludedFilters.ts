import { isSameList } from "../../shared/core/isSameList.ts";
import { isObject, toList } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { OpenFiltersDialog } from "./FilterHost.ts";
import { type FilterItem, includeItem, mergeItems } from "./filterItems.ts";

/** The filters that a dynamic filter brings along. The page's dialog shows the same ones while it is open. */
export class IncludedFilters {
  items: readonly FilterItem[];
  /** They are about keys that the chosen cube lacks, and come back with one that has them. */
  #unfit: readonly FilterItem[] = [];
  #dialog: OpenFiltersDialog | undefined;

  constructor(stored: unknown) {
    this.items = toList<FilterItem>(stored).filter(isObject).map(includeItem);
    observeFields(this);
  }

  showIn(dialog: OpenFiltersDialog | undefined): void {
    this.#dialog = dialog;
  }

  /** Of these, the `selected` ones are added or replaced, and the others go. */
  merge(given: readonly FilterItem[]): void {
    this.#set(mergeItems(this.items, given));
  }

  remove(item: FilterItem): void {
    this.#set(this.items.filter((other) => other !== item));
  }

  clear(): void {
    this.#unfit = [];
    this.#set([]);
  }

  /** Leaves only those that are about one of these keys. */
  keepKeys(keyIds: readonly unknown[]): void {
    const known = new Set(keyIds.map(String));
    const isFit = ({ keyId }: FilterItem) => keyId == null || known.has(String(keyId));
    const all = [...this.items, ...this.#unfit];
    const fit = all.filter(isFit);
    this.#unfit = all.filter((item) => !isFit(item));
    if (!isSameList(fit, this.items)) this.#set(fit);
  }

  #set(items: readonly FilterItem[]): void {
    this.items = items;
    if (this.#dialog && !this.#dialog.isDestroyed) this.#dialog.setFilterItems?.([...items]);
  }
}
