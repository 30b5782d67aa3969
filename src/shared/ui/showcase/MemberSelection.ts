import { observeFields } from "../../core/observeFields.ts";
import type { PanelPage } from "../panel/Panel.ts";

/** A list from which the user selects members. The selection can be applied or discarded. */
export class MemberSelection implements PanelPage {
  readonly name: string;
  readonly all: readonly string[];
  #applied: readonly string[];
  selected: readonly string[];

  constructor(name: string, all: readonly string[], selected: readonly string[]) {
    this.name = name;
    this.all = all;
    this.#applied = selected;
    this.selected = selected;
    observeFields(this);
  }

  get isChanged(): boolean {
    return this.selected.join() !== this.#applied.join();
  }

  toggle(member: string): void {
    this.selected = this.all.filter((other) =>
      other === member ? !this.selected.includes(other) : this.selected.includes(other),
    );
  }

  clear(): void {
    this.selected = [];
  }

  apply(): boolean {
    this.#applied = this.selected;
    return true;
  }

  discardChanges(): void {
    this.selected = this.#applied;
  }
}
