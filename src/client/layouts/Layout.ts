import type { Events } from "../../shared/core/Events.ts";
import type { BreakpointConfig } from "../../shared/dashboard-grid/breakpoints.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { PanMode } from "./PanMode.ts";

export type LayoutEvents = {
  /** Other widgets came into view. */
  changed: [];
  /** The widget that filled the page went back among the others. */
  restored: [widget: Widget];
  /** The width of the page has come to call for another grid. */
  breakpointchange: [breakpoint: BreakpointConfig];
  /** The page has become longer than the screen. */
  overflow: [];
};

/** What the server and the history remember of a widget's place. */
export interface PlaceState {
  /** It is in front of the others in its slot. Without slots nothing is said of it. */
  readonly isActive?: boolean;
  readonly isMaximized?: boolean;
  /** Of a tab widget, the position of the tab on show. */
  readonly activeTab?: number;
}

/** Which widgets of the open dashboard stand where, and which of them can be seen. */
export interface Layout {
  readonly events: Events<LayoutEvents>;
  /** All widgets that have a place, each once. */
  readonly widgets: readonly Widget[];
  /** Those whose content can be seen, or scrolled to. */
  readonly visibleWidgets: readonly Widget[];
  /**
   * What has the page to itself, from the outside in: one widget, or a tab widget and the widget in
   * it. Empty while several share the page.
   */
  readonly filling: readonly Widget[];
  /** Widgets can fill the page, and go back from there. */
  readonly canMaximize: boolean;
  /** Only free grids have one. */
  readonly panMode?: PanMode;
  /** Lets a widget fill the page, wherever it stands. */
  fillPage(widget: Widget): void;
  restore(): void;
  /** Puts a new widget in the place of an old one. */
  replace(old: Widget, widget: Widget): void;
  stateOf(widget: Widget): PlaceState;
}
