import { runInAction } from "mobx";
import type { JsonObject } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, Failure, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { isFilterWidget } from "../filters/readFilters.ts";
import { settleButton } from "../widgets/button/buttonSteps.ts";
import type { Filter } from "../widgets/Filter.ts";
import { type MergeOptions, mergeAnswer, succeedWidget } from "../widgets/mergeAnswer.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { DownLevel } from "../widgets/WidgetParameters.ts";
import { typeOf } from "../widgets/widgetTypes.ts";
import type { Dashboard } from "./Dashboard.ts";
import { type DashboardResponse, readDashboard } from "./DashboardResponse.ts";
import { RefusedFilters } from "./RefusedFilters.ts";
import type { WidgetLoads } from "./WidgetLoads.ts";

export interface Updated {
  readonly ok: true;
  /** It tells how the widget is, and no answer to a later question has told more. */
  readonly isNews: (widgetId: number) => boolean;
  readonly data: DashboardResponse;
}

/** What was asked, and under what circumstances. */
interface Question {
  /** Counts questions. */
  readonly order: number;
  readonly merge: MergeOptions;
  readonly filters: readonly Filter[];
  /** The steps of each widget that the server was told. */
  readonly told: ReadonlyMap<number, readonly DownLevel[]>;
}

/** Both are the same list when the filters were not changed. */
interface FilterChange {
  readonly filters: readonly Filter[];
  readonly before: readonly Filter[];
}

/** A change that the server did not take. What was asked meanwhile told of it all the same. */
interface Refused {
  readonly first: number;
  readonly last: number;
  /** Undefined for a change of the whole dashboard. */
  readonly widgetId: number | undefined;
}

/**
 * The one road by which an open dashboard changes: a question to the server, and whatever it
 * answers, taken over whole.
 */
export class Updates {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #loads: WidgetLoads;
  /** Counts questions, so that no answer replaces what a later question has brought. */
  #asked = 0;
  readonly #answered = new Map<number, number>();
  /** The newest question that was answered. */
  #heard = 0;
  /** The present filters, and the question by which they came: older ones know nothing of them. */
  #filters: { readonly list: readonly Filter[]; readonly since: number } = { list: [], since: 0 };

  #waiting = 0;
  /** The steps and filters of the last question that was answered. */
  #known: string | undefined;
  /** The last question whose lost answer may have told which widgets are out of date. */
  #missed = 0;
  /** Figures that were asked for before this question are out of date. */
  #freshFrom = 0;
  #refused: readonly Refused[] = [];
  readonly #refusedFilters = new RefusedFilters();

