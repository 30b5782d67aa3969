import { oneAtATime } from "../../shared/core/oneAtATime.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { type Failure, isGivenUp, isRefusal } from "../connection/Failure.ts";
import type { LoginResponse } from "../connection/session/LoginResponse.ts";
import { isFilterWidget } from "../filters/readFilters.ts";
import type { Dashboard } from "./Dashboard.ts";
import { readDashboard, refusalIn, type WidgetAnswer } from "./DashboardResponse.ts";
import { isUnderHandleAlone, leaveOutSaved } from "./DashboardState.ts";
import { nameFields } from "./requestFields.ts";
import { retrace, type Trail, wayBack } from "./trail.ts";
import type { Updates } from "./Updates.ts";

/** Servers don't forget so soon what they were asked about, unless another machine takes over. */
const MEMORY_MS = 60_000;

/** Nothing is asked again: it is not the handle for which the server has refused. */
const STILL_KNOWN: Failure = { ok: false, reason: "replaced", status: 0, message: "", data: null };

/**
 * The one door to the server for all that is asked about an open dashboard. A server may have forgotten
 * its handle, as after a night: what is asked then waits here until there is another one. The dashboard on
 * show stays, and `wayBack` says what the other handle stands for.
 */
export class HandleGuard {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #updates: Updates;
  /**
   * By which the session began in which the server was last seen to know the handle. None while a refusal within
   * that session leaves it open.
   */
  #knownSince: LoginResponse | undefined;
  /** When the server last did something under the handle, or was asked whether it knows that. */
  #seenAt = Date.now();
  /** The server has another look for what is on show, which opens anew for that. */
  #looksOtherwise = false;

