import { isSameList } from "../../shared/core/isSameList.ts";
import { isObject, toList } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { OpenFiltersDialog } from "./FilterHost.ts";
import { type FilterItem, markAsIncluded, mergeFilterItems } from "./filterItems.ts";

/**
 * The filters that are part of a dynamic filter. While the host page's filter dialog is open, it shows the
 * same ones.
 */
export class IncludedFilters {
  items: readonly FilterItem[];
  /**
   * Filters for keys that the selected cube lacks. They return when the user selects a cube with these keys.
   */
  #unavailable: readonly FilterItem[] = [];
  #dialog: OpenFiltersDialog | undefined;

  constructor(stored: unknown) {
    this.items = toList<FilterItem>(stored).filter(isObject).map(markAsIncluded);
    observeFields(this);
  }

  syncWith(dialog: OpenFiltersDialog | undefined): void {
    this.#dialog = dialog;
  }

  /** Adds or replaces the filters that are `selected`, and removes those that are not. All others stay. */
  merge(given: readonly FilterItem[]): void {
    this.#setItems(mergeFilterItems(this.items, given));
  }

  remove(item: FilterItem): void {
    this.#setItems(this.items.filter((other) => other !== item));
  }

  clear(): void {
    this.#unavailable = [];
    this.#setItems([]);
  }

  /** Hides the filters for all other keys. A later call can show them again. */
  restrictToKeys(keyIds: readonly unknown[]): void {
    const known = new Set(keyIds.map(String));
    const isFit = ({ keyId }: FilterItem) => keyId == null || known.has(String(keyId));
    const all = [...this.items, ...this.#unavailable];
    const fit = all.filter(isFit);
    this.#unavailable = all.filter((item) => !isFit(item));
    if (!isSameList(fit, this.items)) this.#setItems(fit);
  }

  #setItems(items: readonly FilterItem[]): void {
    this.items = items;
    if (this.#dialog && !this.#dialog.isDestroyed) this.#dialog.setFilterItems?.([...items]);
  }
}
