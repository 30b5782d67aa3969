import { observable } from "mobx";
import { Events } from "../../../shared/core/Events.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  type BreakpointConfig,
  calculateCurrentBreakpoint,
} from "../../../shared/dashboard-grid/breakpoints.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Layout, LayoutEvents, PlaceState } from "../Layout.ts";
import { type PageScroll, PanMode } from "../PanMode.ts";
import { type Place, placeOf } from "./places.ts";
import { isTabWidget, ownSettingOf, readTabs, type Tab, tabSettingOf } from "./tabs.ts";

/** A free grid for each width of the screen. Tab widgets on it hold further widgets. */
export class GridLayout implements Layout {
  readonly events = new Events<LayoutEvents>();
  readonly panMode = new PanMode(this);
  readonly #configs: readonly BreakpointConfig[];
  /** Read once: an answer about a widget does not move it. */
  readonly #places: Map<Widget, Place>;
  /** By the id of the tab widget, which of its tabs was chosen. */
  readonly activeTabs = observable.map<number, number>();
  /** Those too that are hidden at the present width. */
  allWidgets: readonly Widget[];
  /** Of the page. */
  width: number;
  maximized: Widget | undefined = undefined;

  /** The width is the one that is to be expected until the page is measured. */
  constructor(configs: readonly BreakpointConfig[], widgets: readonly Widget[], width: number) {
    this.#configs = configs;
    this.#places = new Map(widgets.map((widget) => [widget, placeOf(widget)]));
    this.allWidgets = widgets;
    this.width = width;
    observeFields(this);
  }

