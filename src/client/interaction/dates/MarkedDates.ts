import { runInAction } from "mobx";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { DateRange } from "../../widgets/DateRanges.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";
import { createInertHost } from "../createInertHost.ts";
import type { ToolbarSelection } from "../toolbar/ToolbarSelection.ts";
import { hasRangeFigures } from "./readRangeGrid.ts";

/** The date ranges that the user has selected in the dashboard's charts, and the page that compares them. */
export class MarkedDates implements ToolbarSelection {
  readonly #dashboard: Dashboard;
  readonly state = "dates";
  readonly backId = "interactionBackBtn";
  /** Draws the widgets on the page that compares dates. Undefined while this page is closed. */
  pageHost: WidgetHost | undefined = undefined;

  constructor(dashboard: Dashboard) {
    this.#dashboard = dashboard;
    observeFields(this);
    const clearWithoutMarks = () => {
      if (this.count === 0) this.clear();
    };
    dashboard.events.on("dateselection", clearWithoutMarks, dashboard.closed);
  }

  get count(): number {
    return this.#dashboard.dateRanges.all.length;
  }

  get countText(): string {
    return format(this.#dashboard.texts.SELECTED_WITH_NUM, this.count);
  }

  get actions(): ToolbarSelection["actions"] {
    const text = this.#dashboard.texts.IDS_COMPARE;
    return [{ id: "compareDateRanges", text, run: () => void this.compare() }];
  }

  /** The widgets for which the server has compared the selected dates. */
  get comparedWidgets(): readonly Widget[] {
    return this.#dashboard.widgets.filter(({ rangeGrid }) => hasRangeFigures(rangeGrid));
  }

  /** Requests the figures of all selected dates, and opens the page that compares them. */
  async compare(): Promise<void> {
    const { dateRanges, parameters, update, widgets } = this.#dashboard;
    this.#clearComparison();
    const marked = widgets.filter(({ id }) => dateRanges.of(id).length > 0);
    const changes = marked.map(({ id }) => {
      const selectedDateRanges = dateRanges.of(id).map(describeRange);
      return parameters.beginChange(id, { parameters: { selectedDateRanges } });
    });
    const widgetIds = JSON.stringify(marked.map(({ id }) => id));
    const isDone = await update(undefined, { fields: { widgetIds, fullWidgetRefresh: false } });
    runInAction(() => {
      for (const change of changes) isDone ? change.commit() : change.revert();
      // The user has removed all selected dates while the request was running.
      if (this.count === 0) this.clear();
      else if (isDone) this.openPage();
    });
    this.#dashboard.saveToHistory();
  }

  openPage(): void {
    this.pageHost = createInertHost(this.#dashboard);
    this.#dashboard.loadVisibleWidgets();
  }

  /**
   * The widgets that the open page compares. They must be loaded even if they are hidden in the dashboard.
   */
  get widgetsOnPage(): readonly Widget[] {
    const { parameters, widgets } = this.#dashboard;
    if (!this.pageHost) return [];
    return widgets.filter(({ id }) => parameters.getWidgetParameter(id, "selectedDateRanges"));
  }

  /** Returns to the dashboard, where the dates are still selected. */
  closePage(): void {
    this.pageHost = undefined;
  }

  clear(): void {
    const { dateRanges, parameters, saveToHistory, widgets } = this.#dashboard;
    for (const { id } of widgets) {
      if (!parameters.getWidgetParameter(id, "selectedMembersForDateRange")) continue;
      parameters.updateWidgetParameter(id, "selectedMembersForDateRange", null);
    }
    this.#clearComparison();
    dateRanges.clear();
    saveToHistory();
  }

  #clearComparison(): void {
    const { parameters, widgets } = this.#dashboard;
    for (const widget of widgets) {
      widget.rangeGrid = undefined;
      if (!parameters.getWidgetParameter(widget.id, "selectedDateRanges")) continue;
      parameters.updateWidgetParameter(widget.id, "selectedDateRanges", null);
    }
  }
}

/** The server identifies dates by the texts in its charts, so they are sent back unchanged. */
function describeRange({ id, xMinDate, xMaxDate }: DateRange) {
  return { startDate: xMinDate, endDate: xMaxDate, id };
}
