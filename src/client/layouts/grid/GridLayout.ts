import { observable } from "mobx";
import { EventEmitter } from "../../../shared/core/EventEmitter.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  type BreakpointConfig,
  calculateCurrentBreakpoint,
} from "../../../shared/dashboard-grid/breakpoints.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Layout, LayoutEvents, WidgetLayoutState } from "../Layout.ts";
import { type PageScroll, PanMode } from "../PanMode.ts";
import {
  breakpointSettingOf,
  isTabWidget,
  readTabs,
  type Tab,
  tabWidgetSettingOf,
} from "./tabs.ts";
import { readPlacement, type WidgetPlacement } from "./widgetPlacement.ts";

/**
 * A layout with a separate free grid for each range of page widths, such as that of phones. Tab widgets
 * contain further widgets.
 */
export class GridLayout implements Layout {
  readonly events = new EventEmitter<LayoutEvents>();
  readonly panMode = new PanMode(this);
  readonly #breakpoints: readonly BreakpointConfig[];
  /** Read only once, so that later answers about a widget don't move it. */
  readonly #placements: Map<Widget, WidgetPlacement>;
  /** The index of the selected tab, by the id of the tab widget. */
  readonly activeTabs = observable.map<number, number>();
  /** Includes the widgets that are hidden at the current width. */
  allWidgets: readonly Widget[];
  /** The width of the page, in pixels. */
  width: number;
  maximizedWidget: Widget | undefined = undefined;

  /** `width` is the expected width, until the page has been measured. */
  constructor(breakpoints: readonly BreakpointConfig[], widgets: readonly Widget[], width: number) {
    this.#breakpoints = breakpoints;
    this.#placements = new Map(widgets.map((widget) => [widget, readPlacement(widget)]));
    this.allWidgets = widgets;
    this.width = width;
    observeFields(this);
  }

