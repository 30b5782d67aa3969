import { makeAutoObservable, observableRef } from "mobx";
import { Events } from "../core/Events.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { LayoutPlan } from "./layoutTypes.ts";

/** A place in the layout with its widgets, of which one is in front. */
export class Slot {
  widgets: readonly Widget[];
  position = 0;

  constructor(widgets: readonly Widget[]) {
    this.widgets = widgets;
    makeAutoObservable(this, { widgets: observableRef }, { autoBind: true });
  }

  get active(): Widget | undefined {
    return this.widgets[this.position];
  }
}

/** Which widgets of the open dashboard stand where, and which of them can be seen. */
export class Layout {
  readonly events = new Events<{
    /** Other widgets came into view. */
    changed: [];
    /** The widget that filled the page went back among the others. */
    restored: [slot: Slot];
  }>();
  readonly rows: readonly string[];
  readonly slots: readonly Slot[];
  /** The slot that covers the others. */
  maximized: Slot | undefined = undefined;

  constructor({ rows, slots }: LayoutPlan, widgets: readonly Widget[]) {
    this.rows = rows;
    this.slots = slots.map((ids) => new Slot(widgets.filter(({ id }) => ids.includes(id))));
    makeAutoObservable(
      this,
      { events: false, rows: false, slots: false, maximized: observableRef },
      { autoBind: true },
    );
  }

  /** All widgets that have a place, each once. */
  get widgets(): readonly Widget[] {
    return [...new Set(this.slots.flatMap((slot) => slot.widgets))];
  }

  get visibleWidgets(): readonly Widget[] {
    const slots = this.filling ? [this.filling] : this.slots;
    return slots.flatMap(({ active }) => active ?? []);
  }

  /** The slot that has the page to itself, if one has. */
  get filling(): Slot | undefined {
    return this.canMaximize ? this.maximized : this.slots[0];
  }

  get canMaximize(): boolean {
    return this.slots.length > 1;
  }

  /** Brings another widget of a slot to the front. */
  turn(slot: Slot, position: number): void {
    if (position === slot.position || !slot.widgets[position]) return;
    slot.position = position;
    this.events.fireEvent("changed");
  }

  maximize(slot: Slot): void {
    this.maximized = slot;
    this.events.fireEvent("changed");
  }

  restore(): void {
    const slot = this.maximized;
    this.maximized = undefined;
    if (slot) this.events.fireEvent("restored", slot);
  }

  /** Lets a widget fill the page, wherever it stands. */
  fillPage(widget: Widget): void {
    const slot = this.slots.find(({ widgets }) => widgets.includes(widget));
    if (!slot) return;
    slot.position = slot.widgets.indexOf(widget);
    this.maximize(slot);
  }

  /** Puts a new widget in the place of an old one, and to the front. */
  replace(old: Widget, widget: Widget): void {
    for (const slot of this.slots) {
      const position = slot.widgets.indexOf(old);
      if (position < 0) continue;
      slot.widgets = slot.widgets.with(position, widget);
      slot.position = position;
    }
  }
}
