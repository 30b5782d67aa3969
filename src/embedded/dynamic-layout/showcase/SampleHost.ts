import { observeFields } from "../../../shared/core/observeFields.ts";
import type { BreakpointConfig } from "../../../shared/dashboard-grid/breakpoints.ts";
import type { LayoutItem } from "../../../shared/dashboard-grid/layout/layoutItems.ts";
import type { LayoutChange } from "../../../shared/dashboard-grid/WidgetGrid.tsx";
import type { HostApi, WidgetId } from "../../host/HostApi.ts";
import { type SampleWidget, storeOverview } from "./samples.ts";

interface Call {
  readonly number: number;
  readonly text: string;
}

/** Simulates a host page: lists the calls that it gets, and stores the positions of the widgets. */
export class SampleHost implements HostApi {
  /** The newest call is the first one. */
  calls: readonly Call[] = [];
  widgets: readonly SampleWidget[] = storeOverview;
  selectedId: WidgetId | undefined;
  #breakpoint = "";

  constructor() {
    observeFields(this);
  }

  setWidgets(widgets: readonly SampleWidget[]): void {
    this.widgets = widgets;
  }

  onBreakpointChanged({ name = "" }: BreakpointConfig): void {
    this.#breakpoint = name;
    this.#addCall(`onBreakpointChanged: ${name}`);
  }

  embeddedResize(width: number, height: number): void {
    this.#addCall(`embeddedResize: ${Math.round(width)} × ${Math.round(height)}`);
  }

  setGridLines(isShown: boolean, grid: HTMLElement): void {
    grid.classList.toggle("host-grid-lines", isShown);
    this.#addCall(`setGridLines: ${isShown}`);
  }

  selectWidget(id?: WidgetId): void {
    this.selectedId = id;
    this.#addCall(`selectWidget: ${id}`);
  }

  removeWidget(id: WidgetId, onRemoved: () => void): void {
    this.widgets = this.widgets.filter(({ key }) => key !== id);
    this.#addCall(`removeWidget: ${id}`);
    onRemoved();
  }

  updateWidgetLayout({ layout, layoutItem }: LayoutChange): void {
    if (!layoutItem) return;
    const { i, x, y, w, h } = layoutItem;
    this.#addCall(`updateWidgetLayout: ${i} at ${x}, ${y} with ${w} × ${h}`);
    // The moved widget may have pushed others aside, so store the positions of all widgets.
    const items = new Map(layout.map((item) => [item.i, item]));
    this.widgets = this.widgets.map((widget) => {
      const item = items.get(widget.key);
      return item ? withLayoutItem(widget, this.#breakpoint, item) : widget;
    });
  }

  #addCall(text: string): void {
    const number = (this.calls[0]?.number ?? 0) + 1;
    this.calls = [{ number, text }, ...this.calls].slice(0, 30);
  }
}

function withLayoutItem(
  widget: SampleWidget,
  breakpointName: string,
  item: LayoutItem,
): SampleWidget {
  const { x, y, w: width, h: height } = item;
  const others = widget.layouts.filter((layout) => layout.breakpointName !== breakpointName);
  const changedLayout = { breakpointName, position: { x, y }, size: { width, height } };
  return { ...widget, layouts: [...others, changedLayout] };
}
