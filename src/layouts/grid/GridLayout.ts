import { makeAutoObservable, observable, observableRef } from "mobx";
import { Events } from "../../core/Events.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { typeOf } from "../../widgets/widgetTypes.ts";
import type { Layout, LayoutEvents, PlaceState } from "../Layout.ts";
import { type BreakpointConfig, calculateCurrentBreakpoint } from "./breakpoints.ts";
import type { CellToPlace, LayoutConfig } from "./placeCells.ts";
import { isTabWidget, readTabs, type Tab } from "./tabs.ts";

/** Narrower pages are a phone's, on which grids that were made for a desk become hard to read. */
const PHONE_WIDTH = 600;
/** A chart or a grid with its header. */
const LEAST_HEIGHT = 240;
/** One value and its scale. */
const LEAST_GAUGE_HEIGHT = 144;
const LEAST_TABS_HEIGHT = 360;

/** A free grid for each width of the screen. Tab widgets on it hold further widgets. */
export class GridLayout implements Layout {
  readonly events = new Events<LayoutEvents>();
  readonly #configs: readonly BreakpointConfig[];
  /** By the id of the tab widget, which of its tabs was chosen. */
  readonly activeTabs = observable.map<number, number>();
  /** Those too that are hidden at the present width. */
  allWidgets: readonly Widget[];
  /** Of the page. Until it is known, the page is taken for the smallest. */
  width = 0;
  maximized: Widget | undefined = undefined;

  constructor(configs: readonly BreakpointConfig[], widgets: readonly Widget[]) {
    this.#configs = configs;
    this.allWidgets = widgets;
    makeAutoObservable(
      this,
      { events: false, activeTabs: false, allWidgets: observableRef, maximized: observableRef },
      { autoBind: true },
    );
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
    return new Map(tabWidgets.map((widget) => [widget, readTabs(widget, this.allWidgets)]));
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
    const path = [widget, this.#tabWidgetAround(widget)];
    return path.some((each) => each?.properties?.hideForPhone === true);
  }

  /** The widget's own setting for the present width replaces the general one. */
  hasBorder(widget: Widget): boolean {
    const { showBorder, breakpoints } = widget.properties ?? {};
    const settings = (breakpoints ?? []) as readonly { name?: string; showBorder?: boolean }[];
    const own = settings.find(({ name }) => name === this.breakpoint.name);
    return (own ? own.showBorder : showBorder) === true;
  }

  /** What decides about the place of a widget on its grid. */
  describeCell(widget: Widget): CellToPlace {
    const layoutConfig = (widget.properties?.layoutConfig ?? []) as readonly LayoutConfig[];
    return { layoutConfig, leastHeight: this.width < PHONE_WIDTH ? leastHeightOf(widget) : 0 };
  }

  /** The position of the tab on show. */
  activeTabOf(tabWidget: Widget): number {
    const position = this.activeTabs.get(tabWidget.id) ?? tabWidget.activeTab ?? 0;
    return this.tabs.get(tabWidget)?.[position] ? position : 0;
  }

  selectTab(tabWidget: Widget, position: number): void {
    if (position === this.activeTabOf(tabWidget)) return;
    this.activeTabs.set(tabWidget.id, position);
    this.events.fireEvent("changed");
  }

  /** The page has become this wide. */
  resize(width: number): void {
    const count = this.visibleWidgets.length;
    this.width = width;
    if (this.visibleWidgets.length !== count) this.events.fireEvent("changed");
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
    if (widget) this.events.fireEvent("restored", widget);
  }

  replace(old: Widget, widget: Widget): void {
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

function leastHeightOf(widget: Widget): number {
  if (isTabWidget(widget)) return LEAST_TABS_HEIGHT;
  if (widget.kind === "gauge" && widget.properties?.mode !== "grid") return LEAST_GAUGE_HEIGHT;
  // Texts, pictures and buttons are as high as their author wants them.
  return typeOf(widget).isSelfContained ? 0 : LEAST_HEIGHT;
}
