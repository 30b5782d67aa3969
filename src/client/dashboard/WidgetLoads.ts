import { makeAutoObservable, observable } from "mobx";
import type { LoadState } from "../widgets/frame/FrameHost.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Dashboard } from "./Dashboard.ts";

/** Fetches the data of widgets that came without any, as soon as they are seen. */
export class WidgetLoads {
  readonly #dashboard: Dashboard;
  readonly #states = observable.map<Widget, LoadState>([], { deep: false });

  constructor(dashboard: Dashboard) {
    this.#dashboard = dashboard;
    makeAutoObservable(this, {}, { autoBind: true });
  }

  stateOf(widget: Widget): LoadState | undefined {
    return this.#states.get(widget);
  }

  /** Fetches what has come into view; older servers send all data at once. */
  loadVisible(): void {
    const { features, isOffline, layout } = this.#dashboard;
    if (isOffline || !features.hasFeature("lazyLoadWidgets")) return;
    const visible = new Set(layout.visibleWidgets);
    // What failed gets another try when it is seen again, not whenever something else arrives.
    for (const [widget, state] of this.#states) {
      if (state !== "loading" && !visible.has(widget)) this.#states.delete(widget);
    }
    const missing = [...visible].filter((widget) => !widget.isLoaded && !this.#states.has(widget));
    if (missing.length > 0) void this.#loadAll(missing);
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

  /** One question for all that came into view together. */
  async #loadAll(widgets: readonly Widget[]): Promise<void> {
    for (const widget of widgets) this.#states.set(widget, "loading");
    const ids = widgets.map(({ id }) => id);
    const named = ids.length === 1 ? { widgetId: ids[0] } : { widgetIds: JSON.stringify(ids) };
    // A renewed session fetches by itself what is missing.
    const answer = await this.#dashboard.ask(named, { mask: false, isQuiet: true });
    for (const widget of widgets) this.#states.delete(widget);
    if (answer.ok) {
      // There is no more to be had, whatever the server says of it.
      for (const widget of widgets) if (answer.isNews(widget.id)) widget.isLoaded = true;
      return this.loadVisible();
    }
    // One that the server can't work out must not take the others with it.
    if (answer.reason === "server" && widgets.length > 1) {
      await Promise.all(widgets.map((widget) => this.#loadAll([widget])));
    } else if (answer.message !== "") {
      for (const widget of widgets) this.#states.set(widget, { failure: answer.message });
    }
  }
}
