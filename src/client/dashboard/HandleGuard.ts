import type { App } from "../app/App.ts";
import type { Failure } from "../connection/Connection.ts";
import type { LoginResponse } from "../connection/session/LoginResponse.ts";
import type { Dashboard } from "./Dashboard.ts";
import { retrace, wayTo } from "./trail.ts";

/** Finds out when a server has forgotten the handle of an open dashboard. */
export class HandleGuard {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** By which the session began in which the server gave the handle. */
  #signIn: LoginResponse | undefined;
  /** By which the session began in which the server was last seen to know the handle. */
  #knownSince: LoginResponse | undefined;
  /** The server has not taken the last thing that the user wanted. */
  #wasRefused = false;
  /** Several may need the server to know the handle again. */
  #returning: Promise<Failure | undefined> | undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#signIn = app.session.response;
    this.#knownSince = this.#signIn;
  }

  /**
   * An explored dashboard exists under its handle alone, which may have gone with the session. Under it,
   * a server that has started anew would tell of the dashboard from which it was made. A copy on the
   * device has none.
   */
  get mayBeGone(): boolean {
    const { isExplored, isOffline } = this.#dashboard;
    return isExplored && !isOffline && this.#signIn !== this.#app.session.response;
  }

  /**
   * After another sign-in, a server may know an open dashboard again only once it was asked for figures:
   * that tells all that the user has done. Whatever the user wants next needs that first. A server that
   * refuses the handle (strict: `namesForgotten`) gives another one. Fails where there is none in place of
   * one that may be gone.
   */
  bringBack(): Promise<Failure | undefined> {
    this.#returning ??= this.#findWayBack().finally(() => {
      this.#returning = undefined;
    });
    return this.#returning;
  }

  async #findWayBack(): Promise<Failure | undefined> {
    const { response } = this.#app.session;
    const known = this.#dashboard.widgets.find(({ isLoaded }) => isLoaded);
    if (this.mayBeGone) {
      const failure = await this.#openAgain();
      // It exists under the new handle as it did under the old one.
      if (!failure) this.#signIn = this.#knownSince = response;
      return failure;
    }
    if (!known || this.#knownSince === response) return undefined;
    const answer = await this.#dashboard.refresh({ widgetId: known.id }, { mask: false });
    const isRefused = !answer.ok && answer.reason === "server";
    if (answer.ok || (isRefused && !(await this.#openAgain()))) this.#knownSince = response;
    return undefined;
  }

  /** The steps of its user go on: they come with each request. */
  async #openAgain(): Promise<Failure | undefined> {
    const { connection, dashboards, locations } = this.#app;
    const { closed: signal, entry, isUnfinished, selections, widgetStates } = this.#dashboard;
    // What was saved has some of the steps already: it takes the place of the one on show.
    if (entry.isSaved) {
      if (!isUnfinished) await dashboards.renew();
      return signal.aborted ? undefined : connection.noServer();
    }
    const found = await retrace(
      this.#app,
      wayTo(this.#dashboard),
      { choices: selections, looks: widgetStates, places: locations.applied },
      (fields) => connection.requestData(fields, { mask: false, signal }),
    );
    if (!found.ok) return found;
    this.#dashboard.sid = found.sid;
    this.#dashboard.remember();
    return undefined;
  }

  /**
   * Hears of each thing that the user wanted whether the server has refused it. One that has forgotten
   * the handle may refuse all. After two refusals, and one of what it has answered before, the dashboard
   * opens anew, as its user has left it.
   */
  async check(isRefused: boolean): Promise<void> {
    const { dashboards } = this.#app;
    const isSuspect = isRefused && this.#wasRefused;
    this.#wasRefused = isRefused && !isSuspect;
    const known = this.#dashboard.widgets.find(({ isLoaded }) => isLoaded);
    if (!isSuspect || !known || dashboards.current !== this.#dashboard) return;
    const answer = await this.#dashboard.ask(
      { widgetId: known.id },
      { mask: false, isQuiet: true },
    );
    if (!answer.ok && answer.reason === "server") await dashboards.renew();
  }
}
