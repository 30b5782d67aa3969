import { EventEmitter } from "../../../shared/core/EventEmitter.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Layout, LayoutEvents, WidgetLayoutState } from "../Layout.ts";
import type { LayoutPlan } from "./layoutTypes.ts";

/** A place in a fixed layout. It may contain several widgets, of which one is visible. */
export class Slot {
  widgets: readonly Widget[];
  position = 0;

  constructor(widgets: readonly Widget[]) {
    this.widgets = widgets;
    observeFields(this);
  }

  get visibleWidget(): Widget | undefined {
    return this.widgets[this.position];
  }

  /** Returns false if this widget is already visible, or if there is none at this position. */
  showWidgetAt(position: number): boolean {
    if (position === this.position || !this.widgets[position]) return false;
    this.position = position;
    return true;
  }
}

/** Leaves out widgets that no longer exist. */
export function createSlots(
  { containsAllWidgets, slots }: LayoutPlan,
  widgets: readonly Widget[],
): readonly Slot[] {
  if (containsAllWidgets) return [new Slot(widgets)];
  return slots.map((ids) => new Slot(widgets.filter(({ id }) => ids.includes(id))));
}

/** A layout with a fixed number of slots. */
export class SlotLayout implements Layout {
  readonly events = new EventEmitter<LayoutEvents>();
  readonly rows: readonly string[];
  readonly slots: readonly Slot[];
  /** The slot that was enlarged to fill the page. */
  maximizedSlot: Slot | undefined = undefined;

  constructor(plan: LayoutPlan, widgets: readonly Widget[]) {
    this.rows = plan.rows;
    this.slots = createSlots(plan, widgets);
    observeFields(this);
  }

  get widgets(): readonly Widget[] {
    return [...new Set(this.slots.flatMap((slot) => slot.widgets))];
  }

  get visibleWidgets(): readonly Widget[] {
    const slots = this.pageFillingSlot ? [this.pageFillingSlot] : this.slots;
    return slots.flatMap(({ visibleWidget }) => visibleWidget ?? []);
  }

  /** The slot that fills the page. A single slot always does. */
  get pageFillingSlot(): Slot | undefined {
    return this.canMaximize ? this.maximizedSlot : this.slots[0];
  }

  get pageFillingWidgets(): readonly Widget[] {
    const widget = this.pageFillingSlot?.visibleWidget;
    return widget ? [widget] : [];
  }

  get canMaximize(): boolean {
    return this.slots.length > 1;
  }

  showWidgetInSlot(slot: Slot, position: number): void {
    if (slot.showWidgetAt(position)) this.events.fireEvent("changed");
  }

  maximizeWidget(widget: Widget): void {
    // In a damaged layout, several slots may contain this widget. Prefer the slot that shows it, because the
    // user has tapped it there.
    const slot =
      this.slots.find(({ visibleWidget }) => visibleWidget === widget) ??
      this.slots.find(({ widgets }) => widgets.includes(widget));
    if (!slot) return;
    slot.position = slot.widgets.indexOf(widget);
    this.maximizedSlot = slot;
    this.events.fireEvent("changed");
  }

  restoreNormalSize(): void {
    const widget = this.maximizedSlot?.visibleWidget;
    this.maximizedSlot = undefined;
    if (widget) this.events.fireEvent("restored", widget);
  }

  /** The new widget becomes the visible one in its slot. */
  replaceWidget(oldWidget: Widget, newWidget: Widget): void {
    for (const slot of this.slots) {
      const position = slot.widgets.indexOf(oldWidget);
      if (position < 0) continue;
      slot.widgets = slot.widgets.with(position, newWidget);
      slot.position = position;
    }
  }

  layoutStateOf(widget: Widget): WidgetLayoutState {
    return {
      isActive: this.slots.some(({ visibleWidget }) => visibleWidget === widget),
      isMaximized: this.maximizedSlot?.widgets.includes(widget) === true,
    };
  }
}
