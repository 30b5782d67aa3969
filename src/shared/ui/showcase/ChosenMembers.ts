import { observeFields } from "../../core/observeFields.ts";
import type { PanelPage } from "../panel/Panel.ts";

/** A list from which the user selects members. The selection can be applied or discarded. */
export class ChosenMembers implements PanelPage {
  readonly name: string;
  readonly all: readonly string[];
  #applied: readonly string[];
  chosen: readonly string[];

  constructor(name: string, all: readonly string[], chosen: readonly string[]) {
    this.name = name;
    this.all = all;
    this.#applied = chosen;
    this.chosen = chosen;
    observeFields(this);
  }

  get isChanged(): boolean {
    return this.chosen.join() !== this.#applied.join();
  }

  toggle(member: string): void {
    this.chosen = this.all.filter((other) =>
      other === member ? !this.chosen.includes(other) : this.chosen.includes(other),
    );
  }

  clear(): void {
    this.chosen = [];
  }

  apply(): boolean {
    this.#applied = this.chosen;
    return true;
  }

  discardChanges(): void {
    this.chosen = this.#applied;
  }
}
