import { makeAutoObservable } from "mobx";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { format } from "../../text/texts.ts";
import type { Choice } from "../toolbar/Choice.ts";

/** The stretches of time that are marked on the charts of a dashboard, to be compared. */
export class MarkedDates implements Choice {
  readonly #dashboard: Dashboard;
  readonly state = "dates";
  readonly backId = "interactionBackBtn";

  constructor(dashboard: Dashboard) {
    this.#dashboard = dashboard;
    makeAutoObservable(this, { state: false, backId: false }, { autoBind: true });
  }

  get count(): number {
    return this.#dashboard.dateRanges.all.length;
  }

  get countText(): string {
    return format(this.#dashboard.texts.SELECTED_WITH_NUM, this.count);
  }

  get actions(): Choice["actions"] {
    return [];
  }

  clear(): void {
    const { dateRanges, parameters, remember } = this.#dashboard;
    for (const id of new Set(dateRanges.all.map(({ widgetId }) => widgetId))) {
      parameters.updateWidgetParameter(id, "selectedMembersForDateRange", null);
    }
    dateRanges.clear();
    remember();
  }
}
