import { isSameId, type WidgetId } from "../../src/embedded/host/HostApi.ts";
import { isObject, type JsonObject, toList } from "../../src/shared/core/json.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";
import type { BreakpointConfig } from "../../src/shared/dashboard-grid/breakpoints.ts";
import type { GridItems, LayoutItem } from "../../src/shared/dashboard-grid/layout/layoutItems.ts";
import type { LayoutChange } from "../../src/shared/dashboard-grid/WidgetGrid.tsx";
import { layoutItemOf } from "../../src/shared/dashboard-grid/widgetEntries.ts";
import type { Viewer } from "../Viewer.ts";
import { addItem, arrange, makeRoom, pushOn } from "./arrange.ts";
import type { GridTarget } from "./gridTarget.ts";
import { ViewerRecord } from "./ViewerRecord.ts";
import { type Place, ViewerWidget } from "./ViewerWidget.ts";

const HANDLER = "DataHandler.ashx";

/** The open dashboard. The server stores the user's changes to it under its `sid`. */
export class Dashboard {
  readonly record: ViewerRecord;
  readonly #viewer: Viewer;
  widgets: readonly ViewerWidget[] = [];
  /** The members with which the figures are compared. The sample server ignores them. */
  benchmarkingOptions: unknown;

  constructor(answer: JsonObject, viewer: Viewer) {
    const { widgets: _, ...fields } = answer;
    this.record = new ViewerRecord({ ...fields, isSaved: true });
    this.#viewer = viewer;
    observeFields(this);
    this.#takeWidgets(answer.widgets);
  }

  get id(): string {
    return String(this.record.get("id"));
  }

  get name(): string {
    return String(this.record.get("name"));
  }

  get sid(): string {
    return String(this.record.get("sid"));
  }

  get breakpointConfigs(): readonly BreakpointConfig[] {
    return toList(this.record.getPath("preferences.breakpointConfigs"));
  }

  /** The settings of the grid, by breakpoint name. */
  get gridSettings() {
    const byName = <Value>(read: (config: BreakpointConfig) => Value) =>
      Object.fromEntries(this.breakpointConfigs.map((config) => [config.name, read(config)]));
    return {
      breakpointConfigs: this.breakpointConfigs,
      cols: byName(({ cols = 1 }) => cols),
      margin: byName(({ margin }) => [margin?.x ?? 0, margin?.y ?? 0] as const),
      containerPadding: byName(
        ({ containerPadding: padding }) => [padding?.x ?? 0, padding?.y ?? 0] as const,
      ),
    };
  }

