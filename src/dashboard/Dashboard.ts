import { makeAutoObservable, observable, observableRef, runInAction } from "mobx";
import type { App } from "../app/App.ts";
import type { ChartHost } from "../chart-widgets/ChartContent.ts";
import { DateRanges } from "../chart-widgets/DateRanges.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { ColorPalette } from "../connection/LoginResponse.ts";
import { LAYOUT_MODE, type User } from "../connection/User.ts";
import { Events } from "../core/Events.ts";
import type { Layout, Slot } from "../layouts/Layout.ts";
import type { Texts } from "../text/texts.ts";
import type { Messages } from "../ui/Messages.ts";
import type { FrameHost, LoadState } from "../widgets/FrameHost.ts";
import { createWidget, type MergeOptions, mergeAnswer } from "../widgets/mergeAnswer.ts";
import type { DashboardLink, JsonObject, Widget } from "../widgets/Widget.ts";
import type { WidgetEvents } from "../widgets/WidgetHost.ts";
import { type WidgetParameter, WidgetParameters } from "../widgets/WidgetParameters.ts";
import { arrange, describeStates } from "./arrange.ts";
import {
  type DashboardDescription,
  type DashboardResponse,
  readRefusal,
  type WidgetState,
} from "./DashboardResponse.ts";
import type { Filter } from "./Filter.ts";
import { selectionFields } from "./filterSelections.ts";
import { readFilters } from "./filters.ts";
import { type DashboardHistoryState, pageOf } from "./historyState.ts";
import { clientFields, widgetFields } from "./requestFields.ts";

/** What is known of a dashboard before the server describes it. */
export interface Opening {
  /** The fields by which all requests name the dashboard. */
  readonly names: RequestFields;
  readonly parameters: readonly WidgetParameter[];
  /** How the user left the widgets; if that is not known, the server tells. */
  readonly states?: readonly WidgetState[] | undefined;
  /** The notification that led here. */
  readonly widgetAlert?: JsonObject | undefined;
}

/** One open dashboard, from the server's answer until the user leaves it. */
export class Dashboard implements FrameHost, ChartHost {
  readonly #app: App;
  readonly #names: RequestFields;
  readonly #closing = new AbortController();
  /** The entry of the history that remembers this dashboard. */
  readonly #page: number;
  /** Counts questions, so that no answer replaces what a later question has brought. */
  #asked = 0;
  readonly #answered = new Map<number, number>();
  readonly #loads = observable.map<Widget, LoadState>([], { deep: false });
  readonly events = new Events<WidgetEvents>();
  readonly dateRanges = new DateRanges();
  readonly description: DashboardDescription;
  readonly layout: Layout;
  readonly widgetAlert: JsonObject | undefined;
  /** The server's handle of the open dashboard. */
  sid: string | undefined;
  parameters: WidgetParameters;
  widgets: readonly Widget[];
  filters: readonly Filter[];

