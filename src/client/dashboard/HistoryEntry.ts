import { compareStructural } from "mobx";
import type { App } from "../app/App.ts";
import { pageStateOf } from "../device/HistoryState.ts";
import type { Dashboard } from "./Dashboard.ts";

/**
 * Safari allows 100 changes of the history in 30 seconds. If each letter were stored, typing would exceed
 * this.
 */
const TYPING_DELAY_MS = 500;

/**
 * Stores the state of an open dashboard in its entry of the browser's history. After a reload, the user
 * continues with the same dashboard.
 */
export class HistoryEntry {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** The position of this entry in the browser's history. Undefined until the page shows the dashboard. */
  #position: number | undefined = undefined;
  /**
   * The new address of a dashboard that was just saved. The next call of `save` writes it to the history
   * entry.
   */
  #pendingRoute: string | undefined;
  #saveTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
  }

  attachToCurrentPosition(): void {
    this.#position = this.#app.routes.state.page;
    this.save();
  }

  /** Changes the id in the address at the next call of `save`. */
  setDashboardId(id: string): void {
    this.#pendingRoute = `dashboards/${id}`;
  }

  /**
   * Whether the browser is at this entry of its history, and the entry contains the handle of this dashboard.
   */
  get isCurrent(): boolean {
    const { page, sid } = this.#app.routes.state;
    return page === this.#position && sid === this.#dashboard.sid;
  }

  /** Stores the state of the dashboard in the history, unless the user has already gone to another page. */
  save(): void {
    clearTimeout(this.#saveTimer);
    this.#saveTimer = undefined;
    const { routes } = this.#app;
    const { closed, editor, interaction, saved, sid, serializedChanges, trail } = this.#dashboard;
    const { gridScrollPositions, newName, scrollTop } = this.#dashboard;
    if (closed.aborted || routes.state.page !== this.#position) return;
    if (this.#pendingRoute !== undefined) routes.changeAddress(this.#pendingRoute);
    this.#pendingRoute = undefined;
    const notes = interaction.knowledge.unsentDrafts;
    const state = {
      ...serializedChanges,
      widgetState: editor.widgetStates,
      ...(sid !== undefined && { sid }),
      ...(trail.length > 0 && { trail }),
      ...(saved && { saved }),
      ...(editor.unsavedDraftJson && { draft: editor.unsavedDraftJson }),
      ...(notes && { notes }),
      ...(newName !== undefined && { newName }),
      ...(scrollTop > 0 && { scrollTop }),
      ...(gridScrollPositions.size > 0 && { gridPlaces: [...gridScrollPositions] }),
    };
    // Browsers are slow to store the state, which may contain thousands of members. So skip this if nothing
    // has changed.
    if (!compareStructural(state, pageStateOf(routes.state))) routes.replaceState(state);
  }

  /** Stores the state within half a second. Call this for texts, which change with each letter. */
  readonly saveSoon = (): void => {
    this.#saveTimer ??= setTimeout(() => this.save(), TYPING_DELAY_MS);
  };
}
