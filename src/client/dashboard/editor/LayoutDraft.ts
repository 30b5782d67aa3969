import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  type LayoutPlan,
  readLayout,
  type StoredLayout,
  writeStructure,
} from "../../layouts/slots/layoutTypes.ts";
import { makeSlots, type Slot } from "../../layouts/slots/SlotLayout.ts";
import type { Widget } from "../../widgets/Widget.ts";

/**
 * A fixed layout that the user is editing. The dashboard keeps its own layout until the draft is saved or
 * previewed.
 */
export class LayoutDraft {
  readonly #widgets: readonly Widget[];
  readonly #initialJson: string;
  /** The layout as the server has sent it. It may contain fields that only other clients use. */
  stored: StoredLayout;
  title: string;
  plan: LayoutPlan;
  slots: readonly Slot[];

  /** If `storedLayout` already contains changes of the user, `initialLayout` is the layout before them. */
  constructor(stored: StoredLayout, widgets: readonly Widget[], begun = stored) {
    this.#widgets = widgets;
    this.stored = stored;
    this.title = typeof stored.header === "string" ? stored.header.trim() : "";
    this.plan = readLayout(stored);
    this.slots = makeSlots(this.plan, widgets);
    this.#initialJson = begun === stored ? this.json : new LayoutDraft(begun, widgets).json;
    observeFields(this);
  }

  /** The edited layout, in the format for the server. */
  get layout(): StoredLayout {
    const { plan, slots, stored, title } = this;
    const known = new Set(this.#widgets.map(({ id }) => id));
    const structure = writeStructure(
      plan,
      slots.map(({ widgets }, index) => [
        ...widgets.map(({ id }) => id),
        // Widgets that were added after the dashboard was opened. The user can't see them here, so they stay
        // in the layout.
        ...(plan.slots[index] ?? []).filter((id) => !known.has(id)),
      ]),
    );
    return {
      ...stored,
      layoutType: plan.id,
      // Other clients keep unknown fields of the structure only in layouts with a single slot.
      layoutStructure: plan.id === "l1" ? { ...stored.layoutStructure, ...structure } : structure,
      header: title.trim(),
    };
  }

  get json(): string {
    return JSON.stringify(this.layout);
  }

  get isChanged(): boolean {
    return this.json !== this.#initialJson;
  }

  /** Another layout starts with empty slots. */
  chooseType(layoutType: string): void {
    if (layoutType === this.plan.id) return;
    this.plan = readLayout({ layoutType });
    this.slots = makeSlots(this.plan, []);
  }

  /** Returns the widgets that the user can select for this slot: its own, and those that are in no slot. */
  widgetsFor(slot: Slot): readonly Widget[] {
    const placed = this.slots.flatMap(({ widgets }) => widgets);
    return this.#widgets.filter(
      (widget) =>
        slot.widgets.includes(widget) ||
        // Slots can show the widgets in the tabs of a tab widget, but not the tab widget itself.
        (!placed.includes(widget) && widget.kind !== "tabwidget"),
    );
  }

  removeVisibleWidget(slot: Slot): void {
    slot.widgets = slot.widgets.filter((widget) => widget !== slot.active);
    slot.position = Math.max(0, Math.min(slot.position, slot.widgets.length - 1));
  }
}
