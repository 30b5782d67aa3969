import type { App } from "../app/App.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import { encodeParameters, pageOf, stepsSince } from "./historyState.ts";

/** The entry of the history that remembers an open dashboard as its user leaves it. */
export class HistoryEntry {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #page: number;
  /** What the user had done to the widgets when the dashboard was saved: it is part of it now. */
  #saved: readonly WidgetParameter[] | undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#page = pageOf(app.routes.state);
  }

  /**
   * The server has kept the dashboard under this id, with all steps so far. From now on the address
   * names it, and only what is done later has to be remembered.
   */
  markSaved(id: string): void {
    const { closed, parameters } = this.#dashboard;
    if (closed.aborted || this.#isExplored) return;
    this.#saved = parameters.toList();
    this.#app.routes.rename(`dashboards/${id}`);
    this.remember();
  }

  /** Keeps the present look. The user may be on the way to another page already. */
  remember(): void {
    // The original can be opened anew, but an explored copy has no other name than its handle.
    this.#remember(this.#isExplored);
  }

  rememberAll(): void {
    // The handle stands for the dashboard as it was before it was saved.
    this.#remember(this.#saved === undefined);
  }

  get #isExplored(): boolean {
    return this.#dashboard.description.currentMode === "explore";
  }

  #remember(withHandle: boolean): void {
    const { routes } = this.#app;
    const { closed, parameters, sid, steps, widgetStates } = this.#dashboard;
    if (closed.aborted || pageOf(routes.state) !== this.#page) return;
    const widgets = encodeParameters(stepsSince(this.#saved ?? [], parameters.toList()));
    routes.replaceState({
      dbParams: { ...steps, widgets },
      widgetState: widgetStates,
      ...(withHandle && sid !== undefined && { sid }),
    });
  }
}