  get #columns(): number {
    return this.breakpointConfigs[0]?.cols ?? 1;
  }

  findWidget(id: unknown): ViewerWidget | undefined {
    return this.widgets.find((widget) => isSameId(widget.id, id));
  }

  /** Returns the widgets of a tab. By default, returns all widgets that are not in a tab. */
  widgetsIn(ids?: readonly unknown[]): readonly ViewerWidget[] {
    if (ids) return ids.flatMap((id) => this.findWidget(id) ?? []);
    const inTabs = new Set(this.widgets.flatMap(({ tabs }) => tabs.flatMap(({ ids }) => ids)));
    return this.widgets.filter(({ id }) => !inTabs.has(Number(id)));
  }

  /** Returns the group of tabs that contains the widget. */
  groupOf({ id }: ViewerWidget): ViewerWidget | undefined {
    return this.widgets.find(({ tabs }) => tabs.some(({ ids }) => ids.includes(id)));
  }

  /**
   * Returns the width of a column in a group of tabs, relative to a column of the dashboard. A tab has as
   * many columns as the dashboard, but less room.
   */
  #shareOf(group: ViewerWidget | undefined): number {
    return group ? (group.place.size?.width ?? this.#columns) / this.#columns : 1;
  }

  /** Scrolls to a widget. If it is in a tab, opens this tab first. */
  reveal(widget: ViewerWidget): void {
    for (const group of this.widgets) {
      const tab = group.tabs.findIndex(({ ids }) => ids.includes(widget.id));
      if (tab >= 0) group.showTab(tab);
    }
    widget.whenShown((element) => element.scrollIntoView({ block: "nearest" }));
  }

  /** Applies an answer about the dashboard, or about one of its widgets. */
  apply(answer: unknown): void {
    if (!isObject(answer)) return;
    const { widgets, otherWidgets, ...fields } = answer;
    // Ignore a late answer about another dashboard, because its widgets have the same ids.
    if (fields.sid !== undefined && fields.sid !== this.sid) return;
    if (widgets === undefined) this.findWidget(fields.id)?.record.apply(fields);
    else this.record.apply(fields);
    this.#takeWidgets(widgets);
    this.#takeWidgets(otherWidgets);
  }

  /** Requests a change of the dashboard or of one widget, and applies the answer. */
  async change(path: string, body: object | URLSearchParams, widget?: ViewerWidget): Promise<void> {
    const { loading } = widget ?? this.#viewer;
    this.apply(await loading.until(this.#viewer.server.ask(path, { body })));
  }

  /** Sends an action to the data handler, and applies the answer. */
  async handle(fields: Readonly<Record<string, unknown>>): Promise<void> {
    await this.change(HANDLER, this.#writeForm(fields), this.findWidget(fields.widgetId));
  }

  /** Like `sendAction`, but rejects if the request fails, for views that show the failure themselves. */
  async save(fields: Readonly<Record<string, unknown>>): Promise<void> {
    this.apply(await this.#viewer.server.send(HANDLER, { body: this.#writeForm(fields) }));
  }

  #writeForm(fields: Readonly<Record<string, unknown>>): URLSearchParams {
    const form = new URLSearchParams({ SID: this.sid });
    for (const [name, value] of Object.entries(fields)) {
      if (value !== undefined) form.set(name, String(value));
    }
    return form;
  }

  /** Returns the path for a request about this dashboard, such as `api/dashboards/<sid>/layout`. */
  pathTo(...parts: readonly string[]): string {
    return ["api/dashboards", this.sid, ...parts].join("/");
  }

  /** Called when a widget was moved or resized within its grid. Widgets that it covers make room. */
  async moveWidget({ layout, layoutItem, oldItem, event }: LayoutChange): Promise<void> {
    if (!layoutItem) return;
    const putBack = this.#place(layout);
    // The grid already shows its own layout. It only notices the next one after the page has been drawn.
    await new Promise((resolve) => setTimeout(resolve));
    putBack();
    const settle = event.type === "keydown" ? pushOn : makeRoom;
    await this.#keep(settle(layout, layoutItem, oldItem, this.#columns));
  }

  /** Stores the positions of all widgets that have moved. */
  async #keep(layout: GridItems): Promise<void> {
    const putBack = this.#place(layout);
    const widgets = layout.flatMap(({ i, x, y, w: width, h: height }) => {
      const widget = this.widgets.find(({ key }) => key === i);
      return widget ? [{ id: widget.id, x, y, width, height }] : [];
    });
    if (!(await this.#viewer.server.ask(this.pathTo("layout"), { body: { widgets } }))) putBack();
  }

  /** Moves a widget to another grid: the dashboard's own, or that of a tab. */
  async moveToGrid(change: LayoutChange, item: LayoutItem, target: GridTarget): Promise<void> {
    const widget = this.widgets.find(({ key }) => key === item.i);
    if (!widget) return;
    // Until the server has answered, the widget stays on the old grid, at the position to which that grid has
    // moved it.
    const putBack = this.#place(change.layout);
    // Keep about the same width on the screen.
    const ratio =
      this.#shareOf(this.groupOf(widget)) / this.#shareOf(this.findWidget(target.groupId));
    const width = Math.min(Math.max(Math.round(item.w * ratio), 1), this.#columns);
    const height = item.h;
    const path = this.pathTo("widgets", String(widget.id), "tab");
    const answer = await this.#viewer.server.ask(path, { body: { ...target, width, height } });
    putBack();
    if (!answer) return;
    this.apply(answer);
    const tab = this.findWidget(target.groupId)?.tabs[target.tab ?? 0];
    const others = this.widgetsIn(tab?.ids).filter((other) => other !== widget);
    const x = Math.min(target.x, this.#columns - width);
    const moved = { ...item, x, y: target.y, w: width };
    await this.#keep(addItem(others.map(itemOf), moved, this.#columns));
    this.#tidy();
    // If there was no room, the widget is now below the others.
    this.reveal(widget);
  }

  /** Removes overlaps and gaps between widgets, on the dashboard's own grid and in tabs. */
  #tidy(): void {
    const tabs = this.widgets.flatMap((widget) => widget.tabs);
    for (const ids of [undefined, ...tabs.map((tab) => tab.ids)]) {
      this.#place(arrange(this.widgetsIn(ids).map(itemOf), this.#columns));
    }
  }

  /** Moves widgets. The returned function moves them back, unless they have been moved again since. */
  #place(layout: GridItems): () => void {
    const moves = layout.flatMap(({ i, x, y, w: width, h: height }) => {
      const widget = this.widgets.find(({ key }) => key === i);
      if (!widget) return [];
      const before = widget.place;
      widget.place = { ...before, position: { x, y }, size: { width, height } };
      return [{ widget, before, after: widget.place }];
    });
    return () => {
      for (const { widget, before, after } of moves) {
        if (widget.place === after) widget.place = before;
      }
    };
  }

  async removeWidget(id: WidgetId): Promise<boolean> {
    const path = this.pathTo("widgets", String(id));
    if (!(await this.#viewer.server.ask(path, { method: "DELETE" }))) return false;
    const removed = this.findWidget(id);
    this.widgets = this.widgets.filter((widget) => widget !== removed);
    this.#tidy();
    return true;
  }

  async clear(): Promise<void> {
    const answer = await this.#viewer.server.ask(this.pathTo("widgets"), { method: "DELETE" });
    if (answer) this.widgets = [];
  }

  #takeWidgets(given: unknown): void {
    const answers = toList(given).filter(isObject);
    const isNew = (answer: JsonObject) => !this.findWidget(answer.id);
    for (const answer of answers) this.findWidget(answer.id)?.record.apply(answer);
    const added = answers.filter(isNew).map((answer) => new ViewerWidget(answer));
    // Sort the widgets row by row, because the Tab key follows this order. Later moves don't change the order
    // until the dashboard is opened again.
    added.sort((one, other) => compareRows(one.place, other.place));
    if (added.length === 0) return;
    this.widgets = [...this.widgets, ...added];
    this.#tidy();
  }
}

function compareRows({ position: one }: Place, { position: other }: Place): number {
  return (one?.y ?? 0) - (other?.y ?? 0) || (one?.x ?? 0) - (other?.x ?? 0);
}

function itemOf({ key, place }: ViewerWidget): LayoutItem {
  return layoutItemOf({ key, renderable: null, layouts: [place] }, place.breakpointName);
}
