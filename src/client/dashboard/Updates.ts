import { runInAction } from "mobx";
import type { JsonObject } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, Failure, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { settleButton } from "../widgets/button/buttonSteps.ts";
import type { Filter } from "../widgets/Filter.ts";
import { createWidget, type MergeOptions, mergeAnswer } from "../widgets/mergeAnswer.ts";
import type { DownLevel } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardResponse } from "./DashboardResponse.ts";

interface Updated {
  readonly ok: true;
  /** No answer to a later question has told more of the widget already. */
  readonly isNews: (widgetId: number) => boolean;
  readonly data: DashboardResponse;
}

/** What was asked, and under what circumstances. */
interface Question {
  /** Counts questions. */
  readonly order: number;
  readonly merge: MergeOptions;
  /** The steps of each widget that the server was told. */
  readonly told: ReadonlyMap<number, readonly DownLevel[]>;
}

/**
 * The one road by which an open dashboard changes: a question to the server, and whatever it
 * answers, taken over whole.
 */
export class Updates {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** Counts questions, so that no answer replaces what a later question has brought. */
  #asked = 0;
  readonly #answered = new Map<number, number>();
  /** The newest question that was answered. */
  #heard = 0;
  /** The present filters, and the question by which they came: older ones know nothing of them. */
  #filters: { readonly list: readonly Filter[]; readonly since: number } = { list: [], since: 0 };

  #waiting = 0;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
  }

  get isWaiting(): boolean {
    return this.#waiting > 0;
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
    const question = { order, merge, told: new Map(steps) };
    if (filters !== this.#filters.list) this.#filters = { list: filters, since: order };
    this.#waiting += 1;
    const answer = readRefusal(
      await this.#app.connection.requestData<DashboardResponse>(
        complete({ resource: "dashboard", action: "update", ...fields }),
        { ...options, signal: closed },
      ),
    );
    this.#waiting -= 1;
    if (!answer.ok) return answer;
    if (answer.data) this.#take(answer.data, question);
    const isNews = (widgetId: number) => this.#isNews(widgetId, order);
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
        if (filters !== before) this.#filters = { list: filters, since: order };
      }
      for (const widget of response.widgets ?? []) this.#takeWidget(widget, question);
    });
    dashboard.entry.remember();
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
    this.#answered.set(id, order);
    if (!answer.type || answer.type === widget.type) {
      mergeAnswer(widget, answer, parameters, merge);
      settleButton(widget, told.get(id) ?? [], parameters);
      return;
    }
    this.#dashboard.interaction.forget(widget);
    const successor = createWidget(answer, parameters);
    this.#dashboard.widgets = widgets.with(widgets.indexOf(widget), successor);
    layout.replace(widget, successor);
  }

  #isNews(widgetId: number, order: number): boolean {
    return order >= (this.#answered.get(widgetId) ?? 0);
  }
}

/** An answer that says nothing but what is wrong is a failure. */
function readRefusal(answer: Answer<DashboardResponse>): Answer<DashboardResponse> {
  if (!answer.ok || !answer.data?.errorMessage || answer.data.widgets?.length) return answer;
  const { errorMessage: message } = answer.data;
  return { ok: false, reason: "server", status: 200, message, data: answer.data };
}
