import { runInAction } from "mobx";
import { dayOfFigures } from "../../shared/core/days.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { type Failure, isUntold, toRefusal } from "../connection/Failure.ts";
import { isFilterWidget } from "../filters/readFilters.ts";
import { keepWhole, learnLongChoices } from "../filters/wholeChoices.ts";
import { settleButton } from "../widgets/button/buttonSteps.ts";
import type { Filter } from "../widgets/Filter.ts";
import { type MergeOptions, takeAnswer } from "../widgets/mergeAnswer.ts";
import { type News, newsIn } from "../widgets/news.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { DownLevel } from "../widgets/WidgetParameters.ts";
import { typeOf } from "../widgets/widgetTypes.ts";
import { AnswerOrder } from "./AnswerOrder.ts";
import type { Dashboard } from "./Dashboard.ts";
import { type DashboardResponse, readDashboard, refusalIn } from "./DashboardResponse.ts";
import { FilterOrder } from "./FilterOrder.ts";
import { takeFilters } from "./takeFilters.ts";
import { withoutChanges } from "./trail.ts";
import type { WidgetLoads } from "./WidgetLoads.ts";

export interface Updated {
  readonly ok: true;
  /**
   * Whether the answer contains the current state of a widget. If not, a later request has already been
   * answered, or the figures have changed since.
   */
  readonly isNews: (widgetId: number) => boolean;
  /** The ids of the widgets whose figures the answer contains. */
  readonly brought: ReadonlySet<number>;
  readonly data: DashboardResponse;
}

/** A request, and the state of the dashboard when it was sent. */
interface Question {
  /** The number of the request. Requests are numbered in the order in which they are sent. */
  readonly order: number;
  readonly merge: MergeOptions;
  /** The handle when the request was sent. It may have been replaced since. */
  readonly sid: string | undefined;
  readonly filters: readonly Filter[];
  /** The steps that the request contained, by the ids of their widgets. */
  readonly told: ReadonlyMap<number, readonly DownLevel[]>;
}

/** The filters after and before a change. If it didn't affect them, both are the same list. */
interface FilterChange {
  readonly filters: readonly Filter[];
  readonly before: readonly Filter[];
}

/**
 * Sends the requests whose answers change the open dashboard, and applies these answers. Outdated parts of an
 * answer are ignored.
 */
export class Updates {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #loads: WidgetLoads;
  readonly #order = new AnswerOrder();
  readonly #filters = new FilterOrder();
  #waiting = 0;
  /** The day of the current figures, from `dayOfFigures`. */
  #day = dayOfFigures();

