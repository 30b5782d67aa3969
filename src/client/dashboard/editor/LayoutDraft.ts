import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  buildLayoutStructure,
  type LayoutPlan,
  readLayoutPlan,
  type StoredLayout,
} from "../../layouts/slots/layoutTypes.ts";
import { createSlots, type Slot } from "../../layouts/slots/SlotLayout.ts";
import type { Widget } from "../../widgets/Widget.ts";

/**
 * A fixed layout that the user is editing. The dashboard keeps its own layout until the draft is saved or
 * previewed.
 */
export class LayoutDraft {
  readonly #widgets: readonly Widget[];
  readonly #initialJson: string;
  /** The layout as the server has sent it. It may contain fields that only other clients use. */
  storedLayout: StoredLayout;
  title: string;
  plan: LayoutPlan;
  slots: readonly Slot[];

  /** If `storedLayout` already contains changes of the user, `initialLayout` is the layout before them. */
  constructor(
    storedLayout: StoredLayout,
    widgets: readonly Widget[],
    initialLayout = storedLayout,
  ) {
    // Slots can show the widgets in the tabs of a tab widget, but not the tab widget itself.
    this.#widgets = widgets.filter(({ kind }) => kind !== "tabwidget");
    this.storedLayout = storedLayout;
    this.title = typeof storedLayout.header === "string" ? storedLayout.header.trim() : "";
    this.plan = readLayoutPlan(storedLayout);
    this.slots = createSlots(this.plan, this.#widgets);
    this.#initialJson =
      initialLayout === storedLayout ? this.json : new LayoutDraft(initialLayout, widgets).json;
    observeFields(this);
  }

  /** The edited layout, in the format for the server. */
  get layout(): StoredLayout {
    const { plan, slots, storedLayout, title } = this;
    const known = new Set(this.#widgets.map(({ id }) => id));
    const structure = buildLayoutStructure(
      plan,
      slots.map(({ widgets }, index) => [
        ...widgets.map(({ id }) => id),
        // Widgets that other users have added since the dashboard was opened. This user can't see them here,
        // so they stay in the layout.
        ...(plan.slots[index] ?? []).filter((id) => !known.has(id)),
      ]),
    );
    return {
      ...storedLayout,
      layoutType: plan.id,
      // Like other clients, keep unknown fields of the structure only if the layout has a single slot.
      layoutStructure:
        plan.id === "l1" ? { ...storedLayout.layoutStructure, ...structure } : structure,
      header: title.trim(),
    };
  }

  get json(): string {
    return JSON.stringify(this.layout);
  }

  get isChanged(): boolean {
    return this.json !== this.#initialJson;
  }

  /** If this is another layout than before, it starts with empty slots. */
  selectLayoutType(layoutType: string): void {
    if (layoutType === this.plan.id) return;
    this.plan = readLayoutPlan({ layoutType });
    this.slots = createSlots(this.plan, []);
  }

  /** Returns the widgets that the user can select for this slot: its own, and those that are in no slot. */
  listSelectableWidgets(slot: Slot): readonly Widget[] {
    const placed = this.slots.flatMap(({ widgets }) => widgets);
    return this.#widgets.filter(
      (widget) => slot.widgets.includes(widget) || !placed.includes(widget),
    );
  }

  removeVisibleWidget(slot: Slot): void {
    slot.widgets = slot.widgets.filter((widget) => widget !== slot.visibleWidget);
    slot.position = Math.max(0, Math.min(slot.position, slot.widgets.length - 1));
  }
}
