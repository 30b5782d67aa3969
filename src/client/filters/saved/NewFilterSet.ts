import { normalizeInput } from "../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { SelectionSet } from "../selectionSet.ts";

/** The card that asks for a name to save a set of filters. */
export class NewFilterSet implements PanelPage {
  readonly #app: App;
  readonly #loadSelections: () => Promise<SelectionSet | undefined>;
  readonly name = "saveFilterSet";
  readonly panel = new Panel(this);
  /** The button beside which the card opens. */
  readonly target: Element;
  typedName = "";

  constructor(app: App, findSelections: () => Promise<SelectionSet | undefined>, target: Element) {
    this.#app = app;
    this.#loadSelections = findSelections;
    this.target = target;
    observeFields(this);
  }

  /** The set that was loaded or saved last. It is overwritten if the user doesn't type another name. */
  get lastUsedName(): string | undefined {
    return this.#app.filters.savedSets.lastUsedName;
  }

  /** The name for the set. It is in lower case, like those of all sets. */
  get nameToSave(): string {
    const typed = normalizeInput(this.typedName).toLowerCase().trim();
    return typed || (this.lastUsedName ?? "").toLowerCase().trim();
  }

  get isChanged(): boolean {
    return this.typedName !== "";
  }

  get changesOnDismiss(): () => Promise<boolean> {
    return this.#app.messages.confirmDiscard;
  }

  setTypedName(text: string): void {
    this.typedName = text;
  }

  async save(): Promise<void> {
    const { filters, messages, texts } = this.#app;
    const { nameToSave } = this;
    if (nameToSave === "") return;
    this.panel.close();
    const isTaken = await filters.savedSets.isNameTaken(nameToSave);
    if (isTaken === undefined) return;
    if (isTaken && !(await messages.confirm("", texts.FILTER_SET_CONFIRM_OVERWRITE))) return;
    const selections = await this.#loadSelections();
    if (!selections || !(await filters.savedSets.save(nameToSave, selections))) return;
    messages.showToastBeside(
      format(texts.FILTER_SET_SAVED, escapeMarkup(nameToSave)),
      undefined,
      this.target,
    );
  }
}
