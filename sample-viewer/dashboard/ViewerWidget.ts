import { computedStruct } from "mobx";
import { type JsonObject, toList, toObject } from "../../src/shared/core/json.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";
import type { DynamicWidgetEntry } from "../../src/shared/dashboard-grid/widgetEntries.ts";
import { LoadingState } from "./LoadingState.ts";
import { ViewerRecord } from "./ViewerRecord.ts";

export type WidgetLayout = NonNullable<DynamicWidgetEntry["layouts"]>[number];

interface Tab {
  readonly name: string;
  readonly ids: readonly number[];
}

/** A widget of the open dashboard, with its element in the page. */
export class ViewerWidget {
  readonly record: ViewerRecord;
  readonly loading = new LoadingState();
  /** The page draws the widget in this element, and the grid positions the element. */
  readonly element = document.createElement("div");
  layout: WidgetLayout;
  activeTab = 0;

  constructor(answer: JsonObject) {
    this.record = new ViewerRecord(answer);
    this.element.className = "viewer-cell";
    const [place] = Object(this.record.getPath("properties.layoutConfig"));
    this.layout = place ?? {};
    observeFields(this, { tabs: computedStruct });
  }

  get id(): number {
    return Number(this.record.get("id"));
  }

  get title(): string {
    return String(this.record.get("title") ?? "");
  }

  /** Identifies the widget's cell on the grid. */
  get key(): string {
    return `widget-${this.id}`;
  }

  get type(): string {
    return String(this.record.get("type")).toLowerCase();
  }

  get isGrid(): boolean {
    return this.record.getPath("properties.mode") === "grid";
  }

  /** The dates of the widget's figures, such as "1 Nov 2026 - 30 Nov 2026". */
  get datesText(): string {
    const setups = toList(this.record.getPath("context.dateSetupLabels")).map(toObject);
    return setups.map(({ label }) => label).join(" · ");
  }

  getEl(): Element {
    return this.element;
  }

  get canBePlacedInTabGroup(): boolean {
    return this.tabs.length === 0;
  }

  showTab(index: number): void {
    this.activeTab = index;
  }

  callWhenVisible(act: (element: HTMLElement) => void): void {
    const observer = new ResizeObserver(() => {
      if (this.element.offsetHeight === 0) return;
      observer.disconnect();
      act(this.element);
    });
    observer.observe(this.element);
  }

  /** The widget's title is its first button. */
  focusTitle(): void {
    this.callWhenVisible((element) =>
      element.querySelector("button")?.focus({ preventScroll: true }),
    );
  }

  /** Empty if the widget is not a group of tabs. */
  get tabs(): readonly Tab[] {
    const tabs = toList(this.record.get("tabs")).map(toObject);
    return tabs.map(({ tabName, widgets }) => ({
      name: String(tabName),
      ids: toList(widgets).map((one) => Number(toObject(one).widgetId)),
    }));
  }
}
