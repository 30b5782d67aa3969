import { makeAutoObservable } from "mobx";
import type { Filter } from "../../widgets/Filter.ts";
import { readChoices } from "../selectionSet.ts";
import type { GlobalFilters } from "./GlobalFilters.ts";

/** The padlocks in the panel: a locked filter holds for all dashboards. */
export class FilterLocks {
  readonly #global: GlobalFilters;
  readonly #findFilters: () => readonly Filter[];

  constructor(global: GlobalFilters, findFilters: () => readonly Filter[]) {
    this.#global = global;
    this.#findFilters = findFilters;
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
    const filters = this.#findFilters().filter((each) => each.isSameAs(filter));
    await this.#global.lock(filters, !this.isLocked(filter));
  }

  /** Unlocks all if any is locked. */
  async toggleAll(): Promise<void> {
    const filters = this.#findFilters();
    await this.#global.lock(filters, !this.isAnyLocked, readChoices(filters));
  }
}
