import { isSameId, type WidgetId } from "../../src/embedded/host/HostApi.ts";
import { isObject, type JsonObject, toList } from "../../src/shared/core/json.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";
import type { BreakpointConfig } from "../../src/shared/dashboard-grid/breakpoints.ts";
import type { GridItems, LayoutItem } from "../../src/shared/dashboard-grid/layout/layoutItems.ts";
import type { LayoutChange } from "../../src/shared/dashboard-grid/WidgetGrid.tsx";
import { layoutItemOf } from "../../src/shared/dashboard-grid/widgetEntries.ts";
import type { Viewer } from "../Viewer.ts";
import type { DropTarget } from "./DropTarget.ts";
import { addItem, makeRoom, movePastNextWidget, removeOverlapsAndGaps } from "./gridArrangement.ts";
import { ViewerRecord } from "./ViewerRecord.ts";
import { ViewerWidget, type WidgetLayout } from "./ViewerWidget.ts";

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
    this.#updateWidgets(answer.widgets);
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

  get #columnCount(): number {
    return this.breakpointConfigs[0]?.cols ?? 1;
  }

  findWidget(id: unknown): ViewerWidget | undefined {
    return this.widgets.find((widget) => isSameId(widget.id, id));
  }

  /** Returns the widgets of a tab. By default, returns all widgets that are not in a tab. */
  listGridWidgets(idsInTab?: readonly unknown[]): readonly ViewerWidget[] {
    if (idsInTab) return idsInTab.flatMap((id) => this.findWidget(id) ?? []);
    const inTabs = new Set(this.widgets.flatMap(({ tabs }) => tabs.flatMap(({ ids }) => ids)));
    return this.widgets.filter(({ id }) => !inTabs.has(Number(id)));
  }

  /** Returns the group of tabs that contains the widget. */
  findTabGroup({ id }: ViewerWidget): ViewerWidget | undefined {
    return this.widgets.find(({ tabs }) => tabs.some(({ ids }) => ids.includes(id)));
  }

  /**
   * Returns the width of a column in a group of tabs, relative to a column of the dashboard. A tab has as
   * many columns as the dashboard, but less room.
   */
  #getRelativeColumnWidth(group: ViewerWidget | undefined): number {
    return group ? (group.layout.size?.width ?? this.#columnCount) / this.#columnCount : 1;
  }

  /** Scrolls to a widget. If it is in a tab, opens this tab first. */
  scrollToWidget(widget: ViewerWidget): void {
    for (const group of this.widgets) {
      const tab = group.tabs.findIndex(({ ids }) => ids.includes(widget.id));
      if (tab >= 0) group.showTab(tab);
    }
    widget.callWhenVisible((element) => element.scrollIntoView({ block: "nearest" }));
  }

  /** Applies an answer about the dashboard, or about one of its widgets. */
  applyAnswer(answer: unknown): void {
    if (!isObject(answer)) return;
    const { widgets, otherWidgets, ...fields } = answer;
    // Ignore a late answer about another dashboard, because its widgets have the same ids.
    if (fields.sid !== undefined && fields.sid !== this.sid) return;
    if (widgets === undefined) this.findWidget(fields.id)?.record.apply(fields);
    else this.record.apply(fields);
    this.#updateWidgets(widgets);
    this.#updateWidgets(otherWidgets);
  }

  /** Requests a change of the dashboard or of one widget, and applies the answer. */
  async requestChange(
    path: string,
    body: object | URLSearchParams,
    widget?: ViewerWidget,
  ): Promise<void> {
    const { loading } = widget ?? this.#viewer;
    this.applyAnswer(
      await loading.trackPromise(this.#viewer.server.fetchOrShowError(path, { body })),
    );
  }

  /** Sends an action to the data handler, and applies the answer. */
  async sendAction(fields: Readonly<Record<string, unknown>>): Promise<void> {
    await this.requestChange(HANDLER, this.#makeForm(fields), this.findWidget(fields.widgetId));
  }

  /** Like `sendAction`, but rejects if the request fails, for views that show the failure themselves. */
  async sendActionOrThrow(fields: Readonly<Record<string, unknown>>): Promise<void> {
    this.applyAnswer(
      await this.#viewer.server.fetchData(HANDLER, { body: this.#makeForm(fields) }),
    );
  }

  #makeForm(fields: Readonly<Record<string, unknown>>): URLSearchParams {
    const form = new URLSearchParams({ SID: this.sid });
    for (const [name, value] of Object.entries(fields)) {
      if (value !== undefined) form.set(name, String(value));
    }
    return form;
  }

  /** Returns the path for a request about this dashboard, such as `api/dashboards/<sid>/layout`. */
  getRequestPath(...parts: readonly string[]): string {
    return ["api/dashboards", this.sid, ...parts].join("/");
  }

  /** Called when a widget was moved or resized within its grid. Widgets that it covers make room. */
  async moveWidget({ layout, layoutItem, oldItem, event }: LayoutChange): Promise<void> {
    if (!layoutItem) return;
    const putBack = this.#positionWidgets(layout);
    // The grid already shows its own layout. It only notices the next one after the page has been drawn.
    await new Promise((resolve) => setTimeout(resolve));
    putBack();
    const makeLayout = event.type === "keydown" ? movePastNextWidget : makeRoom;
    await this.#saveLayout(makeLayout(layout, layoutItem, oldItem, this.#columnCount));
  }

  /** Stores the positions of all widgets that have moved. */
  async #saveLayout(layout: GridItems): Promise<void> {
    const putBack = this.#positionWidgets(layout);
    const widgets = layout.flatMap(({ i, x, y, w: width, h: height }) => {
      const widget = this.widgets.find(({ key }) => key === i);
      return widget ? [{ id: widget.id, x, y, width, height }] : [];
    });
    if (
      !(await this.#viewer.server.fetchOrShowError(this.getRequestPath("layout"), {
        body: { widgets },
      }))
    )
      putBack();
  }

  /** Moves a widget to another grid: the dashboard's own, or that of a tab. */
  async moveWidgetToGrid(
    change: LayoutChange,
    item: LayoutItem,
    target: DropTarget,
  ): Promise<void> {
    const widget = this.widgets.find(({ key }) => key === item.i);
    if (!widget) return;
    // Until the server has answered, the widget stays on the old grid, at the position to which that grid has
    // moved it.
    const putBack = this.#positionWidgets(change.layout);
    // Keep about the same width on the screen.
    const ratio =
      this.#getRelativeColumnWidth(this.findTabGroup(widget)) /
      this.#getRelativeColumnWidth(this.findWidget(target.groupId));
    const width = Math.min(Math.max(Math.round(item.w * ratio), 1), this.#columnCount);
    const height = item.h;
    const path = this.getRequestPath("widgets", String(widget.id), "tab");
    const answer = await this.#viewer.server.fetchOrShowError(path, {
      body: { ...target, width, height },
    });
    putBack();
    if (!answer) return;
    this.applyAnswer(answer);
    const tab = this.findWidget(target.groupId)?.tabs[target.tab ?? 0];
    const others = this.listGridWidgets(tab?.ids).filter((other) => other !== widget);
    const x = Math.min(target.x, this.#columnCount - width);
    const moved = { ...item, x, y: target.y, w: width };
    await this.#saveLayout(addItem(others.map(toLayoutItem), moved, this.#columnCount));
    this.#removeGaps();
    // If there was no room, the widget is now below the others.
    this.scrollToWidget(widget);
  }

  /** Removes overlaps and gaps between widgets, on the dashboard's own grid and in tabs. */
  #removeGaps(): void {
    const tabs = this.widgets.flatMap((widget) => widget.tabs);
    for (const ids of [undefined, ...tabs.map((tab) => tab.ids)]) {
      this.#positionWidgets(
        removeOverlapsAndGaps(this.listGridWidgets(ids).map(toLayoutItem), this.#columnCount),
      );
    }
  }

  /** Moves widgets. The returned function moves them back, unless they have been moved again since. */
  #positionWidgets(layout: GridItems): () => void {
    const moves = layout.flatMap(({ i, x, y, w: width, h: height }) => {
      const widget = this.widgets.find(({ key }) => key === i);
      if (!widget) return [];
      const before = widget.layout;
      widget.layout = { ...before, position: { x, y }, size: { width, height } };
      return [{ widget, before, after: widget.layout }];
    });
    return () => {
      for (const { widget, before, after } of moves) {
        if (widget.layout === after) widget.layout = before;
      }
    };
  }

  async removeWidget(id: WidgetId): Promise<boolean> {
    const path = this.getRequestPath("widgets", String(id));
    if (!(await this.#viewer.server.fetchOrShowError(path, { method: "DELETE" }))) return false;
    const removed = this.findWidget(id);
    this.widgets = this.widgets.filter((widget) => widget !== removed);
    this.#removeGaps();
    return true;
  }

  async removeAllWidgets(): Promise<void> {
    const answer = await this.#viewer.server.fetchOrShowError(this.getRequestPath("widgets"), {
      method: "DELETE",
    });
    if (answer) this.widgets = [];
  }

  #updateWidgets(data: unknown): void {
    const answers = toList(data).filter(isObject);
    const isNew = (answer: JsonObject) => !this.findWidget(answer.id);
    for (const answer of answers) this.findWidget(answer.id)?.record.apply(answer);
    const added = answers.filter(isNew).map((answer) => new ViewerWidget(answer));
    // Sort the widgets row by row, because the Tab key follows this order. Later moves don't change the order
    // until the dashboard is opened again.
    added.sort((one, other) => compareRows(one.layout, other.layout));
    if (added.length === 0) return;
    this.widgets = [...this.widgets, ...added];
    this.#removeGaps();
  }
}

function compareRows({ position: one }: WidgetLayout, { position: other }: WidgetLayout): number {
  return (one?.y ?? 0) - (other?.y ?? 0) || (one?.x ?? 0) - (other?.x ?? 0);
}

function toLayoutItem({ key, layout }: ViewerWidget): LayoutItem {
  return layoutItemOf({ key, renderable: null, layouts: [layout] }, layout.breakpointName);
}
