import { oneAtATime } from "../../shared/core/oneAtATime.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { type Failure, isGivenUp, isRefusal } from "../connection/Failure.ts";
import type { LoginResponse } from "../connection/session/LoginResponse.ts";
import { isFilterWidget } from "../filters/readFilters.ts";
import type { Dashboard } from "./Dashboard.ts";
import { readDashboard, refusalIn, type WidgetAnswer } from "./DashboardResponse.ts";
import { isSavedOver } from "./DashboardState.ts";
import { retrace, type Trail, wayTo } from "./trail.ts";
import type { Updates } from "./Updates.ts";

/** Servers don't forget so soon what they were asked about, unless another machine takes over. */
const MEMORY_MS = 60_000;

/** Nothing is asked again: it is not the handle for which the server has refused. */
const STILL_KNOWN: Failure = { ok: false, reason: "replaced", status: 0, message: "", data: null };

/**
 * The one door to the server for all that is asked about an open dashboard. A server may have forgotten
 * its handle, as after a night: what is asked then waits here until there is another one.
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
  /** When something was last asked under the handle. */
  #askedAt = Date.now();
  /** It stands for something else than what is on show, which opens anew once no card is open. */
  #isOther = false;
  /** The server has not taken the last thing that the user wanted. */
  #wasRefused = false;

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
    return this.sendComplete(this.#dashboard.complete(fields), options, isUnsure);
  }

  /**
   * For what leads from here to something else, and says by itself what was done. With `isUnsure`, a refusal
   * may be due to the handle: it is asked again if there has to be another one.
   */
  async sendComplete<Data>(
    fields: RequestFields,
    options?: RequestOptions,
    isUnsure = Date.now() - this.#askedAt > MEMORY_MS,
  ): Promise<Answer<Data>> {
    const { connection } = this.#app;
    const isUnderHandle = fields.sid !== undefined;
    if (isUnderHandle) this.#askedAt = Date.now();
    const answer = await connection.requestData<Data>(fields, { ...options, prepare: this.#name });
    if (!isUnderHandle || !isUnsure || !isRefused(answer)) return answer;
    const prepare = async () => ((await this.#findAnother()) ? this.#name(fields) : STILL_KNOWN);
    const again = await connection.requestData<Data>(fields, { ...options, prepare });
    // Who does not wait for that is to know why it was refused.
    return again === STILL_KNOWN || (!again.ok && isGivenUp(again)) ? answer : again;
  }

  /** What names no handle needs none. */
  readonly #name = async (fields: RequestFields): Promise<Answer<RequestFields>> => {
    if (fields.sid === undefined) return { ok: true, data: fields };
    const failure = await this.bringBack();
    return failure ?? { ok: true, data: { ...fields, sid: this.#dashboard.sid } };
  };

  /** Has the server know the dashboard again after another sign-in, under the same handle or another one. */
  readonly bringBack = oneAtATime(async (): Promise<Failure | undefined> => {
    const { closed, interaction, isOffline, sid } = this.#dashboard;
    const { response } = this.#app.session;
    // Its user may have left before there was another session.
    if (isOffline || sid === undefined || closed.aborted) return undefined;
    if (this.#knownSince !== response) {
      const failure = await this.#findWayBack(sid);
      if (failure) return failure;
      this.#knownSince = response;
      this.#updates.noteReturn();
    }
    // What is chosen in a card comes first.
    return this.#isOther && !interaction.openCard ? this.#renew() : undefined;
  });

  /** Servers may forget a handle while the session goes on. True if there is another one now. */
  async #findAnother(): Promise<boolean> {
    const { sid } = this.#dashboard;
    const before = this.#knownSince;
    this.#knownSince = undefined;
    const failure = await this.bringBack();
    // What is on show may be refused under any handle, until its user changes it.
    if (failure && isRefusal(failure)) this.#knownSince = before;
    return !failure && this.#dashboard.sid !== sid;
  }

  async #findWayBack(sid: string): Promise<Failure | undefined> {
    // Within a session, most refusals have another reason: what was saved would open anew for nothing.
    if (!this.#knownSince || !this.#isUnderHandleAlone) {
      const seen = await this.#retrace([this.#question]);
      if (seen.ok && seen.sid === sid) return undefined;
      if (!seen.ok && !isRefusal(seen)) return seen;
    }
    return this.#openAgain();
  }

  /** Of a forgotten handle, a server may tell what its id names: here, that would be something else. */
  get #isUnderHandleAlone(): boolean {
    const { isExplored, saved, trail } = this.#dashboard;
    return isExplored || (!isSavedOver(saved) && trail.length > 0);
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

  /** The same under the handle that the server may have forgotten. */
  get #question(): Trail[number] {
    const { openedId: id, saved, sid } = this.#dashboard;
    const { fields, steps } = this.#present;
    // Once it was saved, its id leads to what has the steps already, or to what a copy was made of.
    const isNamed = !saved && !this.#isUnderHandleAlone;
    return { fields: { ...fields, ...(isNamed && { id }), sid }, steps };
  }

  /** The steps of its user go on: they come with each request. */
  async #openAgain(): Promise<Failure | undefined> {
    const { interaction, saved, trail } = this.#dashboard;
    const isOver = isSavedOver(saved);
    // What was saved takes the place of the one on show: others may have changed what a copy was made of.
    if (isOver || (saved && !interaction.openCard)) {
      const failure = await this.#renew();
      // It has some of the steps already: the server would take them once more.
      if (failure || isOver) return failure ?? this.#app.connection.noServer();
    }
    // Each answer tells what has changed since the question before, which has to know the steps for that.
    const found = await this.#retrace([...wayTo(this.#dashboard), this.#present]);
    if (!found.ok) return found;
    this.#dashboard.sid = found.sid;
    this.#dashboard.remember();
    // Somebody may have put widgets on it meanwhile, or taken some off.
    this.#isOther = saved !== undefined || (trail.length === 0 && !this.#hasJust(found.widgets));
    return undefined;
  }

  #hasJust(found: readonly WidgetAnswer[] = []): boolean {
    const ids = this.#dashboard.widgets.map(({ id }) => id);
    const others = found.filter((widget) => !isFilterWidget(widget));
    return others.length === ids.length && others.every(({ id }) => ids.includes(id));
  }

  /** Opens the dashboard anew, as its user has left it. Gives nothing if it stays as it is. */
  async #renew(): Promise<Failure | undefined> {
    const { connection, dashboards, texts } = this.#app;
    const { closed, entry } = this.#dashboard;
    // Its user may be on the way to another page, which has the address by then.
    if (entry.isHere) {
      this.#isOther = false;
      await dashboards.renew();
    }
    if (!closed.aborted) return undefined;
    // What was to be saved or shared here can be there.
    const message = texts.RESTORED_CONNECTION_NOTIFICATION;
    return { ...connection.noServer(), reason: "session", message };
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

  /**
   * Hears of each thing that the user wanted whether the server has refused it. One that has forgotten
   * the handle may refuse all. After two refusals, and one of what it has answered before, the dashboard
   * opens anew, as its user has left it.
   */
  async noteWhetherRefused(isRefused: boolean): Promise<void> {
    const { dashboards } = this.#app;
    const isSuspect = isRefused && this.#wasRefused;
    this.#wasRefused = isRefused && !isSuspect;
    const known = this.#dashboard.widgets.find(({ isLoaded }) => isLoaded);
    if (!isSuspect || !known || dashboards.current !== this.#dashboard) return;
    const answer = await this.#dashboard.ask({ widgetId: known.id }, { mask: false });
    if (!answer.ok && isRefusal(answer)) await dashboards.renew();
  }
}

function isRefused(answer: Answer<unknown>): boolean {
  const read = readDashboard(answer);
  return read.ok ? refusalIn(read.data ?? {}) !== undefined : isRefusal(read);
}
