import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { noSelection, selectionFields } from "../filters/selections.ts";
import { withdrawSelections } from "../interaction/search/withdrawSelections.ts";
import { withdrawButtons } from "../widgets/button/buttonSteps.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetUpdate } from "../widgets/WidgetHost.ts";
import type { Dashboard } from "./Dashboard.ts";
import { clientFields, filterFields, stateFields, widgetFields } from "./requestFields.ts";
import { Updates } from "./Updates.ts";
import type { WidgetLoads } from "./WidgetLoads.ts";

/** The actions that tell the server how the widgets look. */
const ACTIONS_WITH_STATES = ["open", "update", "share"];

/** What is asked of the server about an open dashboard, with all that it must know of it. */
export class Requests {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #names: RequestFields;
  readonly updates: Updates;

  /** `names` are the fields by which all requests name the dashboard. */
  constructor(app: App, dashboard: Dashboard, loads: WidgetLoads, names: RequestFields) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#names = names;
    this.updates = new Updates(app, dashboard, loads);
  }

  complete(fields: RequestFields): RequestFields {
    const { editor, features, filters, layout, parameters, widgetStates } = this.#dashboard;
    const visible = layout.visibleWidgets.map(({ id }) => id);
    const namesWidgets = Boolean(fields.widgetId || fields.widgetIds) || visible.length === 0;
    return {
      ...clientFields(this.#app, fields.isSingleLayout === undefined),
      ...this.#nameIn(fields),
      ...(ACTIONS_WITH_STATES.includes(String(fields.action)) && stateFields(widgetStates)),
      ...(!namesWidgets && { widgetIds: JSON.stringify(visible) }),
      ...widgetFields(parameters),
      ...filterFields(filters, features, fields),
      ...editor.fields,
      ...fields,
    };
  }

  #nameIn({ action, id }: RequestFields): RequestFields {
    const { openedId, sid } = this.#dashboard;
    // What happens in the catalogue has a path and type of its own, beside those that led here.
    if (action === "save" || action === "tree") return { id: openedId, sid };
    // One that brings the id of a copy is not about what the handle stands for.
    return id === undefined || id === openedId ? { ...this.#names, sid } : {};
  }

  /** Without a widget, the change is one of the whole dashboard. */
  async update(widget: Widget | undefined, update: WidgetUpdate): Promise<boolean> {
    const { updates } = this;
    const dashboard = this.#dashboard;
    const { features, filters: before, parameters, widgets } = dashboard;
    const { fields, filters = before, merge, once = {}, skipFilters } = update;
    const chosenBefore = this.#chosen;
    const changed = [
      ...before.filter((filter) => !filters.includes(filter)),
      ...filters.filter((filter) => !before.includes(filter)),
    ];
    const withdrawn = [
      ...withdrawButtons(changed, widgets, parameters),
      ...withdrawSelections(changed, parameters),
    ];
    const change = widget && parameters.begin(widget.id, update);
    dashboard.filters = filters;
    const order = updates.asked + 1;
    const passing = widget && parameters.begin(widget.id, { parameters: once });
    const asked = updates.ask(
      { widgetId: widget?.id, ...(skipFilters && noSelection(features)), ...fields },
      {},
      merge,
    );
    passing?.takeBack();
    const answer = await asked;
    for (const each of [change, ...withdrawn]) {
      if (answer.ok) each?.settle();
      else each?.takeBack();
    }
    if (!answer.ok) {
      const isChange = update.parameters ?? update.downLevel ?? update.filters;
      if (isChange) updates.refuse(order, widget?.id, { filters, before });
    } else if (update.filters || this.#chosen !== chosenBefore) {
      // Steps can set filters, too. The answer need not name the widgets that this has changed.
      updates.outdateBefore(order);
    }
    dashboard.remember();
    if (!answer.ok) this.#app.connection.showFailure(answer);
    return answer.ok;
  }

  /** What is selected in the filters of the dashboard. */
  get #chosen(): string {
    const { features, filters } = this.#dashboard;
    return JSON.stringify(selectionFields(filters, features));
  }
}