  constructor(app: App, dashboard: Dashboard, updates: Updates) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#updates = updates;
    this.#knownSince = app.session.response;
  }

  /** Tells what the user has done by now, however long it has to wait. */
  send<Data>(
    fields: RequestFields,
    options?: RequestOptions,
    isUnsure?: boolean,
  ): Promise<Answer<Data>> {
    const dashboard = this.#dashboard;
    const { saved } = dashboard;
    const name = (told: RequestFields) => ({
      ...nameFields(dashboard, fields),
      ...(dashboard.saved ? told : leaveOutSaved(saved, told)),
    });
    return this.#ask(dashboard.complete(fields), name, options, isUnsure);
  }

  /** For what leads from here to something else, and says by itself what was done. */
  sendComplete<Data>(fields: RequestFields, options?: RequestOptions): Promise<Answer<Data>> {
    return this.#ask(fields, (told) => ({ ...told, sid: this.#dashboard.sid }), options);
  }

  /**
   * Names the dashboard once the question can be sent. With `isUnsure`, a refusal may be due to the handle: it
   * is asked again if there has to be another one.
   */
  async #ask<Data>(
    fields: RequestFields,
    name: (told: RequestFields) => RequestFields,
    options?: RequestOptions,
    isUnsure = false,
  ): Promise<Answer<Data>> {
    const { connection } = this.#app;
    const isUnderHandle = name(fields).sid !== undefined;
    // The server may need minutes to answer, so decide this before.
    const isInDoubt = isUnsure || Date.now() - this.#seenAt > MEMORY_MS;
    const prepare = async (told: RequestFields): Promise<Answer<RequestFields>> => {
      // What names no handle needs none.
      const failure = isUnderHandle ? await this.bringBack() : undefined;
      return failure ?? { ok: true, data: name(told) };
    };
    const answer = await connection.requestData<Data>(fields, { ...options, prepare });
    if (!isUnderHandle || !isRefused(answer)) {
      if (answer.ok) this.#seenAt = Date.now();
      return answer;
    }
    // One that has forgotten the handle may refuse all. The second tap is to find that out.
    if (options?.mask !== false) this.#seenAt = 0;
    if (!isInDoubt) return answer;
    const prepareAnew = async (told: RequestFields) =>
      (await this.#findAnother()) ? prepare(told) : STILL_KNOWN;
    const again = await connection.requestData<Data>(fields, { ...options, prepare: prepareAnew });
    // Who does not wait for that is to know why it was refused.
    return again === STILL_KNOWN || (!again.ok && isGivenUp(again)) ? answer : again;
  }

  /** Has the server know the dashboard again after another sign-in, under the same handle or another one. */
  readonly bringBack = oneAtATime(async (): Promise<Failure | undefined> => {
    const { closed, isOffline, sid } = this.#dashboard;
    const { response } = this.#app.session;
    // Its user may have left before there was another session.
    const isKnown = this.#knownSince === response;
    if (isKnown || isOffline || sid === undefined || closed.aborted) return undefined;
    const failure = await this.#findWayBack(sid);
    if (failure) return failure;
    this.#knownSince = response;
    this.#updates.noteReturn();
    return undefined;
  });

  /** Servers may forget a handle while the session goes on. True if there is another one now. */
  async #findAnother(): Promise<boolean> {
    const { sid } = this.#dashboard;
    const before = this.#knownSince;
    this.#knownSince = undefined;
    this.#seenAt = Date.now();
    const failure = await this.bringBack();
    // What is on show may be refused under any handle, until its user changes it.
    if (failure && isRefusal(failure)) this.#knownSince = before;
    return !failure && this.#dashboard.sid !== sid;
  }

  /** Asks under the handle first, and then for another one. */
  async #findWayBack(sid: string): Promise<Failure | undefined> {
    const dashboard = this.#dashboard;
    const { fields, steps } = this.#present;
    const names = isUnderHandleAlone(dashboard) ? { sid } : { id: dashboard.openedId, sid };
    const seen = await this.#retrace([{ fields: { ...fields, ...names }, steps }]);
    if (seen.ok && seen.sid === sid) return undefined;
    if (!seen.ok && !isRefusal(seen)) return seen;
    const { isExplored, saved } = dashboard;
    const found = await this.#retrace(wayBack(dashboard, this.#present));
    if (!found.ok) return found;
    dashboard.goOnUnder(found.sid, saved);
    // Somebody may have put widgets on it meanwhile, or taken some off.
    const isChanged = dashboard.trail.length === 0 && !this.#hasJust(found.widgets);
    this.#looksOtherwise = isChanged || (isExplored && saved !== undefined);
    return undefined;
  }

  /**
   * Asks for the figures of one widget, which also tells the server all that the user has done. What
   * waits here is left out: its own answer is to tell what follows from it.
   */
  get #present(): Trail[number] {
    const { layout, parameters, widgets } = this.#dashboard;
    // None may have figures, as on a phone with one widget at a time.
    const known = widgets.find(({ isLoaded }) => isLoaded) ?? layout.visibleWidgets[0];
    return { fields: { action: "update", widgetId: known?.id }, steps: parameters.settled };
  }

  #hasJust(found: readonly WidgetAnswer[] = []): boolean {
    const ids = this.#dashboard.widgets.map(({ id }) => id);
    const others = found.filter((widget) => !isFilterWidget(widget));
    return others.length === ids.length && others.every(({ id }) => ids.includes(id));
  }

  /** Shows the dashboard with its present look, once its user waits for nothing. If that fails, it stays. */
  async renewLook(): Promise<void> {
    const { dashboards, mask, routes } = this.#app;
    const { closed, entry, interaction } = this.#dashboard;
    const isAtRest = !mask.isBlocking && !interaction.openCard && entry.isHere;
    if (!this.#looksOtherwise || !isAtRest || closed.aborted) return;
    this.#looksOtherwise = false;
    // Texts are only remembered once their user pauses.
    entry.remember();
    await dashboards.showDashboard(routes.route.slice("dashboards/".length));
  }

  #retrace(trail: Trail): ReturnType<typeof retrace> {
    const { connection, locations } = this.#app;
    const { closed: signal, selections, widgetStates } = this.#dashboard;
    return retrace(
      this.#app,
      trail,
      { choices: selections, looks: widgetStates, places: locations.applied },
      (fields) => connection.requestData(fields, { mask: false, signal, isLasting: true }),
    );
  }
}

function isRefused(answer: Answer<unknown>): boolean {
  const read = readDashboard(answer);
  return read.ok ? refusalIn(read.data ?? {}) !== undefined : isRefusal(read);
}
