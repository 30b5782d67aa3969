import { runInAction } from "mobx";
import { getFiguresVersion } from "../../shared/core/days.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { type Failure, isResultUnknown, toRefusal } from "../connection/Failure.ts";
import { isFilterWidget } from "../filters/readFilters.ts";
import { loadLongSelections, restoreWholeSelections } from "../filters/wholeChoices.ts";
import { syncButtonSteps } from "../widgets/button/buttonSteps.ts";
import type { Filter } from "../widgets/Filter.ts";
import { applyAnswer, type MergeOptions } from "../widgets/mergeAnswer.ts";
import { type AnswerContent, classifyAnswer } from "../widgets/news.ts";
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
import { withoutChanges } from "./trail.ts";
import type { WidgetLoader } from "./WidgetLoader.ts";

export interface UpdateResult {
  readonly ok: true;
  /**
   * Whether the answer contains the current state of this widget. False if a later request was answered
   * before, or if the figures have changed since.
   */
  readonly isNews: (widgetId: number) => boolean;
  /** The ids of the widgets whose figures the answer contains. */
  readonly brought: ReadonlySet<number>;
  readonly data: DashboardResponse;
}

/** A request, and the state of the dashboard when it was sent. */
interface SentRequest {
  /** Requests are numbered in the order in which they are sent. */
  readonly order: number;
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

