import { observeFields } from "../../../shared/core/observeFields.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { InteractionCard } from "../../interaction/Interaction.ts";
import type { Slot } from "../../layouts/slots/SlotLayout.ts";
import type { Widget } from "../../widgets/Widget.ts";

/** The dialog in which the user selects the widgets of one slot. */
export class WidgetPicker implements InteractionCard, PanelPage {
  readonly #slot: Slot;
  readonly #onApplied: () => void;
  readonly name = "widgetSelectorDialog";
  readonly changesOnDismiss = "drop";
  readonly panel: Panel;
  /** All widgets to choose from, in the order in which the slot will show them. */
  readonly widgets: readonly Widget[];
  selectedWidgets: readonly Widget[];

  constructor(slot: Slot, widgets: readonly Widget[], onApplied: () => void) {
    this.#slot = slot;
    this.#onApplied = onApplied;
    this.widgets = widgets;
    this.selectedWidgets = slot.widgets;
    observeFields(this, { panel: false });
    this.panel = new Panel(this);
  }

  get isChanged(): boolean {
    const before = this.#slot.widgets;
    return this.widgets.some(
      (widget) => before.includes(widget) !== this.selectedWidgets.includes(widget),
    );
  }

  toggleWidget(widget: Widget): void {
    const isSelected = this.selectedWidgets.includes(widget);
    this.selectedWidgets = this.widgets.filter((each) =>
      each === widget ? !isSelected : this.selectedWidgets.includes(each),
    );
  }

  apply(): boolean {
    this.#slot.widgets = this.selectedWidgets;
    this.#slot.position = 0;
    this.#onApplied();
    return true;
  }
}
