import { runInAction } from "mobx";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { DateRange } from "../../widgets/DateRanges.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";
import { lookOnly } from "../lookOnly.ts";
import type { Choice } from "../toolbar/Choice.ts";
import { hasFigures } from "./readRangeGrid.ts";

/** The stretches of time that are marked on the charts of a dashboard, and their comparison. */
export class MarkedDates implements Choice {
  readonly #dashboard: Dashboard;
  readonly state = "dates";
  readonly backId = "interactionBackBtn";
  /** Shows the compared widgets, as long as their page is open. */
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

  get actions(): Choice["actions"] {
    const text = this.#dashboard.texts.IDS_COMPARE;
    return [{ id: "compareDateRanges", text, run: () => void this.compare() }];
  }

  /** The widgets for which the server has compared dates. */
  get compared(): readonly Widget[] {
    return this.#dashboard.widgets.filter(({ rangeGrid }) => hasFigures(rangeGrid));
  }

  /** Asks for the figures of all marked dates, and opens the page that shows them. */
  async compare(): Promise<void> {
    const { dateRanges, parameters, update, widgets } = this.#dashboard;
    this.#forgetFigures();
    const marked = widgets.filter(({ id }) => dateRanges.of(id).length > 0);
    const changes = marked.map(({ id }) => {
      const selectedDateRanges = dateRanges.of(id).map(describeRange);
      return parameters.begin(id, { parameters: { selectedDateRanges } });
    });
    const widgetIds = JSON.stringify(marked.map(({ id }) => id));
    const isDone = await update(undefined, { fields: { widgetIds, fullWidgetRefresh: false } });
    runInAction(() => {
      for (const change of changes) isDone ? change.settle() : change.takeBack();
      // The user may have gone back meanwhile, and wants no comparison any more.
      if (this.count === 0) this.clear();
      else if (isDone) this.openPage();
    });
    this.#dashboard.remember();
  }

  openPage(): void {
    this.pageHost = lookOnly(this.#dashboard);
    this.#dashboard.loadVisible();
  }

  /** What the open page is about. Widgets behind others may have no figures yet, or old ones. */
  get onPage(): readonly Widget[] {
    const { parameters, widgets } = this.#dashboard;
    if (!this.pageHost) return [];
    return widgets.filter(({ id }) => parameters.getWidgetParameter(id, "selectedDateRanges"));
  }

  /** Back to the dashboard, where the dates are still marked. */
  closePage(): void {
    this.pageHost = undefined;
  }

  clear(): void {
    const { dateRanges, parameters, remember, widgets } = this.#dashboard;
    for (const { id } of widgets) {
      if (!parameters.getWidgetParameter(id, "selectedMembersForDateRange")) continue;
      parameters.updateWidgetParameter(id, "selectedMembersForDateRange", null);
    }
    this.#forgetFigures();
    dateRanges.clear();
    remember();
  }

  #forgetFigures(): void {
    const { parameters, widgets } = this.#dashboard;
    for (const widget of widgets) {
      widget.rangeGrid = undefined;
      if (!parameters.getWidgetParameter(widget.id, "selectedDateRanges")) continue;
      parameters.updateWidgetParameter(widget.id, "selectedDateRanges", null);
    }
  }
}

/** The server knows dates by the names that its charts give them. */
function describeRange({ id, xMinDate, xMaxDate }: DateRange) {
  return { startDate: xMinDate, endDate: xMaxDate, id };
}
