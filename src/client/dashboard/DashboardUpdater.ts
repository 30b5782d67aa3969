import { runInAction } from "mobx";
import { getFiguresVersion } from "../../shared/core/days.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { createRefusal, type Failure, isResultUnknown } from "../connection/Failure.ts";
import {
  loadMissingSelectedMembers,
  restoreCompleteSelections,
} from "../filters/completeSelections.ts";
import { isFilterSentAsWidget } from "../filters/readFilters.ts";
import { syncButtonSteps } from "../widgets/button/buttonSteps.ts";
import { type AnswerContent, classifyAnswer } from "../widgets/classifyAnswer.ts";
import type { Filter } from "../widgets/Filter.ts";
import { applyAnswer, type MergeOptions } from "../widgets/mergeAnswer.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { DownLevel } from "../widgets/WidgetParameters.ts";
import { widgetTypeOf } from "../widgets/widgetTypes.ts";
import { AnswerOrder } from "./AnswerOrder.ts";
import { applyAnswerFilters } from "./applyAnswerFilters.ts";
import type { Dashboard } from "./Dashboard.ts";
import {
  type DashboardResponse,
  readDashboardAnswer,
  refusalMessageIn,
} from "./DashboardResponse.ts";
import { FilterOrder } from "./FilterOrder.ts";
import { trailWithoutChanges } from "./trail.ts";
import type { WidgetLoader } from "./WidgetLoader.ts";

export interface UpdateResult {
  readonly ok: true;
  /**
   * Whether the answer contains the current state of this widget. False if a later request was answered
   * before, or if the figures have changed since.
   */
  readonly isCurrentFor: (widgetId: number) => boolean;
  /** The ids of the widgets whose figures the answer contains. */
  readonly loadedIds: ReadonlySet<number>;
  readonly data: DashboardResponse;
}

/** A request, and the state of the dashboard when it was sent. */
interface SentRequest {
  /** Requests are numbered in the order in which they are sent. */
  readonly requestNumber: number;
  readonly merge: MergeOptions;
  /** The handle when the request was sent. It may have been replaced since. */
  readonly sid: string | undefined;
  readonly filters: readonly Filter[];
  /** The steps that the request contained, by the ids of their widgets. */
  readonly sentSteps: ReadonlyMap<number, readonly DownLevel[]>;
}

/**
 * The dashboard's filters after and before a change. If the change didn't affect them, both are the same
 * list.
 */
interface FilterChange {
  readonly filters: readonly Filter[];
  readonly before: readonly Filter[];
}

/**
 * Sends the requests whose answers change the open dashboard, and applies these answers. Outdated parts of an
 * answer are ignored.
 */
export class DashboardUpdater {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #widgetLoader: WidgetLoader;
  readonly #answerOrder = new AnswerOrder();
  readonly #filterOrder = new FilterOrder();
  #pendingCount = 0;
  /** The day of the current figures, from `getFiguresVersion`. */
  #figuresVersion = getFiguresVersion();

