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
  toggle(filter: Filter): Promise<void> {
    return this.#lock(!this.isLocked(filter), (each) => each.isSameAs(filter));
  }

  /** Unlocks all if any is locked. */
  toggleAll(): Promise<void> {
    return this.#lock(!this.isAnyLocked, undefined, readChoices(this.#findFilters()));
  }

  /** A filter is locked with all its members. To unlock it, nobody has to know them. */
  async #lock(
    isLocked: boolean,
    isMeant: (filter: Filter) => boolean = () => true,
    choices?: ReturnType<typeof readChoices>,
  ): Promise<void> {
    const filters = isLocked ? await this.#findWhole(isMeant) : this.#findFilters().filter(isMeant);
    if (filters) await this.#global.lock(filters, isLocked, choices);
  }
}