  constructor(app: App, response: DashboardResponse, opening: Opening) {
    this.#app = app;
    this.#names = opening.names;
    this.#page = pageOf(app.routes.state);
    const { widgets = [], ...description } = response;
    this.description = description;
    this.widgetAlert = opening.widgetAlert;
    this.sid = response.sid ?? undefined;
    this.parameters = this.#makeParameters(opening.parameters);
    this.widgets = widgets.map((widget) => createWidget(widget, this.parameters));
    this.filters = this.#readFilters({ filters: [], filterList: [], ...response }) ?? [];
    this.layout = arrange(
      description,
      this.widgets,
      opening.states ?? response.mobileWidgets ?? [],
      app.user.layoutMode === LAYOUT_MODE.SINGLE,
    );
    this.layout.events.on("changed", () => this.#onViewChanged());
    this.layout.events.on("restored", (slot) => this.#refreshOthers(slot));
    makeAutoObservable(
      this,
      {
        events: false,
        dateRanges: false,
        description: false,
        layout: false,
        widgetAlert: false,
        parameters: observableRef,
        widgets: observableRef,
        filters: observableRef,
      },
      { autoBind: true },
    );
  }

  get texts(): Texts {
    return this.#app.texts;
  }

  get messages(): Messages {
    return this.#app.messages;
  }

  get features(): Features {
    return this.#app.features;
  }

  get user(): User {
    return this.#app.user;
  }

  get baseUrl(): string {
    return this.#app.connection.baseUrl;
  }

  get colorPalettes(): readonly ColorPalette[] {
    return this.#app.session.response?.chartColorPalettes ?? [];
  }

  get seriesColors(): readonly string[] | undefined {
    return this.#app.entrance.server.settings?.chart?.seriesColors;
  }

  get closed(): AbortSignal {
    return this.#closing.signal;
  }

  get title(): string {
    const { name, currentMode } = this.description;
    return name || (currentMode === "explore" ? this.texts.EXPLORE : "");
  }

  /** What the filters let pass, for the line under the title. */
  get filterSummary(): string {
    const summaries = this.filters.map(({ summary }) => summary);
    return summaries.filter((summary) => summary !== "").join(" | ");
  }

  get widgetStates(): readonly WidgetState[] {
    return describeStates(this.layout);
  }

  /** Begins to work, now that it is the dashboard on show. */
  begin(): void {
    this.loadVisible();
    this.#remember(this.#handle);
  }

  close(): void {
    this.#closing.abort();
  }

  /** The server has made the user's steps part of the dashboard itself. */
  forgetSteps(): void {
    this.parameters = this.#makeParameters([]);
  }

  /** Completes a request with all that the server must know of this dashboard. */
  complete(fields: RequestFields): RequestFields {
    const visible = this.layout.visibleWidgets.map(({ id }) => id);
    const namesWidgets = Boolean(fields.widgetId || fields.widgetIds) || visible.length === 0;
    return {
      ...clientFields(this.#app, fields.isSingleLayout === undefined),
      ...this.#names,
      sid: this.sid,
      widgetStates: JSON.stringify(this.widgetStates),
      ...(!namesWidgets && { widgetIds: JSON.stringify(visible) }),
      ...this.#steps,
      ...fields,
    };
  }

  async request(widget: Widget, fields: RequestFields = {}): Promise<JsonObject | undefined> {
    const answer = await this.#ask({ widgetId: widget.id, ...fields });
    if (answer.ok) return answer.data?.widgets?.find(({ id }) => Number(id) === widget.id);
    this.#app.connection.showFailure(answer);
    return undefined;
  }

  merge(widget: Widget, answer: JsonObject, options?: MergeOptions): void {
    this.#answered.set(widget.id, ++this.#asked);
    mergeAnswer(widget, answer, this.parameters, options);
    this.#remember(this.#handle);
  }

  loadStateOf(widget: Widget): LoadState | undefined {
    return this.#loads.get(widget);
  }

  /** Fetches the data of a widget that came without any. */
  async load(widget: Widget): Promise<void> {
    if (this.#loads.get(widget) !== "loading") await this.#fetch([widget], { widgetId: widget.id });
  }

  /** Fetches what has come into view; older servers send all data at once. */
  loadVisible(): void {
    if (!this.features.hasFeature("lazyLoadWidgets")) return;
    for (const widget of this.layout.visibleWidgets) if (!widget.isLoaded) void this.load(widget);
  }

  openLink({ url, dashboardId }: DashboardLink): void {
    const reference = url || dashboardId;
    if (reference) void this.#app.dashboards.showDashboard(reference, { alreadyOpened: true });
  }

  toggleLinks(widget: Widget): void {
    const { widgetContent } = widget.properties ?? {};
    widget.properties = {
      ...widget.properties,
      widgetContent: { ...widgetContent, isPinned: !widgetContent?.isPinned },
    };
    this.#remember();
  }

  get #steps(): RequestFields {
    return { ...widgetFields(this.parameters), ...selectionFields(this.filters, this.features) };
  }

  get #handle(): DashboardHistoryState {
    return this.sid === undefined ? {} : { sid: this.sid };
  }

  #makeParameters(entries: readonly WidgetParameter[]): WidgetParameters {
    const modeOf = (widgetId: number) =>
      this.widgets.find(({ id }) => id === widgetId)?.properties?.mode;
    return new WidgetParameters(entries, modeOf);
  }

  #readFilters(response: DashboardResponse): readonly Filter[] | undefined {
    return readFilters(response, this.features.hasFeature("privateCollections"), this.texts);
  }