  get currentBreakpoint(): BreakpointConfig {
    return calculateCurrentBreakpoint(this.#breakpoints, this.width) ?? {};
  }

  /** The widgets that are not hidden at the current width. */
  get widgets(): readonly Widget[] {
    return this.allWidgets.filter((widget) => !this.isHidden(widget));
  }

  get tabsByWidget(): ReadonlyMap<Widget, readonly Tab[]> {
    const tabWidgets = this.allWidgets.filter(isTabWidget);
    const others = this.allWidgets.filter((widget) => !isTabWidget(widget));
    const unplaced = new Map(others.map((widget) => [widget.id, widget]));
    return new Map(tabWidgets.map((widget) => [widget, readTabs(widget, unplaced)]));
  }

  get widgetsOutsideTabs(): readonly Widget[] {
    const inTabs = new Set(
      [...this.tabsByWidget.values()].flat().flatMap(({ widgets }) => widgets),
    );
    return this.allWidgets.filter((widget) => !inTabs.has(widget));
  }

  get visibleWidgets(): readonly Widget[] {
    if (this.maximizedWidget) return [this.maximizedWidget];
    const shownWidgets = this.widgetsOutsideTabs.flatMap((widget) => {
      const tabs = this.tabsByWidget.get(widget);
      return tabs ? (tabs[this.activeTabIndexOf(widget)]?.widgets ?? []) : widget;
    });
    return shownWidgets.filter((widget) => !this.isHidden(widget));
  }

  get pageFillingWidgets(): readonly Widget[] {
    if (!this.maximizedWidget) return [];
    const tabWidget = this.#findTabWidgetOf(this.maximizedWidget);
    return tabWidget ? [tabWidget, this.maximizedWidget] : [this.maximizedWidget];
  }

  get canMaximize(): boolean {
    return true;
  }

  /**
   * Designers can hide widgets on phones. A widget that fills the page stays visible when the device is
   * turned.
   */
  isHidden(widget: Widget): boolean {
    if (this.currentBreakpoint.name !== "mobile" || this.pageFillingWidgets.includes(widget))
      return false;
    const tabWidget = this.#findTabWidgetOf(widget);
    const tab =
      tabWidget && this.tabsByWidget.get(tabWidget)?.[this.#findTabIndex(widget, tabWidget)];
    // If a widget is alone in its tab, only the whole tab widget can be hidden. Otherwise, the tab would be
    // empty.
    const hideableWidgets = tab?.isSingle ? [tabWidget] : [widget, tabWidget];
    return hideableWidgets.some((each) => each?.properties?.hideForPhone === true);
  }

  placementOf(widget: Widget): WidgetPlacement {
    const placement = this.#placements.get(widget);
    return placement?.positions ? placement : readPlacement(widget);
  }

  /** The widget's setting for the current breakpoint replaces the general one. */
  hasBorder(widget: Widget): boolean {
    const { name } = this.currentBreakpoint;
    if (isTabWidget(widget)) return tabWidgetSettingOf(widget, name).showBorder === true;
    const { showBorder } = breakpointSettingOf(widget, name) ?? widget.properties ?? {};
    return showBorder === true;
  }

  /** Returns a class of the server's style sheet. */
  tabClassNameOf(tabWidget: Widget): string {
    return tabWidgetSettingOf(tabWidget, this.currentBreakpoint.name).tabStyle ?? "";
  }

  /** In a carousel, the user swipes from tab to tab, and there is no bar with the titles of the tabs. */
  isCarousel(tabWidget: Widget): boolean {
    return tabWidgetSettingOf(tabWidget, this.currentBreakpoint.name).tabType === "carousel";
  }

  activeTabIndexOf(tabWidget: Widget): number {
    const position = this.activeTabs.get(tabWidget.id) ?? tabWidget.activeTab ?? 0;
    return this.tabsByWidget.get(tabWidget)?.[position] ? position : 0;
  }

  selectTab(tabWidget: Widget, tabIndex: number): void {
    if (
      tabIndex === this.activeTabIndexOf(tabWidget) ||
      !this.tabsByWidget.get(tabWidget)?.[tabIndex]
    )
      return;
    this.activeTabs.set(tabWidget.id, tabIndex);
    this.events.fireEvent("changed");
  }

  updateWidth(width: number): void {
    const { currentBreakpoint } = this;
    const carousels = [...this.tabsByWidget.keys()].filter(this.isCarousel);
    this.width = width;
    if (this.currentBreakpoint === currentBreakpoint) return;
    // If a tab bar becomes a carousel or the reverse, the initial tab opens again, unless a widget in these
    // tabs fills the page.
    for (const tabWidget of this.tabsByWidget.keys()) {
      const isChanged = this.isCarousel(tabWidget) !== carousels.includes(tabWidget);
      if (isChanged && !this.pageFillingWidgets.includes(tabWidget))
        this.activeTabs.delete(tabWidget.id);
    }
    this.events.fireEvent("breakpointchange", this.currentBreakpoint);
  }

  /** Call when the page was scrolled, or its content has become longer or shorter. */
  updatePageScroll({ isOverflowing, isAtEnd }: PageScroll): void {
    this.panMode.isAtEnd = isAtEnd;
    if (isOverflowing === this.panMode.isOverflowing) return;
    this.panMode.isOverflowing = isOverflowing;
    if (this.panMode.isAvailable) this.events.fireEvent("overflow");
  }

  maximizeWidget(widget: Widget): void {
    if (!this.allWidgets.includes(widget) || isTabWidget(widget)) return;
    this.maximizedWidget = widget;
    const tabWidget = this.#findTabWidgetOf(widget);
    if (tabWidget) this.activeTabs.set(tabWidget.id, this.#findTabIndex(widget, tabWidget));
    this.events.fireEvent("changed");
  }

  restoreNormalSize(): void {
    const widget = this.maximizedWidget;
    this.maximizedWidget = undefined;
    this.panMode.isEnabledByUser = true;
    if (widget) this.events.fireEvent("restored", widget);
    if (this.panMode.isAvailable) this.events.fireEvent("overflow");
  }

  replaceWidget(oldWidget: Widget, newWidget: Widget): void {
    this.#placements.set(newWidget, this.placementOf(oldWidget));
    this.#placements.delete(oldWidget);
    this.allWidgets = this.allWidgets.map((each) => (each === oldWidget ? newWidget : each));
    if (this.maximizedWidget === oldWidget) this.maximizedWidget = newWidget;
  }

  layoutStateOf(widget: Widget): WidgetLayoutState {
    return {
      isMaximized: widget === this.maximizedWidget,
      ...(isTabWidget(widget) && { activeTab: this.activeTabIndexOf(widget) }),
    };
  }

  #findTabWidgetOf(widget: Widget): Widget | undefined {
    return [...this.tabsByWidget.keys()].find(
      (tabWidget) => this.#findTabIndex(widget, tabWidget) >= 0,
    );
  }

  #findTabIndex(widget: Widget, tabWidget: Widget): number {
    return (this.tabsByWidget.get(tabWidget) ?? []).findIndex(({ widgets }) =>
      widgets.includes(widget),
    );
  }
}