  constructor(app: App, dashboard: Dashboard, widgetLoader: WidgetLoader) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#widgetLoader = widgetLoader;
  }

  get hasPendingUpdates(): boolean {
    return this.#pendingCount > 0;
  }

  /**
   * Call when the dashboard has just been opened. Its figures already match the current steps and filters.
   */
  recordOpening(): void {
    this.#answerOrder.recordReceivedAnswer(this.#stepsAndFilters);
  }

  /**
   * Call when a request has checked or replaced the handle. This request has already sent the newest steps
   * and filters, so later answers won't say which widgets they have changed.
   */
  recordReopening(): void {
    this.#answerOrder.recordReopening(this.#stepsAndFilters);
  }

  /** The steps and filters that the next request will send, as a text to compare. */
  get #stepsAndFilters(): string {
    const { dbParams, selections } = this.#dashboard.serializedChanges;
    return `${dbParams.widgets} ${selections}`;
  }

  /** Call right before a request that changes something. Returns the number that the request will get. */
  markNextRequestAsChange(): number {
    return this.#answerOrder.markNextRequestAsChange();
  }

  /**
   * Call when the server has refused a change, with the number of the first request that has sent it.
   * Restores the filters, and loads the widgets again whose figures were calculated with this change.
   */
  revertRefusedChange(
    firstRequestNumber: number,
    widgetId: number | undefined,
    { filters, before: previousFilters }: FilterChange,
  ): void {
    const affectsAllWidgets = filters !== previousFilters;
    if (affectsAllWidgets) this.#revertFilters(filters, previousFilters);
    this.#answerOrder.addRefusedChange(
      firstRequestNumber,
      affectsAllWidgets ? undefined : widgetId,
    );
    this.#markOutdated(({ id }) => this.#answerOrder.showsRefusedChange(id));
    this.#widgetLoader.loadVisibleWidgets();
  }

  /** Marks all figures as outdated that were requested before the request with this number. */
  markFiguresOutdatedBefore(requestNumber: number): void {
    if (!this.#answerOrder.markFiguresOutdatedBefore(requestNumber)) return;
    this.#markOutdated(
      (widget) =>
        this.#answerOrder.isWidgetOutdated(widget.id) && !widgetTypeOf(widget).showsNoFigures,
    );
  }

  get hasFiguresOfEarlierDay(): boolean {
    return this.#figuresVersion !== getFiguresVersion();
  }

  /** Marks all figures as outdated if the server has loaded newer ones overnight. */
  markOutdatedOnNewDay(
    day = getFiguresVersion(),
    requestNumber = this.#answerOrder.lastRequestNumber + 1,
  ): void {
    if (day === this.#figuresVersion) return;
    this.#figuresVersion = day;
    this.markFiguresOutdatedBefore(requestNumber);
    // Load texts and images again, too, because they may change from day to day.
    this.#markOutdated(
      (widget) =>
        this.#answerOrder.isWidgetOutdated(widget.id) && widgetTypeOf(widget).hidesTitle === true,
    );
  }

  #markOutdated(isOutdated: (widget: Widget) => boolean): void {
    const { interaction, widgets } = this.#dashboard;
    for (const widget of widgets.filter(isOutdated)) {
      this.#widgetLoader.markOutdated(widget);
      interaction.closeOutdatedDetails(widget);
    }
  }

  /**
   * Restores the filters from before a refused change. Ignores the filters in answers to earlier requests,
   * because these can't contain the restored ones yet.
   */
  #revertFilters(refusedFilters: readonly Filter[], previousFilters: readonly Filter[]): void {
    const { filters } = this.#dashboard;
    const restored = this.#filterOrder.findFiltersAfterRefusal(
      refusedFilters,
      previousFilters,
      filters,
    );
    if (restored === filters) return;
    this.#dashboard.filters = restored;
    this.#filterOrder.setCurrentFilters(restored, this.#answerOrder.lastRequestNumber + 1);
  }

  async requestUpdate(
    fields: RequestFields,
    options: RequestOptions = {},
    merge: MergeOptions = {},
  ): Promise<UpdateResult | Failure> {
    if (this.#dashboard.isOffline) return this.#createOfflineFailure();
    const requestNumber = this.#answerOrder.assignRequestNumber();
    const { filters, parameters, sid } = this.#dashboard;
    const steps = parameters.toList().map(({ id, downLevels = [] }) => [id, downLevels] as const);
    const stepsAndFilters = this.#stepsAndFilters;
    const day = getFiguresVersion();
    this.#filterOrder.setCurrentFilters(filters, requestNumber);
    const answer = await this.#send(fields, options, merge);
    if (!answer.ok) {
      if (isResultUnknown(answer)) this.#answerOrder.recordLostAnswer(stepsAndFilters);
      return answer;
    }
    this.#answerOrder.recordReceivedAnswer(stepsAndFilters);
    // If the client was open overnight, the widgets that are not in this answer still show yesterday's
    // figures.
    this.markOutdatedOnNewDay(day, requestNumber);
    const data = answer.data ?? {};
    const loadedIds = this.#applyAnswer(data, {
      requestNumber,
      merge,
      sid,
      filters,
      sentSteps: new Map(steps),
    });
    const isCurrentFor = (widgetId: number) =>
      this.#answerOrder.isCurrentAnswer(widgetId, requestNumber);
    return { ok: true, isCurrentFor, loadedIds, data };
  }

  async #send(
    fields: RequestFields,
    options: RequestOptions,
    merge: MergeOptions,
  ): Promise<Answer<DashboardResponse>> {
    const { closed: signal, requests } = this.#dashboard;
    this.#pendingCount += 1;
    const answer = await requests.send(
      { resource: "dashboard", action: "update", ...fields },
      { ...options, signal, isLongRunning: true },
    );
    this.#pendingCount -= 1;
    return toFailureIfRefused(readDashboardAnswer(answer), merge);
  }

  #createOfflineFailure(): Failure {
    const message = this.#app.texts.SERVER_UNABLE_TO_RESPOND;
    return { ok: false, reason: "network", status: 0, message, data: null };
  }

  /** Applies an answer. Returns the ids of the widgets whose figures it contains. */
  #applyAnswer(response: DashboardResponse, request: SentRequest): ReadonlySet<number> {
    const dashboard = this.#dashboard;
    const loadedIds = new Set<number>();
    if (response.errorMessage) void dashboard.messages.alert("", response.errorMessage);
    runInAction(() => {
      if (this.#answerOrder.recordAnswerIfNewest(request.requestNumber))
        this.#applyNewHandle(response, request);
      this.#applyFilters(response, request);
      for (const answer of response.widgets ?? []) {
        const widget = dashboard.widgets.find(({ id }) => id === answer.id);
        if (!widget || isFilterSentAsWidget(answer)) continue;
        const content = this.#applyWidgetAnswer(widget, dashboard.decodeHostCodes(answer), request);
        if (content === "figures") loadedIds.add(widget.id);
      }
    });
    this.markFiguresOutdatedBefore(this.#answerOrder.firstTrustedRequestNumber);
    dashboard.historyEntry.save();
    // First let the caller handle the answer. It may add a step that the next requests must contain.
    setTimeout(() => {
      if (dashboard.closed.aborted) return;
      dashboard.loadVisibleWidgets();
      void dashboard.requests.reopenDashboardIfChanged();
    });
    return loadedIds;
  }

  /**
   * A new handle in the answer means that the server has opened the dashboard again, and has lost the user's
   * steps.
   */
  #applyNewHandle({ sid }: DashboardResponse, { sid: sentHandle }: SentRequest): void {
    const dashboard = this.#dashboard;
    if (!sid || sid === dashboard.sid || sid === sentHandle) return;
    dashboard.clearWidgetParameters();
    dashboard.trail = trailWithoutChanges(dashboard.trail);
    dashboard.sid = sid;
  }

  #applyFilters(
    response: DashboardResponse,
    { filters: sentFilters, requestNumber }: SentRequest,
  ): void {
    if (!this.#filterOrder.wasSentWithCurrentFilters(requestNumber)) return;
    const dashboard = this.#dashboard;
    const before = dashboard.filters;
    applyAnswerFilters(this.#app, dashboard, response);
    const { filters } = dashboard;
    if (filters === before) return;
    restoreCompleteSelections(
      filters,
      before,
      this.#filterOrder.wasFirstWithCurrentFilters(requestNumber),
    );
    void loadMissingSelectedMembers(dashboard);
    this.#filterOrder.setFiltersFromAnswer(filters, sentFilters, requestNumber);
  }

  /** Returns what the answer contains about the widget, even if the answer was too late and not applied. */
  #applyWidgetAnswer(
    widget: Widget,
    answer: JsonObject,
    { requestNumber, merge, sentSteps }: SentRequest,
  ): AnswerContent {
    const { parameters } = this.#dashboard;
    const content = classifyAnswer(answer, widget, merge);
    const verdict = this.#answerOrder.checkWidgetAnswer(widget.id, requestNumber, content);
    if (verdict === "outdated") this.#widgetLoader.markOutdated(widget);
    if (verdict !== "current") return content;
    const updated = applyAnswer(widget, answer, parameters, merge);
    if (content === "figures") this.#widgetLoader.markLoaded(updated);
    if (content === "outdated") this.#widgetLoader.markOutdated(updated);
    if (updated === widget) syncButtonSteps(widget, sentSteps.get(widget.id) ?? [], parameters);
    else this.#replaceWidget(widget, updated);
    return content;
  }

  /** Replaces a widget whose type has changed. */
  #replaceWidget(oldWidget: Widget, newWidget: Widget): void {
    const { interaction, layout, widgets } = this.#dashboard;
    interaction.forgetRemovedWidget(oldWidget);
    this.#dashboard.widgets = widgets.with(widgets.indexOf(oldWidget), newWidget);
    layout.replaceWidget(oldWidget, newWidget);
  }
}

/**
 * Turns an answer with an error message but without widgets into a failure. With `treatsMessageAsFailure`,
 * this also applies to answers with widgets.
 */
function toFailureIfRefused(
  answer: Answer<DashboardResponse>,
  { treatsMessageAsFailure = false }: MergeOptions,
): Answer<DashboardResponse> {
  const data = (answer.ok && answer.data) || {};
  const message = treatsMessageAsFailure ? data.errorMessage : refusalMessageIn(data);
  return message ? createRefusal(message, data) : answer;
}
