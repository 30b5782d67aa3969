import { makeAutoObservable, observable } from "mobx";
import type { LoadState } from "../widgets/FrameHost.ts";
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
    const { features, layout } = this.#dashboard;
    if (!features.hasFeature("lazyLoadWidgets")) return;
    const visible = new Set(layout.visibleWidgets);
    // What failed gets another try when it is seen again, not whenever something else arrives.
    for (const [widget, state] of this.#states) {
      if (state !== "loading" && !visible.has(widget)) this.#states.delete(widget);
    }
    for (const widget of visible) {
      if (!widget.isLoaded && !this.#states.has(widget)) void this.load(widget);
    }
  }

  /** The connection is back: what failed may well arrive now. */
  retry(): void {
    for (const [widget, state] of this.#states) {
      if (state !== "loading") this.#states.delete(widget);
    }
    this.loadVisible();
  }

  async load(widget: Widget): Promise<void> {
    if (this.#states.get(widget) === "loading") return;
    this.#states.set(widget, "loading");
    // A renewed session fetches by itself what is missing.
    const answer = await this.#dashboard.ask(
      { widgetId: widget.id },
      { mask: false, isQuiet: true },
    );
    this.#states.delete(widget);
    if (!answer.ok && answer.message !== "") {
      this.#states.set(widget, { failure: answer.message });
    }
    if (!answer.ok) return;
    // There is no more to be had, whatever the server says of it.
    if (answer.isNews(widget.id)) widget.isLoaded = true;
    this.loadVisible();
  }
}