  async #ask(fields: RequestFields, options?: RequestOptions): Promise<Answer<DashboardResponse>> {
    const request = this.complete({ resource: "dashboard", action: "update", ...fields });
    const { connection } = this.#app;
    return readRefusal(
      await connection.requestData<DashboardResponse>(request, { ...options, signal: this.closed }),
    );
  }

  #mergeAll(response: DashboardResponse, order: number): void {
    if (response.errorMessage) void this.messages.alert("", response.errorMessage);
    runInAction(() => {
      const sid = response.sid ?? undefined;
      if (sid !== this.sid) this.forgetSteps();
      this.sid = sid;
      this.filters = this.#readFilters(response) ?? this.filters;
      for (const widget of response.widgets ?? []) this.#mergeOne(widget, order);
    });
    this.#remember(this.#handle);
  }

  #mergeOne(answer: JsonObject, order: number): void {
    const id = Number(answer.id);
    const widget = this.widgets.find((each) => each.id === id);
    if (!widget || !this.#isNews(id, order)) return;
    this.#answered.set(id, order);
    if (!answer.type || answer.type === widget.type) {
      mergeAnswer(widget, answer, this.parameters);
      return;
    }
    const successor = createWidget(answer, this.parameters);
    this.widgets = this.widgets.with(this.widgets.indexOf(widget), successor);
    this.layout.replace(widget, successor);
    this.#loads.delete(widget);
  }

  /** While one widget filled the page, the server worked out no other. */
  #refreshOthers(restored: Slot): void {
    const others = this.layout.visibleWidgets.filter((widget) => widget !== restored.active);
    if (others.length > 0 && this.features.hasFeature("lazyLoadWidgets")) {
      const widgetIds = JSON.stringify(others.map(({ id }) => id));
      void this.#fetch(others, { isSingleLayout: false, widgetIds });
    }
    this.#onViewChanged();
  }

  async #fetch(widgets: readonly Widget[], fields: RequestFields): Promise<void> {
    const missing = widgets.filter(({ isLoaded }) => !isLoaded);
    for (const widget of missing) this.#loads.set(widget, "loading");
    const order = ++this.#asked;
    // A renewed session fetches by itself what is missing.
    const answer = await this.#ask(fields, { mask: false, isQuiet: missing.length > 0 });
    if (this.closed.aborted) return;
    if (answer.ok && answer.data) this.#mergeAll(answer.data, order);
    // Widgets without data tell by themselves why they have none.
    if (!answer.ok && missing.length === 0) this.#app.connection.showFailure(answer);
    for (const widget of missing) this.#endLoad(widget, answer, order);
    if (answer.ok) this.loadVisible();
  }

  #endLoad(widget: Widget, answer: Answer<unknown>, order: number): void {
    this.#loads.delete(widget);
    // There is no more to be had, whatever the server says of it.
    if (answer.ok) widget.isLoaded ||= this.#isNews(widget.id, order);
    else if (answer.message !== "") this.#loads.set(widget, { failure: answer.message });
  }

  /** No answer to a later question has told more of the widget already. */
  #isNews(widgetId: number, order: number): boolean {
    return order >= (this.#answered.get(widgetId) ?? 0);
  }

  #onViewChanged(): void {
    this.loadVisible();
    this.#remember();
  }

  /** Keeps the present look in the history, so that going back finds it. */
  #remember(more: DashboardHistoryState = {}): void {
    const { routes } = this.#app;
    // The user may be on the way to another page while this one is still seen.
    if (this.closed.aborted || pageOf(routes.state) !== this.#page) return;
    routes.replaceState({ dbParams: this.#steps, widgetState: this.widgetStates, ...more });
  }
}
