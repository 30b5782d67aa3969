import { makeAutoObservable } from "mobx";
import type { Filter } from "../../widgets/Filter.ts";
import type { FilterPanel } from "../FilterPanel.ts";
import { readChoices } from "../selectionSet.ts";
import type { GlobalFilters } from "./GlobalFilters.ts";

/** The padlocks in the panel: a locked filter holds for all dashboards. */
export class FilterLocks {
  readonly #global: GlobalFilters;
  readonly #findFilters: () => readonly Filter[];
  readonly #findWhole: FilterPanel["findWhole"];

  constructor(
    global: GlobalFilters,
    findFilters: () => readonly Filter[],
    findWhole: FilterPanel["findWhole"],
  ) {
    this.#global = global;
    this.#findFilters = findFilters;
    this.#findWhole = findWhole;
    makeAutoObservable(this, {}, { autoBind: true });
  }

  get isAnyLocked(): boolean {
    return this.#findFilters().some(this.isLocked);
  }

  canLock({ isOfMembers, type }: Filter): boolean {
    return isOfMembers || type === "collection";
  }

  isLocked(filter: Filter): boolean {
    return this.#global.isLocked(filter);
  }

  /** Takes the filter as the user has it in the panel, applied or not. */
  async toggle(filter: Filter): Promise<void> {
    const isLocked = this.isLocked(filter);
    const filters = await this.#findWhole((each) => each.isSameAs(filter));
    if (filters) await this.#global.lock(filters, !isLocked);
  }

  /** Unlocks all if any is locked. */
  async toggleAll(): Promise<void> {
    const isAnyLocked = this.isAnyLocked;
    const filters = await this.#findWhole();
    if (filters) await this.#global.lock(filters, !isAnyLocked, readChoices(filters));
  }
}
