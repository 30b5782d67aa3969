import { shareRunningCall } from "../../shared/core/shareRunningCall.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { type Failure, isCancelled, isRefusal } from "../connection/Failure.ts";
import type { LoginResponse } from "../connection/session/LoginResponse.ts";
import { isFilterSentAsWidget } from "../filters/readFilters.ts";
import type { Dashboard } from "./Dashboard.ts";
import { readDashboardAnswer, refusalMessageIn, type WidgetAnswer } from "./DashboardResponse.ts";
import { fieldsWithoutSavedSteps, isIdentifiedByHandleOnly } from "./DashboardState.ts";
import type { DashboardUpdater } from "./DashboardUpdater.ts";
import { addDashboardContext, dashboardIdFields } from "./requestFields.ts";
import { replayTrail, requestsToRestoreState, type Trail } from "./trail.ts";

/** After a successful request, the server should remember the handle for at least this time. */
const MIN_HANDLE_LIFETIME_MS = 60_000;

/** After this time without a request, check the handle even if no request was refused. */
const CHECK_IDLE_HANDLE_MS = 10 * 60_000;

/** Means that a refused request was not repeated, because there is no new handle. */
const NOT_REPEATED: Failure = { ok: false, reason: "replaced", status: 0, message: "", data: null };

/**
 * Sends all requests about an open dashboard. If the server has forgotten its handle, for example overnight,
 * they wait until there is a new one. Meanwhile, the dashboard stays on the page. `trail.ts` lists the
 * requests that create the new handle.
 */
export class DashboardRequests {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #updater: DashboardUpdater;
  /**
   * The session in which the server last knew the handle, identified by its sign-in response. Undefined while
   * a refused request is being checked.
   */
  #verifiedSession: LoginResponse | undefined;
  /** When the server last accepted a request with the handle. Checking the handle counts as well. */
  #handleCheckedAt = Date.now();
  /**
   * Whether the new handle stands for a dashboard with other widgets. The dashboard must then be opened
   * again.
   */
  #needsReopening = false;

