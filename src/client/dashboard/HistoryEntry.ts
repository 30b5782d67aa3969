import { compareStructural } from "mobx";
import type { App } from "../app/App.ts";
import { pageStateOf } from "../device/HistoryState.ts";
import type { Dashboard } from "./Dashboard.ts";

/** Safari lets a page write to its history a hundred times in half a minute. Typing takes more. */
const TYPING_STEP_MS = 500;

/**
 * The entry of the history that remembers an open dashboard as its user leaves it, with the server's
 * handle: after a reload, the same opening goes on.
 */
export class HistoryEntry {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** Its position, once the dashboard is on show. */
  #position: number | undefined = undefined;
  /** Its address since it was saved, until the entry has that. */
  #route: string | undefined;
  #typing: ReturnType<typeof setTimeout> | undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
  }

  begin(): void {
    this.#position = this.#app.routes.state.page;
    this.remember();
  }

  /** The address names the dashboard by this id once its look is kept again. */
  moveTo(id: string): void {
    this.#route = `dashboards/${id}`;
  }

  /** The address names the dashboard, and this very opening of it. */
  get isHere(): boolean {
    const { page, sid } = this.#app.routes.state;
    return page === this.#position && sid === this.#dashboard.sid;
  }

  /** Keeps the present look. The user may be on the way to another page already. */
  remember(): void {
    clearTimeout(this.#typing);
    this.#typing = undefined;
    const { routes } = this.#app;
    const { closed, editor, interaction, saved, sid, steps, trail } = this.#dashboard;
    const { gridPlaces, newName, scrollTop } = this.#dashboard;
    if (closed.aborted || routes.state.page !== this.#position) return;
    if (this.#route !== undefined) routes.rename(this.#route);
    this.#route = undefined;
    const notes = interaction.knowledge.unfinished;
    const state = {
      ...steps,
      widgetState: editor.widgetStates,
      ...(sid !== undefined && { sid }),
      ...(trail.length > 0 && { trail }),
      ...(saved && { saved }),
      ...(editor.unfinished && { draft: editor.unfinished }),
      ...(notes && { notes }),
      ...(newName !== undefined && { newName }),
      ...(scrollTop > 0 && { scrollTop }),
      ...(gridPlaces.size > 0 && { gridPlaces: [...gridPlaces] }),
    };
    // It may hold thousands of members, which a browser takes its time to keep.
    if (!compareStructural(state, pageStateOf(routes.state))) routes.replaceState(state);
  }

  /** For texts, which change with each letter. */
  readonly rememberSoon = (): void => {
    this.#typing ??= setTimeout(() => this.remember(), TYPING_STEP_MS);
  };
}
