import type { EventEmitter } from "../../shared/core/EventEmitter.ts";
import type { BreakpointConfig } from "../../shared/dashboard-grid/breakpoints.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { PanMode } from "./PanMode.ts";

export type LayoutEvents = {
  /** Other widgets have become visible. */
  changed: [];
  /** The widget no longer fills the page. */
  restored: [widget: Widget];
  /** The width of the page has changed so much that another grid applies. */
  breakpointchange: [breakpoint: BreakpointConfig];
  /** The page has become longer than the screen. */
  overflow: [];
};

/** The state of a widget in its layout, which the server and the browser's history store. */
export interface WidgetLayoutState {
  /** Whether this is the visible widget in its slot. Undefined in layouts without slots. */
  readonly isActive?: boolean;
  readonly isMaximized?: boolean;
  /** The index of the visible tab, for tab widgets. */
  readonly activeTab?: number;
}

/** The arrangement of an open dashboard's widgets. */
export interface Layout {
  readonly events: EventEmitter<LayoutEvents>;
  /** Contains each widget once, and no widgets that are hidden at the current width. */
  readonly widgets: readonly Widget[];
  /** The widgets that the user can see, or scroll to. */
  readonly visibleWidgets: readonly Widget[];
  /**
   * The widgets that fill the page: a single one, or a tab widget and the widget in it. Empty if several
   * widgets share the page.
   */
  readonly pageFillingWidgets: readonly Widget[];
  /** Whether widgets can be enlarged to fill the page. */
  readonly canMaximize: boolean;
  /** Only free grids have this mode. */
  readonly panMode?: PanMode;
  /** Enlarges a widget to fill the page, even if it was hidden in a tab or a slot. */
  maximizeWidget(widget: Widget): void;
  restoreNormalSize(): void;
  replaceWidget(oldWidget: Widget, newWidget: Widget): void;
  layoutStateOf(widget: Widget): WidgetLayoutState;
}