  get breakpoint(): BreakpointConfig {
    return calculateCurrentBreakpoint(this.#configs, this.width) ?? {};
  }

  /** Those that have a place at the present width. */
  get widgets(): readonly Widget[] {
    return this.allWidgets.filter((widget) => !this.isHidden(widget));
  }

  /** The tabs of each tab widget. */
  get tabs(): ReadonlyMap<Widget, readonly Tab[]> {
    const tabWidgets = this.allWidgets.filter(isTabWidget);
    const others = this.allWidgets.filter((widget) => !isTabWidget(widget));
    const unplaced = new Map(others.map((widget) => [widget.id, widget]));
    return new Map(tabWidgets.map((widget) => [widget, readTabs(widget, unplaced)]));
  }

  /** Those that stand on the grid itself, not in a tab. */
  get outerWidgets(): readonly Widget[] {
    const inTabs = new Set([...this.tabs.values()].flat().flatMap(({ widgets }) => widgets));
    return this.allWidgets.filter((widget) => !inTabs.has(widget));
  }

  get visibleWidgets(): readonly Widget[] {
    if (this.maximized) return [this.maximized];
    const seen = this.outerWidgets.flatMap((widget) => {
      const tabs = this.tabs.get(widget);
      return tabs ? (tabs[this.activeTabOf(widget)]?.widgets ?? []) : widget;
    });
    return seen.filter((widget) => !this.isHidden(widget));
  }

  get filling(): readonly Widget[] {
    if (!this.maximized) return [];
    const around = this.#tabWidgetAround(this.maximized);
    return around ? [around, this.maximized] : [this.maximized];
  }

  get canMaximize(): boolean {
    return true;
  }

  /** Some widgets are of no use on a phone. What fills the page stays when the phone is turned. */
  isHidden(widget: Widget): boolean {
    if (this.breakpoint.name !== "mobile" || this.filling.includes(widget)) return false;
    const around = this.#tabWidgetAround(widget);
    const tab = around && this.tabs.get(around)?.[this.#tabWith(widget, around)];
    // Without the only widget in it, a tab would be there for nothing.
    const path = tab?.isSingle ? [around] : [widget, around];
    return path.some((each) => each?.properties?.hideForPhone === true);
  }

  placeOf(widget: Widget): Place {
    const place = this.#places.get(widget);
    return place?.cells ? place : placeOf(widget);
  }

  /** The widget's own setting for the present width replaces the general one. */
  hasBorder(widget: Widget): boolean {
    const { name } = this.breakpoint;
    if (isTabWidget(widget)) return tabSettingOf(widget, name).showBorder === true;
    const { showBorder } = ownSettingOf(widget, name) ?? widget.properties ?? {};
    return showBorder === true;
  }

  /** The class that the server's style sheet has for a tab widget at the present width. */
  tabStyleOf(tabWidget: Widget): string {
    return tabSettingOf(tabWidget, this.breakpoint.name).tabStyle ?? "";
  }

  /** Its tabs have no bar, but follow each other under the finger. */
  isCarousel(tabWidget: Widget): boolean {
    return tabSettingOf(tabWidget, this.breakpoint.name).tabType === "carousel";
  }

  /** The position of the tab on show. */
  activeTabOf(tabWidget: Widget): number {
    const position = this.activeTabs.get(tabWidget.id) ?? tabWidget.activeTab ?? 0;
    return this.tabs.get(tabWidget)?.[position] ? position : 0;
  }

  selectTab(tabWidget: Widget, position: number): void {
    if (position === this.activeTabOf(tabWidget) || !this.tabs.get(tabWidget)?.[position]) return;
    this.activeTabs.set(tabWidget.id, position);
    this.events.fireEvent("changed");
  }

  /** The page has become this wide. */
  resize(width: number): void {
    const { breakpoint } = this;
    const carousels = [...this.tabs.keys()].filter(this.isCarousel);
    this.width = width;
    if (this.breakpoint === breakpoint) return;
    // Tabs that are shown in another way begin anew, unless one of them fills the page.
    for (const tabWidget of this.tabs.keys()) {
      const isChanged = this.isCarousel(tabWidget) !== carousels.includes(tabWidget);
      if (isChanged && !this.filling.includes(tabWidget)) this.activeTabs.delete(tabWidget.id);
    }
    this.events.fireEvent("breakpointchange", this.breakpoint);
  }

  /** The grid has become longer than the page or no longer is so, or was moved there. */
  setScroll({ isOverflowing, isAtEnd }: PageScroll): void {
    this.panMode.isAtEnd = isAtEnd;
    if (isOverflowing === this.panMode.isOverflowing) return;
    this.panMode.isOverflowing = isOverflowing;
    if (this.panMode.isOffered) this.events.fireEvent("overflow");
  }

  fillPage(widget: Widget): void {
    if (!this.allWidgets.includes(widget) || isTabWidget(widget)) return;
    this.maximized = widget;
    const around = this.#tabWidgetAround(widget);
    if (around) this.activeTabs.set(around.id, this.#tabWith(widget, around));
    this.events.fireEvent("changed");
  }

  restore(): void {
    const widget = this.maximized;
    this.maximized = undefined;
    this.panMode.isWanted = true;
    if (widget) this.events.fireEvent("restored", widget);
    if (this.panMode.isOffered) this.events.fireEvent("overflow");
  }

  replace(old: Widget, widget: Widget): void {
    this.#places.set(widget, this.placeOf(old));
    this.#places.delete(old);
    this.allWidgets = this.allWidgets.map((each) => (each === old ? widget : each));
    if (this.maximized === old) this.maximized = widget;
  }

  stateOf(widget: Widget): PlaceState {
    return {
      isMaximized: widget === this.maximized,
      ...(isTabWidget(widget) && { activeTab: this.activeTabOf(widget) }),
    };
  }

  #tabWidgetAround(widget: Widget): Widget | undefined {
    return [...this.tabs.keys()].find((tabWidget) => this.#tabWith(widget, tabWidget) >= 0);
  }

  #tabWith(widget: Widget, tabWidget: Widget): number {
    return (this.tabs.get(tabWidget) ?? []).findIndex(({ widgets }) => widgets.includes(widget));
  }
}
