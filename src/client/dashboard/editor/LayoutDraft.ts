import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  type LayoutPlan,
  readLayout,
  type StoredLayout,
  writeStructure,
} from "../../layouts/slots/layoutTypes.ts";
import { makeSlots, type Slot } from "../../layouts/slots/SlotLayout.ts";
import type { Widget } from "../../widgets/Widget.ts";

/** A fixed layout while its editor changes it. The dashboard itself is not touched by that. */
export class LayoutDraft {
  readonly #widgets: readonly Widget[];
  readonly #begun: string;
  /** With all that others keep in it, and this client knows nothing of. */
  stored: StoredLayout;
  title: string;
  plan: LayoutPlan;
  slots: readonly Slot[];

  /** `begun` is the layout that it changes, if somebody has worked on it already. */
  constructor(stored: StoredLayout, widgets: readonly Widget[], begun = stored) {
    this.#widgets = widgets;
    this.stored = stored;
    this.title = typeof stored.header === "string" ? stored.header.trim() : "";
    this.plan = readLayout(stored);
    this.slots = makeSlots(this.plan, widgets);
    this.#begun = begun === stored ? this.text : new LayoutDraft(begun, widgets).text;
    observeFields(this);
  }

  /** The layout as it would be stored now. */
  get layout(): StoredLayout {
    const { plan, slots, stored, title } = this;
    const known = new Set(this.#widgets.map(({ id }) => id));
    const structure = writeStructure(
      plan,
      slots.map(({ widgets }, index) => [
        ...widgets.map(({ id }) => id),
        // Somebody has added them since the dashboard was opened, and nobody here can take them out.
        ...(plan.slots[index] ?? []).filter((id) => !known.has(id)),
      ]),
    );
    return {
      ...stored,
      layoutType: plan.id,
      // What else stands there survives only in a layout of one slot: so all clients do it.
      layoutStructure: plan.id === "l1" ? { ...stored.layoutStructure, ...structure } : structure,
      header: title.trim(),
    };
  }

  get text(): string {
    return JSON.stringify(this.layout);
  }

  get isChanged(): boolean {
    return this.text !== this.#begun;
  }

  /** Another layout starts with empty slots; the same one keeps them. */
  chooseType(layoutType: string): void {
    if (layoutType === this.plan.id) return;
    this.plan = readLayout({ layoutType });
    this.slots = makeSlots(this.plan, []);
  }

  /** What may stand in a slot: its own widgets, and those that no slot holds. */
  widgetsFor(slot: Slot): readonly Widget[] {
    const placed = this.slots.flatMap(({ widgets }) => widgets);
    return this.#widgets.filter(
      (widget) =>
        slot.widgets.includes(widget) ||
        // Slots show what stands in the tabs of a widget, but no tabs.
        (!placed.includes(widget) && widget.kind !== "tabwidget"),
    );
  }

  /** Takes the widget that the slot shows out of it. */
  removeActive(slot: Slot): void {
    slot.widgets = slot.widgets.filter((widget) => widget !== slot.active);
    slot.position = Math.max(0, Math.min(slot.position, slot.widgets.length - 1));
  }
}
