import { areShallowEqual } from "../../shared/core/areShallowEqual.ts";
import { isObject, toList } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { OpenFiltersDialog } from "./FilterHost.ts";
import { type FilterItem, mergeFilterItems, toIncludedFilter } from "./filterItems.ts";

/**
 * The filters that are part of a dynamic filter. The host page's dialog for filters gets each change while it
 * is open.
 */
export class IncludedFilters {
  items: readonly FilterItem[];
  /**
   * Filters for keys that the selected cube lacks. They return when the user selects a cube with these keys.
   */
  #hiddenItems: readonly FilterItem[] = [];
  #dialog: OpenFiltersDialog | undefined;

  constructor(stored: unknown) {
    this.items = toList<FilterItem>(stored).filter(isObject).map(toIncludedFilter);
    observeFields(this);
  }

  keepInSyncWith(dialog: OpenFiltersDialog | undefined): void {
    this.#dialog = dialog;
  }

  /**
   * Adds or replaces the given filters, but removes those without `selected: true`. All other filters stay.
   */
  applyChanges(changes: readonly FilterItem[]): void {
    this.#setItems(mergeFilterItems(this.items, changes));
  }

  remove(item: FilterItem): void {
    this.#setItems(this.items.filter((other) => other !== item));
  }

  clear(): void {
    this.#hiddenItems = [];
    this.#setItems([]);
  }

  /** Hides the filters for all other keys. A later call can show them again. */
  showOnlyForKeys(keyIds: readonly unknown[]): void {
    const allowedIds = new Set(keyIds.map(String));
    const isAvailable = ({ keyId }: FilterItem) => keyId == null || allowedIds.has(String(keyId));
    const all = [...this.items, ...this.#hiddenItems];
    const available = all.filter(isAvailable);
    this.#hiddenItems = all.filter((item) => !isAvailable(item));
    if (!areShallowEqual(available, this.items)) this.#setItems(available);
  }

  #setItems(items: readonly FilterItem[]): void {
    this.items = items;
    if (this.#dialog && !this.#dialog.isDestroyed) this.#dialog.setFilterItems?.([...items]);
  }
}
