import type { App } from "../app/App.ts";
import type { Dashboard } from "./Dashboard.ts";
import { type DashboardHistoryState, pageOf } from "./historyState.ts";

/** The entry of the history that remembers an open dashboard as its user leaves it. */
export class HistoryEntry {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #page: number;
  /** The server keeps the user's steps with the dashboard itself. */
  #isStored: boolean;
  #isCopied = false;

  constructor(app: App, dashboard: Dashboard, isStored = false) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#page = pageOf(app.routes.state);
    this.#isStored = isStored;
  }

  /** The user has saved the dashboard in its own place, with all steps so far. */
  markStored(): void {
    this.#isStored = true;
    this.rememberAll();
  }

  /**
   * The user has saved a copy: from now on the address names it. The server knows the steps so far
   * as part of it, so they can't be asked for again. What is explored has its handle alone.
   */
  markCopied(id: string): void {
    const { closed, description } = this.#dashboard;
    if (closed.aborted || description.currentMode === "explore") return;
    this.#isCopied = true;
    this.#app.routes.rename(`dashboards/${id}`);
    this.remember();
  }

  /** Keeps the present look. The user may be on the way to another page already. */
  remember(more: DashboardHistoryState = {}): void {
    const { routes } = this.#app;
    const { closed, description, steps, widgetStates } = this.#dashboard;
    if (closed.aborted || pageOf(routes.state) !== this.#page) return;
    if (this.#isCopied) {
      routes.replaceState({ widgetState: widgetStates });
      return;
    }
    const needsHandle = this.#isStored || description.currentMode === "explore";
    routes.replaceState({
      dbParams: steps,
      widgetState: widgetStates,
      // The original can be opened anew, but an explored copy has no other name than its handle.
      ...(needsHandle && this.#handle),
      ...(this.#isStored && { isStored: true }),
      ...more,
    });
  }

  rememberAll(): void {
    this.remember(this.#handle);
  }

  get #handle(): DashboardHistoryState {
    const { sid } = this.#dashboard;
    return sid === undefined ? {} : { sid };
  }
}
