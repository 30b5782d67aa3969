import { runInAction } from "mobx";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { DateRange } from "../../widgets/DateRanges.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";
import { createInertHost } from "../createInertHost.ts";
import type { ToolbarSelection } from "../toolbar/ToolbarSelection.ts";
import { hasComparisonContent } from "./readComparisonTable.ts";

/** The date ranges that the user has selected in the dashboard's charts, and the page that compares them. */
export class SelectedDates implements ToolbarSelection {
  readonly #dashboard: Dashboard;
  readonly kind = "dates";
  readonly backButtonId = "interactionBackBtn";
  /** The host of the widgets on the page that compares dates. Undefined while this page is closed. */
  comparisonHost: WidgetHost | undefined = undefined;

  constructor(dashboard: Dashboard) {
    this.#dashboard = dashboard;
    observeFields(this);
    const clearIfEmpty = () => {
      if (this.count === 0) this.clear();
    };
    dashboard.events.on("dateselection", clearIfEmpty, dashboard.closed);
  }

  get count(): number {
    return this.#dashboard.dateRanges.all.length;
  }

  get countText(): string {
    return format(this.#dashboard.texts.SELECTED_WITH_NUM, this.count);
  }

  get actions(): ToolbarSelection["actions"] {
    const text = this.#dashboard.texts.IDS_COMPARE;
    return [{ id: "compareDateRanges", text, run: () => void this.requestComparison() }];
  }

  /** The widgets for which the server has sent a comparison of the selected dates. */
  get comparedWidgets(): readonly Widget[] {
    return this.#dashboard.widgets.filter(({ rangeGrid }) => hasComparisonContent(rangeGrid));
  }

  /** Requests the figures of all selected dates, and opens the page that compares them. */
  async requestComparison(): Promise<void> {
    const { dateRanges, parameters, update, widgets } = this.#dashboard;
    this.#discardComparison();
    const widgetsWithDates = widgets.filter(({ id }) => dateRanges.forWidget(id).length > 0);
    const changes = widgetsWithDates.map(({ id }) => {
      const selectedDateRanges = dateRanges.forWidget(id).map(toServerDateRange);
      return parameters.beginChange(id, { parameters: { selectedDateRanges } });
    });
    const widgetIds = JSON.stringify(widgetsWithDates.map(({ id }) => id));
    const isDone = await update(undefined, { fields: { widgetIds, fullWidgetRefresh: false } });
    runInAction(() => {
      for (const change of changes) isDone ? change.commit() : change.revert();
      // Don't open the page if the user has removed all selected dates during the request.
      if (this.count === 0) this.clear();
      else if (isDone) this.openComparison();
    });
    this.#dashboard.saveToHistory();
  }

  openComparison(): void {
    this.comparisonHost = createInertHost(this.#dashboard);
    this.#dashboard.loadVisibleWidgets();
  }

  /**
   * The widgets with selected dates, while the page that compares these dates is open. They must be loaded
   * even if the dashboard hides them.
   */
  get widgetsInOpenComparison(): readonly Widget[] {
    const { parameters, widgets } = this.#dashboard;
    if (!this.comparisonHost) return [];
    return widgets.filter(({ id }) => parameters.getWidgetParameter(id, "selectedDateRanges"));
  }

  /** Returns to the dashboard, where the dates are still selected. */
  closeComparison(): void {
    this.comparisonHost = undefined;
  }

  clear(): void {
    const { dateRanges, parameters, saveToHistory, widgets } = this.#dashboard;
    for (const { id } of widgets) {
      if (!parameters.getWidgetParameter(id, "selectedMembersForDateRange")) continue;
      parameters.updateWidgetParameter(id, "selectedMembersForDateRange", null);
    }
    this.#discardComparison();
    dateRanges.clear();
    saveToHistory();
  }

  #discardComparison(): void {
    const { parameters, widgets } = this.#dashboard;
    for (const widget of widgets) {
      widget.rangeGrid = undefined;
      if (!parameters.getWidgetParameter(widget.id, "selectedDateRanges")) continue;
      parameters.updateWidgetParameter(widget.id, "selectedDateRanges", null);
    }
  }
}

/**
 * The server identifies dates by the texts that it has sent in its charts, so these are sent back unchanged.
 */
function toServerDateRange({ id, xMinDate, xMaxDate }: DateRange) {
  return { startDate: xMinDate, endDate: xMaxDate, id };
}