  constructor(app: App, dashboard: Dashboard, loads: WidgetLoads) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#loads = loads;
  }

  get isWaiting(): boolean {
    return this.#waiting > 0;
  }

  /** Call when the dashboard has just been opened, so that all its widgets are up to date. */
  begin(): void {
    this.#order.know(this.#present);
  }

  /**
   * Call when the handle was checked or replaced. The server has then already got the user's steps and
   * filters, so the answer to a waiting change won't say which widgets are affected.
   */
  noteReturn(): void {
    this.#order.overhear(this.#present);
  }

  /** The steps and filters that requests contain now, as a text to compare. */
  get #present(): string {
    const { dbParams, selections } = this.#dashboard.steps;
    return `${dbParams.widgets} ${selections}`;
  }

  /** Call right before a request that changes something. Returns the number that the request will get. */
  beginChange(): number {
    return this.#order.change();
  }

  /**
   * Call when the server has refused a change that all requests since `first` have sent. Loads the widgets
   * again that show its result.
   */
  refuse(first: number, widgetId: number | undefined, { filters, before }: FilterChange): void {
    const isOfAll = filters !== before;
    if (isOfAll) this.#takeBack(filters, before);
    this.#order.refuse(first, isOfAll ? undefined : widgetId);
    this.#outdate(({ id }) => this.#order.showsRefused(id));
    this.#loads.loadVisible();
  }

  /** Marks all figures as outdated that were requested before this request. */
  outdateBefore(question: number): void {
    if (!this.#order.renewFrom(question)) return;
    this.#outdate((widget) => this.#order.isOld(widget.id) && !typeOf(widget).isSelfContained);
  }

  get isOfAnotherDay(): boolean {
    return this.#day !== dayOfFigures();
  }

  /** Marks all figures as outdated if the server has loaded newer ones overnight. */
  outdateOverNight(day = dayOfFigures(), question = this.#order.asked + 1): void {
    if (day === this.#day) return;
    this.#day = day;
    this.outdateBefore(question);
    // Texts and images may also change from day to day.
    this.#outdate((widget) => this.#order.isOld(widget.id) && typeOf(widget).hasNoHeader === true);
  }

  #outdate(isOver: (widget: Widget) => boolean): void {
    const { interaction, widgets } = this.#dashboard;
    for (const widget of widgets.filter(isOver)) {
      this.#loads.outdate(widget);
      interaction.outdate(widget);
    }
  }

  /** Reverts refused filters. Answers to earlier requests can't bring them back. */
  #takeBack(refused: readonly Filter[], before: readonly Filter[]): void {
    const { filters } = this.#dashboard;
    const holding = this.#filters.refuse(refused, before, filters);
    if (holding === filters) return;
    this.#dashboard.filters = holding;
    this.#filters.tell(holding, this.#order.asked + 1);
  }

  async ask(
    fields: RequestFields,
    options: RequestOptions = {},
    merge: MergeOptions = {},
  ): Promise<Updated | Failure> {
    if (this.#dashboard.isOffline) return this.#refuseOffline();
    const order = this.#order.ask();
    const { filters, parameters, sid } = this.#dashboard;
    const steps = parameters.toList().map(({ id, downLevels = [] }) => [id, downLevels] as const);
    const present = this.#present;
    const day = dayOfFigures();
    this.#filters.tell(filters, order);
    const answer = await this.#send(fields, options, merge);
    if (!answer.ok) {
      if (isUntold(answer)) this.#order.lose(present);
      return answer;
    }
    this.#order.know(present);
    // The client may have been open overnight. Without this, it would show today's figures beside
    // yesterday's.
    this.outdateOverNight(day, order);
    const data = answer.data ?? {};
    const brought = this.#take(data, { order, merge, sid, filters, told: new Map(steps) });
    const isNews = (widgetId: number) => this.#order.isNews(widgetId, order);
    return { ok: true, isNews, brought, data };
  }

  async #send(
    fields: RequestFields,
    options: RequestOptions,
    merge: MergeOptions,
  ): Promise<Answer<DashboardResponse>> {
    const { closed: signal, handle } = this.#dashboard;
    this.#waiting += 1;
    const answer = await handle.send(
      { resource: "dashboard", action: "update", ...fields },
      { ...options, signal, isLasting: true },
    );
    this.#waiting -= 1;
    return readRefusal(readDashboard(answer), merge);
  }

  #refuseOffline(): Failure {
    const message = this.#app.texts.SERVER_UNABLE_TO_RESPOND;
    return { ok: false, reason: "network", status: 0, message, data: null };
  }

  /** Applies an answer. Returns the ids of the widgets whose figures it contains. */
  #take(response: DashboardResponse, question: Question): ReadonlySet<number> {
    const dashboard = this.#dashboard;
    const brought = new Set<number>();
    if (response.errorMessage) void dashboard.messages.alert("", response.errorMessage);
    runInAction(() => {
      if (this.#order.hear(question.order)) this.#takeHandle(response, question);
      this.#takeFilters(response, question);
      for (const answer of response.widgets ?? []) {
        const widget = dashboard.widgets.find(({ id }) => id === answer.id);
        if (!widget || isFilterWidget(answer)) continue;
        const news = this.#takeWidget(widget, dashboard.decode(answer), question);
        if (news === "figures") brought.add(widget.id);
      }
    });
    this.outdateBefore(this.#order.trustedFrom);
    dashboard.entry.remember();
    // Wait, because the caller may first add a step, which the next requests must contain.
    setTimeout(() => {
      if (dashboard.closed.aborted) return;
      dashboard.loadVisible();
      void dashboard.handle.renewLook();
    });
    return brought;
  }

  /**
   * If the answer contains a new handle, the server has opened the dashboard again, without the user's steps.
   */
  #takeHandle({ sid }: DashboardResponse, { sid: asked }: Question): void {
    const dashboard = this.#dashboard;
    if (!sid || sid === dashboard.sid || sid === asked) return;
    dashboard.forgetSteps();
    dashboard.trail = withoutChanges(dashboard.trail);
    dashboard.sid = sid;
  }

  #takeFilters(response: DashboardResponse, { filters: told, order }: Question): void {
    if (!this.#filters.isKnownTo(order)) return;
    const dashboard = this.#dashboard;
    const before = dashboard.filters;
    takeFilters(this.#app, dashboard, response);
    const { filters } = dashboard;
    if (filters === before) return;
    keepWhole(filters, before, this.#filters.isFirstToldBy(order));
    void learnLongChoices(this.#app, dashboard);
    this.#filters.noteAnswer(filters, told, order);
  }

  /** Returns what the answer contains about the widget, even if it is outdated and was not applied. */
  #takeWidget(widget: Widget, answer: JsonObject, { order, merge, told }: Question): News {
    const { parameters } = this.#dashboard;
    const news = newsIn(answer, widget, merge);
    const verdict = this.#order.take(widget.id, order, news);
    if (verdict === "outdated") this.#loads.outdate(widget);
    if (verdict !== "current") return news;
    const successor = takeAnswer(widget, answer, parameters, merge);
    if (news === "figures") this.#loads.note(successor);
    if (news === "outdated") this.#loads.outdate(successor);
    if (successor === widget) settleButton(widget, told.get(widget.id) ?? [], parameters);
    else this.#replace(widget, successor);
    return news;
  }

  /** Replaces a widget whose type has changed. */
  #replace(widget: Widget, successor: Widget): void {
    const { interaction, layout, widgets } = this.#dashboard;
    interaction.forget(widget);
    this.#dashboard.widgets = widgets.with(widgets.indexOf(widget), successor);
    layout.replace(widget, successor);
  }
}

/**
 * Turns an answer into a failure if it contains only an error message. With `isAllOrNothing`, any error
 * message counts.
 */
function readRefusal(
  answer: Answer<DashboardResponse>,
  { isAllOrNothing = false }: MergeOptions,
): Answer<DashboardResponse> {
  const data = (answer.ok && answer.data) || {};
  const message = isAllOrNothing ? data.errorMessage : refusalIn(data);
  return message ? toRefusal(message, data) : answer;
}
