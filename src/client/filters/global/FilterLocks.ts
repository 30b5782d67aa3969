import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Filter } from "../../widgets/Filter.ts";
import type { FilterPanel } from "../FilterPanel.ts";
import { readDateAndPrices } from "../selectionSet.ts";
import type { GlobalFilters } from "./GlobalFilters.ts";

/** The padlocks in the filter panel. A locked filter applies to all dashboards. */
export class FilterLocks {
  readonly #global: GlobalFilters;
  readonly #panel: FilterPanel;

  constructor(global: GlobalFilters, panel: FilterPanel) {
    this.#global = global;
    this.#panel = panel;
    observeFields(this);
  }

  get isAnyLocked(): boolean {
    return this.#panel.editedFilters.some(this.isLocked);
  }

  canLock({ isMemberFilter, type }: Filter): boolean {
    return isMemberFilter || type === "collection";
  }

  isLocked(filter: Filter): boolean {
    return this.#global.isLocked(filter);
  }

  /**
   * Locks or unlocks a filter. A locked filter includes the user's changes in the panel, even if they are not
   * applied yet.
   */
  toggleLock(filter: Filter): Promise<void> {
    return this.#setLocked(!this.isLocked(filter), (each) => each.isSameAs(filter));
  }

  /** Unlocks all filters if any is locked. Otherwise, locks all of them. */
  toggleAllLocks(): Promise<void> {
    return this.#setLocked(
      !this.isAnyLocked,
      undefined,
      readDateAndPrices(this.#panel.editedFilters),
    );
  }

  async #setLocked(
    isLocked: boolean,
    predicate: (filter: Filter) => boolean = () => true,
    dateAndPrices?: ReturnType<typeof readDateAndPrices>,
  ): Promise<void> {
    const { editedFilters, loadFiltersToSave } = this.#panel;
    if (!isLocked) return this.#global.unlock(editedFilters.filter(predicate), dateAndPrices);
    const filters = await loadFiltersToSave(predicate);
    if (filters) await this.#global.lock(filters, dateAndPrices);
  }
}