  constructor(app: App, dashboard: Dashboard, loads: WidgetLoader) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#widgetLoader = loads;
  }

  get hasPendingUpdates(): boolean {
    return this.#pendingCount > 0;
  }

  /**
   * Call when the dashboard has just been opened. Its figures already match the current steps and filters.
   */
  onOpened(): void {
    this.#answerOrder.onAnswered(this.#choicesFingerprint);
  }

  /**
   * Call when the handle was checked or replaced. The server has then received the user's steps and filters,
   * so the answer to a waiting change won't say which widgets they affect.
   */
  onHandleChecked(): void {
    this.#answerOrder.onReopened(this.#choicesFingerprint);
  }

  /** The steps and filters that the next request will send, as a text to compare. */
  get #choicesFingerprint(): string {
    const { dbParams, selections } = this.#dashboard.steps;
    return `${dbParams.widgets} ${selections}`;
  }

  /** Call right before a request that changes something. Returns the number that the request will get. */
  beginChange(): number {
    return this.#answerOrder.beginChange();
  }

  /**
   * Call when the server has refused a change. `firstRequest` is the number of the first request that has
   * sent it. Restores the filters, and loads the widgets again whose figures were calculated with this
   * change.
   */
  onChangeRefused(
    first: number,
    widgetId: number | undefined,
    { filters, before }: FilterChange,
  ): void {
    const isOfAll = filters !== before;
    if (isOfAll) this.#revertFilters(filters, before);
    this.#answerOrder.addRefusedChange(first, isOfAll ? undefined : widgetId);
    this.#markOutdated(({ id }) => this.#answerOrder.showsRefusedChange(id));
    this.#widgetLoader.loadVisibleWidgets();
  }

  /** Marks all figures as outdated that were requested before the request with this number. */
  markOutdatedBefore(question: number): void {
    if (!this.#answerOrder.markOutdatedBefore(question)) return;
    this.#markOutdated(
      (widget) => this.#answerOrder.isOutdated(widget.id) && !widgetTypeOf(widget).isSelfContained,
    );
  }

  get hasFiguresOfEarlierDay(): boolean {
    return this.#figuresVersion !== getFiguresVersion();
  }

  /** Marks all figures as outdated if the server has loaded newer ones overnight. */
  markOutdatedOnNewDay(
    day = getFiguresVersion(),
    question = this.#answerOrder.lastRequestNumber + 1,
  ): void {
    if (day === this.#figuresVersion) return;
    this.#figuresVersion = day;
    this.markOutdatedBefore(question);
    // Texts and images may also change from day to day.
    this.#markOutdated(
      (widget) =>
        this.#answerOrder.isOutdated(widget.id) && widgetTypeOf(widget).hasNoHeader === true,
    );
  }

  #markOutdated(isOver: (widget: Widget) => boolean): void {
    const { interaction, widgets } = this.#dashboard;
    for (const widget of widgets.filter(isOver)) {
      this.#widgetLoader.markOutdated(widget);
      interaction.onWidgetOutdated(widget);
    }
  }

  /**
   * Restores the filters from before a refused change. Ignores the filters in answers to earlier requests,
   * because these can't contain the restored ones yet.
   */
  #revertFilters(refused: readonly Filter[], before: readonly Filter[]): void {
    const { filters } = this.#dashboard;
    const holding = this.#filterOrder.revertRefused(refused, before, filters);
    if (holding === filters) return;
    this.#dashboard.filters = holding;
    this.#filterOrder.setCurrent(holding, this.#answerOrder.lastRequestNumber + 1);
  }

  async requestUpdate(
    fields: RequestFields,
    options: RequestOptions = {},
    merge: MergeOptions = {},
  ): Promise<UpdateResult | Failure> {
    if (this.#dashboard.isOffline) return this.#createOfflineFailure();
    const order = this.#answerOrder.addRequest();
    const { filters, parameters, sid } = this.#dashboard;
    const steps = parameters.toList().map(({ id, downLevels = [] }) => [id, downLevels] as const);
    const present = this.#choicesFingerprint;
    const day = getFiguresVersion();
    this.#filterOrder.setCurrent(filters, order);
    const answer = await this.#send(fields, options, merge);
    if (!answer.ok) {
      if (isResultUnknown(answer)) this.#answerOrder.onAnswerLost(present);
      return answer;
    }
    this.#answerOrder.onAnswered(present);
    // The client may have been open overnight. Then the other widgets still show yesterday's figures.
    this.markOutdatedOnNewDay(day, order);
    const data = answer.data ?? {};
    const brought = this.#applyAnswer(data, {
      order,
      merge,
      sid,
      filters,
      sentSteps: new Map(steps),
    });
    const isNews = (widgetId: number) => this.#answerOrder.isCurrentAnswer(widgetId, order);
    return { ok: true, isNews, brought, data };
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
  #applyAnswer(response: DashboardResponse, question: SentRequest): ReadonlySet<number> {
    const dashboard = this.#dashboard;
    const brought = new Set<number>();
    if (response.errorMessage) void dashboard.messages.alert("", response.errorMessage);
    runInAction(() => {
      if (this.#answerOrder.recordAnswer(question.order)) this.#applyNewHandle(response, question);
      this.#applyFilters(response, question);
      for (const answer of response.widgets ?? []) {
        const widget = dashboard.widgets.find(({ id }) => id === answer.id);
        if (!widget || isFilterWidget(answer)) continue;
        const news = this.#applyWidgetAnswer(widget, dashboard.decodeHostCodes(answer), question);
        if (news === "figures") brought.add(widget.id);
      }
    });
    this.markOutdatedBefore(this.#answerOrder.trustedFrom);
    dashboard.historyEntry.save();
    // Wait until the caller has handled the answer. It may add a step, which the next requests must contain.
    setTimeout(() => {
      if (dashboard.closed.aborted) return;
      dashboard.loadVisibleWidgets();
      void dashboard.requests.reopenIfChanged();
    });
    return brought;
  }

  /**
   * A new handle in the answer means that the server has opened the dashboard again, and has lost the user's
   * steps.
   */
  #applyNewHandle({ sid }: DashboardResponse, { sid: asked }: SentRequest): void {
    const dashboard = this.#dashboard;
    if (!sid || sid === dashboard.sid || sid === asked) return;
    dashboard.clearSteps();
    dashboard.trail = withoutChanges(dashboard.trail);
    dashboard.sid = sid;
  }

  #applyFilters(response: DashboardResponse, { filters: told, order }: SentRequest): void {
    if (!this.#filterOrder.hasCurrentFilters(order)) return;
    const dashboard = this.#dashboard;
    const before = dashboard.filters;
    applyAnswerFilters(this.#app, dashboard, response);
    const { filters } = dashboard;
    if (filters === before) return;
    restoreWholeSelections(filters, before, this.#filterOrder.isFirstWithCurrentFilters(order));
    void loadLongSelections(this.#app, dashboard);
    this.#filterOrder.onAnswered(filters, told, order);
  }

  /** Returns what the answer contains about the widget, even if the answer was too late and not applied. */
  #applyWidgetAnswer(
    widget: Widget,
    answer: JsonObject,
    { order, merge, sentSteps }: SentRequest,
  ): AnswerContent {
    const { parameters } = this.#dashboard;
    const news = classifyAnswer(answer, widget, merge);
    const verdict = this.#answerOrder.checkWidgetAnswer(widget.id, order, news);
    if (verdict === "outdated") this.#widgetLoader.markOutdated(widget);
    if (verdict !== "current") return news;
    const successor = applyAnswer(widget, answer, parameters, merge);
    if (news === "figures") this.#widgetLoader.markLoaded(successor);
    if (news === "outdated") this.#widgetLoader.markOutdated(successor);
    if (successor === widget) syncButtonSteps(widget, sentSteps.get(widget.id) ?? [], parameters);
    else this.#replaceWidget(widget, successor);
    return news;
  }

  /** Replaces a widget whose type has changed. */
  #replaceWidget(widget: Widget, successor: Widget): void {
    const { interaction, layout, widgets } = this.#dashboard;
    interaction.onWidgetRemoved(widget);
    this.#dashboard.widgets = widgets.with(widgets.indexOf(widget), successor);
    layout.replace(widget, successor);
  }
}

/**
 * Turns an answer with an error message but without widgets into a failure. With `treatsMessageAsFailure`,
 * this also applies to answers with widgets.
 */
function toFailureIfRefused(
  answer: Answer<DashboardResponse>,
  { isAllOrNothing = false }: MergeOptions,
): Answer<DashboardResponse> {
  const data = (answer.ok && answer.data) || {};
  const message = isAllOrNothing ? data.errorMessage : refusalMessageIn(data);
  return message ? toRefusal(message, data) : answer;
}
