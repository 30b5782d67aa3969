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
  /** It tells how the widget is, and no answer to a later question has told more. */
  readonly isNews: (widgetId: number) => boolean;
  /** The widgets whose figures it holds. */
  readonly brought: ReadonlySet<number>;
  readonly data: DashboardResponse;
}

/** What was asked, and under what circumstances. */
interface Question {
  /** Its place among all questions. */
  readonly order: number;
  readonly merge: MergeOptions;
  /** The handle by then. Another one may have taken its place since. */
  readonly sid: string | undefined;
  readonly filters: readonly Filter[];
  /** The steps of each widget that the server was told. */
  readonly told: ReadonlyMap<number, readonly DownLevel[]>;
}

/** Both are the same list when the filters were not changed. */
interface FilterChange {
  readonly filters: readonly Filter[];
  readonly before: readonly Filter[];
}

/**
 * The one road by which an open dashboard changes: a question to the server, and whatever it
 * answers, taken over whole as far as it still counts.
 */
export class Updates {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #loads: WidgetLoads;
  readonly #order = new AnswerOrder();
  readonly #filters = new FilterOrder();
  #waiting = 0;
  /** On which its figures were worked out. */
  #day = dayOfFigures();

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
    this.#order.know(this.#present);
  }

  /** The handle was asked for again, with all that the user has done. A change may be waiting for that. */
  noteReturn(): void {
    this.#order.overhear(this.#present);
  }

  /** The steps and filters that questions tell now. */
  get #present(): string {
    const { dbParams, selections } = this.#dashboard.steps;
    return `${dbParams.widgets} ${selections}`;
  }

  /** The next question is one that changes something. Gives its number. */
  beginChange(): number {
    return this.#order.change();
  }

  /**
   * Takes note that a change was refused which all questions since this one told of. What they have
   * brought, or are still to bring, is fetched anew.
   */
  refuse(first: number, widgetId: number | undefined, { filters, before }: FilterChange): void {
    const isOfAll = filters !== before;
    if (isOfAll) this.#takeBack(filters, before);
    this.#order.refuse(first, isOfAll ? undefined : widgetId);
    this.#outdate(({ id }) => this.#order.showsRefused(id));
    this.#loads.loadVisible();
  }

  /** All figures have changed with this question, of which its answer may bring only some. */
  outdateBefore(question: number): void {
    if (!this.#order.renewFrom(question)) return;
    this.#outdate((widget) => this.#order.isOld(widget.id) && !typeOf(widget).isSelfContained);
  }

  get isOfAnotherDay(): boolean {
    return this.#day !== dayOfFigures();
  }

  /** Over night, the server has got other figures, though nobody has changed anything. */
  outdateOverNight(day = dayOfFigures(), question = this.#order.asked + 1): void {
    if (day === this.#day) return;
    this.#day = day;
    this.outdateBefore(question);
    // What speaks for itself may say something else on this day.
    this.#outdate((widget) => this.#order.isOld(widget.id) && typeOf(widget).hasNoHeader === true);
  }

  #outdate(isOver: (widget: Widget) => boolean): void {
    const { interaction, widgets } = this.#dashboard;
    for (const widget of widgets.filter(isOver)) {
      this.#loads.outdate(widget);
      interaction.outdate(widget);
    }
  }

  /** Answers that are still to come don't bring the refused filters back. */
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
    // Who never puts the device away would else see figures of today beside those of yesterday.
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

  /** Gives the widgets whose figures have come. */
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
    // Whoever has asked may add a step of its own first, which the next questions are to tell.
    setTimeout(() => {
      if (dashboard.closed.aborted) return;
      dashboard.loadVisible();
      void dashboard.handle.renewLook();
    });
    return brought;
  }

  /** Another handle means that the server has begun anew, without the user's steps. */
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

  /** Gives what the answer has brought, be it of use or not. */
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

  /** The widget has become one of another type. */
  #replace(widget: Widget, successor: Widget): void {
    const { interaction, layout, widgets } = this.#dashboard;
    interaction.forget(widget);
    this.#dashboard.widgets = widgets.with(widgets.indexOf(widget), successor);
    layout.replace(widget, successor);
  }
}

/** An answer that says nothing but what is wrong is a failure. */
function readRefusal(
  answer: Answer<DashboardResponse>,
  { isAllOrNothing = false }: MergeOptions,
): Answer<DashboardResponse> {
  const data = (answer.ok && answer.data) || {};
  const message = isAllOrNothing ? data.errorMessage : refusalIn(data);
  return message ? toRefusal(message, data) : answer;
}
