import { EventEmitter } from "../../core/EventEmitter.ts";
import { observeFields } from "../../core/observeFields.ts";
import type { Panel, PanelPage } from "../panel/Panel.ts";

export type PickerOption = { readonly text: string; readonly value: string };

type PickerEvents = {
  pickeractivated: [];
  pickeritemselected: [option: PickerOption];
  cancelpick: [];
};

type Settings = {
  readonly name: string;
  /** The name of the field, and the title of the list. */
  readonly label: string;
  readonly options: readonly PickerOption[];
  readonly initialSelection?: string | undefined;
  /**
   * If the panel has changes, a tap beside it applies them ("apply") or only closes the list ("wait"),
   * because the user can't see the changes here.
   */
  readonly changesOnDismiss?: "apply" | "wait";
};

/** A field of a panel. Its options are listed on a separate page of the panel. */
export class ListPicker implements PanelPage {
  readonly events = new EventEmitter<PickerEvents>();
  readonly changesOnDismiss: "apply" | "wait";
  readonly name: string;
  readonly label: string;
  readonly options: readonly PickerOption[];
  selection: PickerOption | undefined;
  readonly #panel: Panel;

  constructor(panel: Panel, settings: Settings) {
    const { name, label, options, initialSelection, changesOnDismiss = "apply" } = settings;
    this.#panel = panel;
    this.name = name;
    this.label = label;
    this.options = options;
    this.changesOnDismiss = changesOnDismiss;
    this.selection = findOption(options, initialSelection);
    observeFields(this);
  }

  /** Opens the list, unless it is empty. */
  openList(): void {
    if (this.options.length === 0) return;
    this.#panel.openPage(this);
    this.events.fireEvent("pickeractivated");
  }

  /** Called when the user has chosen an option. If it is the same as before, this only closes the list. */
  selectOption(option: PickerOption): void {
    const isNew = option !== this.selection;
    this.selection = option;
    this.#closeList();
    if (isNew) this.events.fireEvent("pickeritemselected", option);
  }

  cancelSelection(): void {
    this.#closeList();
    this.events.fireEvent("cancelpick");
  }

  #closeList(): void {
    if (this.#panel.currentPage === this) this.#panel.showPreviousPage();
  }
}

const WEEKDAY = /^(sun|mon|tues|wednes|thurs|fri|satur)day$/;

/** Also finds weekdays by their abbreviations: "MON" means "monday". */
function findOption(options: readonly PickerOption[], value = ""): PickerOption | undefined {
  if (value === "") return undefined;
  const lowerCaseValue = value.toLowerCase();
  const isMatch = (option: PickerOption) => {
    const name = option.value.toLowerCase();
    return name === lowerCaseValue || (WEEKDAY.test(name) && name.startsWith(lowerCaseValue));
  };
  // Look for an exact match first, because two values may differ only in upper and lower case.
  return options.find((option) => option.value === value) ?? options.find(isMatch);
}