  constructor(app: App, dashboard: Dashboard, loads: WidgetLoads) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#loads = loads;
  }

  get isWaiting(): boolean {
    return this.#waiting > 0;
  }

  /** The server has just described the dashboard. */
  begin(): void {
    this.#known = this.#present;
  }

  get #present(): string {
    return JSON.stringify(this.#dashboard.steps);
  }

  /** The newest question. */
  get asked(): number {
    return this.#asked;
  }

  /**
   * Takes note that a change was refused which all questions since this one told of. What they have
   * brought, or are still to bring, is fetched anew.
   */
  refuse(first: number, widgetId: number | undefined, { filters, before }: FilterChange): void {
    const isOfAll = filters !== before;
    if (isOfAll) this.#takeBack(filters, before);
    this.#refused = [
      ...this.#refused,
      { first, last: this.#asked, widgetId: isOfAll ? undefined : widgetId },
    ];
    this.#outdate(({ id }, order) => this.#isRefused(id, order));
    this.#loads.loadVisible();
  }

  /** All figures have changed with this question, of which its answer may bring only some. */
  outdateBefore(order: number): void {
    if (order <= this.#freshFrom) return;
    this.#freshFrom = order;
    this.#outdate((widget, answered) => answered < order && !typeOf(widget).isSelfContained);
  }

  /** `isOver` tells it of a widget and the question that has brought its figures. */
  #outdate(isOver: (widget: Widget, order: number) => boolean): void {
    for (const widget of this.#dashboard.widgets) {
      if (isOver(widget, this.#answered.get(widget.id) ?? 0)) this.#loads.outdate(widget);
    }
  }

  /** Answers that are still to come don't bring the refused filters back. */
  #takeBack(filters: readonly Filter[], before: readonly Filter[]): void {
    this.#refusedFilters.refuse(filters, before);
    const list = this.#refusedFilters.find(this.#dashboard.filters);
    if (list === this.#dashboard.filters) return;
    this.#dashboard.filters = list;
    this.#filters = { list, since: this.#asked + 1 };
  }

  async ask(
    fields: RequestFields,
    options: RequestOptions = {},
    merge: MergeOptions = {},
  ): Promise<Updated | Failure> {
    if (this.#dashboard.isOffline) return this.#refuseOffline();
    const order = ++this.#asked;
    const { closed, complete, filters, parameters } = this.#dashboard;
    const steps = parameters.toList().map(({ id, downLevels = [] }) => [id, downLevels] as const);
    const present = this.#present;
    const question = { order, merge, filters, told: new Map(steps) };
    if (filters !== this.#filters.list) this.#filters = { list: filters, since: order };
    this.#waiting += 1;
    const answer = readRefusal(
      readDashboard(
        await this.#app.connection.requestData(
          complete({ resource: "dashboard", action: "update", ...fields }),
          { ...options, signal: closed },
        ),
      ),
      merge,
    );
    this.#waiting -= 1;
    if (!answer.ok) {
      if (answer.reason === "network" && present !== this.#known) this.#missed = this.#asked;
      return answer;
    }
    this.#known = present;
    if (answer.data) this.#take(answer.data, question);
    const isNews = (widgetId: number) =>
      this.#isNews(widgetId, order) && !this.#isOver(widgetId, order);
    return { ok: true, isNews, data: answer.data ?? {} };
  }

  #refuseOffline(): Failure {
    const message = this.#app.texts.SERVER_UNABLE_TO_RESPOND;
    return { ok: false, reason: "network", status: 0, message, data: null };
  }

  #take(response: DashboardResponse, question: Question): void {
    const { order } = question;
    const dashboard = this.#dashboard;
    if (response.errorMessage) void dashboard.messages.alert("", response.errorMessage);
    runInAction(() => {
      if (order >= this.#heard) this.#takeHandle(response);
      this.#heard = Math.max(this.#heard, order);
      if (order >= this.#filters.since) {
        const before = dashboard.filters;
        dashboard.readFilters(response);
        const { filters } = dashboard;
        if (filters !== before) {
          this.#filters = { list: filters, since: order };
          this.#refusedFilters.noteAnswer(filters, question.filters);
        }
      }
      for (const widget of response.widgets ?? []) {
        if (!isFilterWidget(widget)) this.#takeWidget(dashboard.decode(widget), question);
      }
    });
    if (this.#missed > 0) this.outdateBefore(this.#missed + 1);
    dashboard.entry.remember();
    // Whoever has asked may add a step of its own first, which the next questions are to tell.
    setTimeout(() => {
      if (!dashboard.closed.aborted) dashboard.loadVisible();
    });
  }

  /** Another handle means that the server has begun anew, without the user's steps. */
  #takeHandle({ sid: given, widgets }: DashboardResponse): void {
    const dashboard = this.#dashboard;
    const sid = given ?? undefined;
    const saysNothing = sid === undefined && !widgets?.length;
    if (saysNothing || sid === dashboard.sid) return;
    dashboard.forgetSteps();
    dashboard.sid = sid;
  }

  #takeWidget(answer: JsonObject, { order, merge, told }: Question): void {
    const { layout, parameters, widgets } = this.#dashboard;
    const id = Number(answer.id);
    const widget = widgets.find((each) => each.id === id);
    if (!widget || !this.#isNews(id, order)) return;
    // Rows for those that were just opened say nothing of all others.
    if (!merge.keepExpansions) this.#answered.set(id, order);
    if (this.#isOver(id, order)) return void this.#loads.outdate(widget);
    if (!answer.type || answer.type === widget.type) {
      mergeAnswer(widget, answer, parameters, merge);
      if (!merge.keepExpansions) this.#loads.note(widget, answer.isLoaded !== false);
      settleButton(widget, told.get(id) ?? [], parameters);
      return;
    }
    this.#dashboard.interaction.forget(widget);
    const successor = succeedWidget(widget, answer, parameters);
    this.#loads.note(successor, answer.isLoaded !== false);
    this.#dashboard.widgets = widgets.with(widgets.indexOf(widget), successor);
    layout.replace(widget, successor);
  }

  /** The answer to this question tells of a widget as it is no more. */
  #isOver(id: number, order: number): boolean {
    return order < this.#freshFrom || this.#isRefused(id, order);
  }

  #isRefused(id: number, order: number): boolean {
    return this.#refused.some(
      ({ first, last, widgetId }) =>
        first <= order && order <= last && (widgetId === undefined || widgetId === id),
    );
  }

  #isNews(widgetId: number, order: number): boolean {
    return order >= (this.#answered.get(widgetId) ?? 0);
  }
}

/** An answer that says nothing but what is wrong is a failure. */
function readRefusal(
  answer: Answer<DashboardResponse>,
  { isAllOrNothing = false }: MergeOptions,
): Answer<DashboardResponse> {
  if (!answer.ok || !answer.data?.errorMessage) return answer;
  if (answer.data.widgets?.length && !isAllOrNothing) return answer;
  const { errorMessage: message } = answer.data;
  return { ok: false, reason: "server", status: 200, message, data: answer.data };
}
