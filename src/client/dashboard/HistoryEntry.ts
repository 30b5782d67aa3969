import { compareStructural } from "mobx";
import type { App } from "../app/App.ts";
import { pageStateOf } from "../device/HistoryState.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import {
  decodeParameters,
  encodeParameters,
  isSavedOver,
  type SavedState,
  stepsSince,
} from "./DashboardState.ts";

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
  /** What the user had done to the widgets when the dashboard was saved, as requests carry it. */
  #saved: string | undefined;
  /** Its address since it was saved, until the entry has that. */
  #route: string | undefined;
  /** The very dashboard that was opened has some of the steps since, whatever it was saved as later. */
  isSavedOver: boolean;
  #typing: ReturnType<typeof setTimeout> | undefined;

  constructor(app: App, dashboard: Dashboard, saved?: SavedState) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#saved = saved?.widgets;
    this.isSavedOver = isSavedOver(saved);
  }

  begin(): void {
    this.#position = this.#app.routes.state.page;
    this.remember();
  }

  /** The server has kept the dashboard under this id, by which the address names it from now on. */
  markSaved(id: string): void {
    const { closed, openedId, parameters } = this.#dashboard;
    if (closed.aborted) return;
    this.isSavedOver ||= id === openedId;
    this.#saved = encodeParameters(parameters.toList());
    this.#route = `dashboards/${id}`;
    this.remember();
  }

  /** The address names the dashboard, and this very opening of it. */
  get isHere(): boolean {
    const { page, sid } = this.#app.routes.state;
    return page === this.#position && sid === this.#dashboard.sid;
  }

  /** The dashboard was saved since it was opened. */
  get isSaved(): boolean {
    return this.#saved !== undefined;
  }

  /** What requests tell that name the dashboard by its id, as it was saved last, and not by its handle. */
  get sinceSaved(): readonly WidgetParameter[] {
    return this.withoutSaved(this.#dashboard.parameters.toList());
  }

  withoutSaved(steps: readonly WidgetParameter[]): readonly WidgetParameter[] {
    return stepsSince(decodeParameters(this.#saved), steps);
  }

  /** The server has begun anew with the dashboard as it was saved last. */
  forgetSteps(): void {
    if (this.#saved !== undefined) this.#saved = encodeParameters([]);
  }

  /** Keeps the present look. The user may be on the way to another page already. */
  remember(): void {
    clearTimeout(this.#typing);
    this.#typing = undefined;
    const { routes } = this.#app;
    const { closed, editor, gridPlaces, interaction, newName, scrollTop, sid, steps, trail } =
      this.#dashboard;
    if (closed.aborted || routes.state.page !== this.#position) return;
    if (this.#route !== undefined) routes.rename(this.#route);
    this.#route = undefined;
    const saved = this.#describeSaved();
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

  #describeSaved(): SavedState | undefined {
    if (this.#saved === undefined) return undefined;
    const { description, isCopy, isExplored, openedId } = this.#dashboard;
    const { id = "", name = "", path = "", type = "", categoryId } = description;
    const names = { id, name, path, type, ...(categoryId !== undefined && { categoryId }) };
    return {
      widgets: this.#saved,
      ...(isCopy && { copy: { openedId, names, isExplored, isLater: this.isSavedOver } }),
    };
  }
}
