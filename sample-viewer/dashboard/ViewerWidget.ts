import { makeAutoObservable, observableRef } from "mobx";
import { type JsonObject, toObject } from "../../src/shared/core/json.ts";
import type { DynamicWidgetEntry } from "../../src/shared/dashboard-grid/widgetEntries.ts";
import { ViewerRecord } from "./ViewerRecord.ts";

type Place = NonNullable<DynamicWidgetEntry["layouts"]>[number];

interface Tab {
  readonly name: string;
  readonly ids: readonly number[];
}

/** What a widget waits for: a request of the page or of a view, or whatever answer comes next. */
type Waiting = "page" | "view" | "answer";

/** A widget of the open dashboard, and its frame in the page. */
export class ViewerWidget {
  readonly record: ViewerRecord;
  /** The page draws the widget in it, wherever the grid puts it. */
  readonly element = document.createElement("div");
  place: Place;
  waiting: ReadonlySet<Waiting> = new Set();

  constructor(answer: JsonObject) {
    this.record = new ViewerRecord(answer);
    this.element.className = "viewer-cell";
    const [place] = Object(this.record.getPath("properties.layoutConfig"));
    this.place = place ?? {};
    makeAutoObservable(
      this,
      { record: false, element: false, place: observableRef, waiting: observableRef },
      { autoBind: true },
    );
    this.record.onApply(() => this.setBusy("answer", false));
  }

  get id(): number {
    return Number(this.record.get("id"));
  }

  get title(): string {
    return String(this.record.get("title") ?? "");
  }

  /** Names its cell on the grid. */
  get key(): string {
    return `widget-${this.id}`;
  }

  get type(): string {
    return String(this.record.get("type")).toLowerCase();
  }

  get isGrid(): boolean {
    return this.record.getPath("properties.mode") === "grid";
  }

  /** Of a group of widgets. */
  get tabs(): readonly Tab[] {
    const tabs = this.record.get("tabs");
    return (Array.isArray(tabs) ? tabs : []).map((tab) => ({
      name: String(tab.tabName),
      ids: (Array.isArray(tab.widgets) ? tab.widgets : []).map((one: unknown) =>
        Number(toObject(one).widgetId),
      ),
    }));
  }

  get isBusy(): boolean {
    return this.waiting.size > 0;
  }

  setBusy(who: Waiting, isBusy: boolean): void {
    const others = [...this.waiting].filter((one) => one !== who);
    this.waiting = new Set(isBusy ? [...others, who] : others);
  }
}
