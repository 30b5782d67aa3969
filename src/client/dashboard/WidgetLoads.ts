import { makeAutoObservable, observable } from "mobx";
import type { RequestFields } from "../connection/Connection.ts";
import { SlotLayout } from "../layouts/slots/SlotLayout.ts";
import type { LoadState } from "../widgets/frame/FrameHost.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { Updated } from "./Updates.ts";

/** Fetches the data of widgets that came without any, as soon as they are seen. */
export class WidgetLoads {
  readonly #dashboard: Dashboard;
  readonly #states = observable.map<Widget, LoadState>([], { deep: false });
  readonly #outdated = new WeakSet<Widget>();

  constructor(dashboard: Dashboard) {
    this.#dashboard = dashboard;
    makeAutoObservable(this, {}, { autoBind: true });
  }

  stateOf(widget: Widget): LoadState | undefined {
    return this.#states.get(widget);
  }

  /** What the widget shows is not true any more. */
  outdate(widget: Widget): void {
    widget.isLoaded = false;
    this.#outdated.add(widget);
  }

  /** Fetches what has come into view. */
  loadVisible(): void {
    const { isOffline, layout } = this.#dashboard;
    if (isOffline) return;
    const visible = new Set(layout.visibleWidgets);
    // What failed gets another try when it is seen again, not whenever something else arrives.
    for (const [widget, state] of this.#states) {
      if (state !== "loading" && !visible.has(widget)) this.#states.delete(widget);
    }
    const missing = [...visible].filter(
      (widget) => this.#isMissing(widget) && !this.#states.has(widget),
    );
    if (missing.length > 0) void this.#loadAll(missing);
  }

  /** One widget no longer fills the page, for which alone the server has worked so far. */
  async loadBeside(restored: Widget): Promise<void> {
    const others = this.#dashboard.layout.visibleWidgets.filter((widget) => widget !== restored);
    if (others.length === 0) return;
    for (const widget of others) this.outdate(widget);
    const widgetIds = JSON.stringify(others.map(({ id }) => id));
    await this.#loadAll(others, { isSingleLayout: false, widgetIds });
  }

  /** The connection is back: what failed may well arrive now. */
  retry(): void {
    for (const [widget, state] of this.#states) {
      if (state !== "loading") this.#states.delete(widget);
    }
    this.loadVisible();
  }

  async load(widget: Widget): Promise<void> {
    if (this.#states.get(widget) !== "loading") await this.#loadAll([widget]);
  }

  /** Older servers send all data of fixed slots at once, whatever they say of it. */
  #isMissing(widget: Widget): boolean {
    if (widget.isLoaded) return false;
    const { features, layout } = this.#dashboard;
    const isLazy = features.hasFeature("lazyLoadWidgets") || !(layout instanceof SlotLayout);
    return isLazy || layout.filling.includes(widget) || this.#outdated.has(widget);
  }

  /** One question for all that came into view together, and one more for each that did not come. */
  async #loadAll(widgets: readonly Widget[], fields?: RequestFields): Promise<void> {
    const left = await this.#ask(widgets, fields);
    const lost = await Promise.all(left.map((widget) => this.#ask([widget])));
    // There is no more to be had.
    for (const widget of lost.flat()) this.#settle(widget);
  }

  /** Gives those that are worth a question of their own. They go on loading. */
  async #ask(
    widgets: readonly Widget[],
    fields: RequestFields = nameWidgets(widgets),
  ): Promise<readonly Widget[]> {
    for (const widget of widgets) this.#states.set(widget, "loading");
    // A renewed session fetches by itself what is missing.
    const answer = await this.#dashboard.ask(fields, { mask: false, isQuiet: true });
    if (answer.ok) return this.#take(widgets, answer);
    // One that the server can't work out must not take the others with it.
    if (answer.reason === "server" && widgets.length > 1) return widgets;
    for (const widget of widgets) {
      if (answer.message === "") this.#states.delete(widget);
      else this.#states.set(widget, { failure: answer.message });
    }
    return [];
  }

  /** Gives those that did not come, though others did: a server may take one widget at a time. */
  #take(widgets: readonly Widget[], { data, isNews }: Updated): readonly Widget[] {
    const told = new Set(data.widgets?.map(({ id }) => Number(id)));
    const left = widgets.filter(({ id }) => isNews(id) && told.size > 0 && !told.has(id));
    for (const widget of widgets) {
      if (!isNews(widget.id)) this.#states.delete(widget);
      else if (!left.includes(widget)) this.#settle(widget);
    }
    this.loadVisible();
    return left;
  }

  /** It has come, whatever the server says of it. */
  #settle(widget: Widget): void {
    widget.isLoaded = true;
    this.#states.delete(widget);
  }
}

function nameWidgets(widgets: readonly Widget[]): RequestFields {
  const [first, ...others] = widgets.map(({ id }) => id);
  return others.length === 0
    ? { widgetId: first }
    : { widgetIds: JSON.stringify([first, ...others]) };
}