  constructor(app: App, dashboard: Dashboard, updater: DashboardUpdater) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#updater = updater;
    this.#verifiedSession = app.session.response;
  }

  /**
   * Sends a request with the user's changes up to now, even if it has to wait. With `checksHandle`, each
   * refusal may mean that the server has forgotten the handle.
   */
  send<Data>(
    fields: RequestFields,
    options?: RequestOptions,
    checksHandle?: boolean,
  ): Promise<Answer<Data>> {
    const dashboard = this.#dashboard;
    const { saved: savedBefore } = dashboard;
    const addIds = (contextFields: RequestFields) => ({
      ...dashboardIdFields(dashboard, fields),
      // While the request waited, a new handle may have replaced the old one. If it stands for the saved
      // dashboard, it already contains the saved steps, and `dashboard.saved` is now undefined.
      ...(dashboard.saved ? contextFields : fieldsWithoutSavedSteps(savedBefore, contextFields)),
    });
    return this.#sendWithValidHandle(
      addDashboardContext(this.#app, dashboard, fields),
      addIds,
      options,
      checksHandle,
    );
  }

  /**
   * Sends a request that already contains the user's changes, such as one that explores a widget. Only the
   * handle is added.
   */
  sendPreparedFields<Data>(fields: RequestFields, options?: RequestOptions): Promise<Answer<Data>> {
    return this.#sendWithValidHandle(
      fields,
      (fields) => ({ ...fields, sid: this.#dashboard.sid }),
      options,
    );
  }

  /**
   * Sends a request. `addIds` adds the ids at the last moment, because the handle may be replaced while the
   * request waits. If the server refuses the request because it has forgotten the handle, repeats it with a
   * new one.
   */
  async #sendWithValidHandle<Data>(
    fields: RequestFields,
    addIds: (fields: RequestFields) => RequestFields,
    options?: RequestOptions,
    checksHandle = false,
  ): Promise<Answer<Data>> {
    const { connection } = this.#app;
    const hasHandle = addIds(fields).sid !== undefined;
    // Whether the server may have forgotten the handle. Calculated before the request is sent, because the
    // answer may take minutes.
    const mayHandleBeInvalid =
      checksHandle || Date.now() - this.#handleCheckedAt > MIN_HANDLE_LIFETIME_MS;
    const prepareFields = async (preparedFields: RequestFields): Promise<Answer<RequestFields>> => {
      if (hasHandle && this.#mayHaveLostChanges) await this.#replaceHandleIfForgotten();
      // Only requests that contain the handle must wait for a new one.
      const failure = hasHandle ? await this.ensureHandle() : undefined;
      return failure ?? { ok: true, data: addIds(preparedFields) };
    };
    const answer = await connection.requestData<Data>(fields, { ...options, prepareFields });
    if (!hasHandle || !isRefused(answer)) {
      if (answer.ok) this.#handleCheckedAt = Date.now();
      return answer;
    }
    // The server may have refused the request because it has forgotten the handle. With this value, the
    // handle is checked if the next request is refused, too. Requests in the background (`mask: false`) don't
    // count.
    if (options?.mask !== false) this.#handleCheckedAt = 0;
    if (!mayHandleBeInvalid) return answer;
    const prepareWithNewHandle = async (preparedFields: RequestFields) =>
      (await this.#replaceHandleIfForgotten()) ? prepareFields(preparedFields) : NOT_REPEATED;
    const secondAnswer = await connection.requestData<Data>(fields, {
      ...options,
      prepareFields: prepareWithNewHandle,
    });
    // If there is no new handle, or the user has cancelled, return the original refusal.
    return secondAnswer === NOT_REPEATED || (!secondAnswer.ok && isCancelled(secondAnswer))
      ? answer
      : secondAnswer;
  }

  /**
   * Makes sure that the server knows the handle. After a new sign-in, checks it and requests a new one if
   * necessary. Returns undefined if requests can be sent.
   */
  readonly ensureHandle = shareRunningCall(async (): Promise<Failure | undefined> => {
    const { closed, isOffline, sid } = this.#dashboard;
    const { response } = this.#app.session;
    const isKnown = this.#verifiedSession === response;
    // A request may have waited for the session, and the user may have left the dashboard since.
    if (isKnown || isOffline || sid === undefined || closed.aborted) return undefined;
    const failure = await this.#checkOrReplaceHandle(sid);
    if (failure) return failure;
    this.#verifiedSession = response;
    this.#updater.recordReopening();
    return undefined;
  });

  /**
   * Whether the server may have forgotten the handle without refusing it. Some servers then answer for the
   * saved dashboard, which lacks the changes that existed only under the handle.
   */
  get #mayHaveLostChanges(): boolean {
    const isIdle = Date.now() - this.#handleCheckedAt > CHECK_IDLE_HANDLE_MS;
    return isIdle && isIdentifiedByHandleOnly(this.#dashboard);
  }

  /**
   * Checks whether the server has forgotten the handle although the session still exists. Returns true if
   * there is a new handle.
   */
  async #replaceHandleIfForgotten(): Promise<boolean> {
    const { sid } = this.#dashboard;
    const before = this.#verifiedSession;
    this.#verifiedSession = undefined;
    this.#handleCheckedAt = Date.now();
    const failure = await this.ensureHandle();
    // The server also refuses to create the dashboard again in its current state. Continue with the old
    // handle, so that the user can change the dashboard.
    if (failure && isRefusal(failure)) this.#verifiedSession = before;
    return !failure && this.#dashboard.sid !== sid;
  }

  /** Sends a request with the current handle. If the server has forgotten it, requests a new one. */
  async #checkOrReplaceHandle(sid: string): Promise<Failure | undefined> {
    const dashboard = this.#dashboard;
    const { fields, steps } = this.#currentStateRequest;
    const names = isIdentifiedByHandleOnly(dashboard) ? { sid } : { id: dashboard.openedId, sid };
    const checkResult = await this.#replayTrail([{ fields: { ...fields, ...names }, steps }]);
    if (checkResult.ok && checkResult.sid === sid) return undefined;
    if (!checkResult.ok && !isRefusal(checkResult)) return checkResult;
    const { isExplored, saved } = dashboard;
    const replayResult = await this.#replayTrail(
      requestsToRestoreState(dashboard, this.#currentStateRequest),
    );
    if (!replayResult.ok) return replayResult;
    dashboard.replaceHandle(replayResult.sid, saved);
    // Other users may have added widgets to the saved dashboard, or removed some.
    const isChanged = dashboard.trail.length === 0 && !this.#hasSameWidgets(replayResult.widgets);
    this.#needsReopening = isChanged || (isExplored && saved !== undefined);
    return undefined;
  }

  /**
   * A request with all steps of the user that the server has confirmed. If it also contained newer steps, the
   * answers to their own requests would no longer say which widgets have changed.
   */
  get #currentStateRequest(): Trail[number] {
    const { layout, parameters, widgets } = this.#dashboard;
    // If the user sees one widget at a time, there may be none that has loaded.
    const widget = widgets.find(({ isLoaded }) => isLoaded) ?? layout.visibleWidgets[0];
    return {
      fields: { action: "update", widgetId: widget?.id },
      steps: parameters.committedParameters,
    };
  }

  #hasSameWidgets(widgetAnswers: readonly WidgetAnswer[] = []): boolean {
    const ids = this.#dashboard.widgets.map(({ id }) => id);
    const others = widgetAnswers.filter((widget) => !isFilterSentAsWidget(widget));
    return others.length === ids.length && others.every(({ id }) => ids.includes(id));
  }

  /**
   * Opens the dashboard again if its widgets have changed at the server. Waits as long as a request blocks
   * the page, a card is open, or the user is on another page. If opening fails, the page stays as it is.
   */
  async reopenDashboardIfChanged(): Promise<void> {
    const { dashboards, mask, routes } = this.#app;
    const { closed, historyEntry, interaction } = this.#dashboard;
    const isIdle = !mask.isBlocking && !interaction.currentCard && historyEntry.isCurrent;
    if (!this.#needsReopening || !isIdle || closed.aborted) return;
    this.#needsReopening = false;
    // Texts that the user is typing are only stored after a delay. So store them now.
    historyEntry.save();
    await dashboards.showDashboard(routes.route.slice("dashboards/".length));
  }

  #replayTrail(trail: Trail): ReturnType<typeof replayTrail> {
    const { connection, locations } = this.#app;
    const { closed: signal, filterFields, widgetStates } = this.#dashboard;
    return replayTrail(
      this.#app,
      trail,
      { filterFields, widgetStates, locations: locations.appliedLocations },
      (fields) => connection.requestData(fields, { mask: false, signal, isLongRunning: true }),
    );
  }
}

function isRefused(answer: Answer<unknown>): boolean {
  const read = readDashboardAnswer(answer);
  return read.ok ? refusalMessageIn(read.data ?? {}) !== undefined : isRefusal(read);
}
