import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { isSafeLink } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readText } from "../../shared/core/readers.ts";
import { formatDateTime } from "../../shared/text/dateFormats.ts";
import { languageTags, type Texts } from "../../shared/text/texts.ts";
import { escapeMarkup, type Messages } from "../../shared/ui/Messages.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { createRefusal } from "../connection/Failure.ts";
import type { Features } from "../connection/Features.ts";
import type { ColorPalette } from "../connection/session/LoginResponse.ts";
import { LAYOUT_MODE, type StoredLocation, type User } from "../connection/User.ts";
import { loadCompleteFilters, loadMissingSelectedMembers } from "../filters/completeSelections.ts";
import { isFilterSentAsWidget } from "../filters/readFilters.ts";
import { SelectionSerializer } from "../filters/SelectionSerializer.ts";
import { Interaction } from "../interaction/Interaction.ts";
import type { Layout } from "../layouts/Layout.ts";
import type { LayoutHost } from "../layouts/LayoutHost.ts";
import { ContentStates } from "../widgets/ContentStates.ts";
import { DateRanges } from "../widgets/DateRanges.ts";
import { decodeFilters } from "../widgets/decodeMembers.ts";
import type { CompleteFilter, Filter } from "../widgets/Filter.ts";
import type { LoadState } from "../widgets/frame/FrameHost.ts";
import { createWidget } from "../widgets/mergeAnswer.ts";
import type { Widget } from "../widgets/Widget.ts";
import type {
  DashboardPreferences,
  DisabledActions,
  WidgetEvents,
  WidgetHost,
  WidgetUpdate,
} from "../widgets/WidgetHost.ts";
import { type WidgetParameter, WidgetParameters } from "../widgets/WidgetParameters.ts";
import type { DashboardLink } from "../widgets/WidgetProperties.ts";
import { AutoRefresh } from "./AutoRefresh.ts";
import { applyInitialFilters } from "./applyAnswerFilters.ts";
import { applyUpdate } from "./applyUpdate.ts";
import { createLayout, setLinksVisible, widgetStatesOf } from "./createLayout.ts";
import { NEW_DASHBOARD_ID } from "./DashboardReference.ts";
import { DashboardRequests } from "./DashboardRequests.ts";
import {
  type DashboardDescription,
  type DashboardResponse,
  isExplored,
  type WidgetAnswer,
  type WidgetState,
} from "./DashboardResponse.ts";
import {
  createSavedState,
  decodeWidgetParameters,
  encodeWidgetParameters,
  type IdentityField,
  type SavedState,
  type SerializedChanges,
  withoutSavedSteps,
} from "./DashboardState.ts";
import { DashboardUpdater } from "./DashboardUpdater.ts";
import { canSaveLayout } from "./editor/canSaveLayout.ts";
import { LayoutEditor } from "./editor/LayoutEditor.ts";
import { HistoryEntry } from "./HistoryEntry.ts";
import type { InitialDashboardState, OfflineSession } from "./InitialDashboardState.ts";
import { markTrailSaved, type Trail, trailSinceSaved } from "./trail.ts";
import { WidgetLoader } from "./WidgetLoader.ts";

type IdentityFields = {
  readonly [Name in IdentityField]?: DashboardDescription[Name] | undefined;
};

/** One open dashboard, from the server's answer until the user leaves it. */
export class Dashboard implements LayoutHost {
  readonly #app: App;
  readonly #closing = new AbortController();
  readonly #updater: DashboardUpdater;
  readonly #widgetLoader: WidgetLoader;
  readonly #autoRefresh: AutoRefresh;
  readonly #selectionSerializer = new SelectionSerializer();
  readonly #contents = new ContentStates(this);
  readonly #offlineSession: OfflineSession | undefined;
  /**
   * Whether the dashboard was opened with one widget that fills the page, and this has not changed since. The
   * back button then leaves the dashboard instead of showing the other widgets.
   */
  #hasInitialFilling: boolean;
  readonly events = new EventEmitter<WidgetEvents>();
  readonly dateRanges = new DateRanges();
  readonly interaction: Interaction;
  readonly historyEntry: HistoryEntry;
  /** Sends all requests about the dashboard, and replaces its handle if the server has forgotten it. */
  readonly requests: DashboardRequests;
  readonly editor: LayoutEditor;
  /** Identifies the dashboard in all requests: by its id, or by the path or name with which it was opened. */
  identifyingFields: RequestFields;
  description: DashboardDescription;
  /** Set if the user has saved the dashboard since the server created the handle. */
  saved: SavedState | undefined;
  layout: Layout;
  readonly widgetAlert: JsonObject | undefined;
  /**
   * The id of the dashboard for which the handle stands. If the user has saved a copy, `description.id` is
   * the id of the copy instead.
   */
  openedId: string | undefined;
  /** The handle: the server's id for this open dashboard. */
  sid: string | undefined;
  trail: Trail;
  parameters: WidgetParameters;
  widgets: readonly Widget[];
  filters: readonly Filter[];
  /** The name typed in the "Save As" panel, until the dashboard is saved. */
  newName: string | undefined;
  scrollTop: number;
  readonly gridScrollPositions: NonNullable<WidgetHost["gridScrollPositions"]>;

  constructor(app: App, response: DashboardResponse, initialState: InitialDashboardState) {
    const { restoredState = {} } = initialState;
    const { dbParams, widgetState = initialState.widgetStates } = restoredState;
    this.#app = app;
    this.identifyingFields = initialState.identifyingFields;
    this.#offlineSession = initialState.offlineSession;
    this.#widgetLoader = new WidgetLoader(this);
    this.#updater = new DashboardUpdater(app, this, this.#widgetLoader);
    this.#autoRefresh = new AutoRefresh(app, this, this.#updater, this.#widgetLoader);
    this.requests = new DashboardRequests(app, this, this.#updater);
    this.historyEntry = new HistoryEntry(app, this);
    const { widgets = [], ...description } = response;
    this.saved = restoredState.saved;
    this.description = { ...description, ...restoredState.saved?.copy?.names };
    this.widgetAlert = initialState.widgetAlert;
    this.interaction = new Interaction(app, this);
    this.newName = restoredState.newName;
    this.scrollTop = restoredState.scrollTop ?? 0;
    this.gridScrollPositions = new Map(restoredState.gridPlaces);
    this.openedId = response.id;
    this.sid = response.sid ?? undefined;
    this.trail = initialState.trail ?? [];
    this.parameters = this.#createWidgetParameters(
      dbParams ? decodeWidgetParameters(dbParams.widgets) : initialState.parameters,
    );
    this.filters = [];
    applyInitialFilters(app, this, response, { ...initialState.filterFields, ...dbParams });
    this.widgets = widgets
      .filter((widget) => !isFilterSentAsWidget(widget))
      .map((widget) => createWidget(this.decodeHostCodes(widget), this.parameters));
    this.layout = this.#createLayout(
      widgetState ?? response.mobileWidgets ?? [],
      initialState.firstWidgetId,
    );
    this.#hasInitialFilling = this.layout.pageFillingWidgets.length > 0;
    this.editor = new LayoutEditor(app, this, restoredState.draft);
    observeFields(this);
    if (restoredState.notes) this.interaction.knowledge.restoreDrafts(restoredState.notes);
  }

  get texts(): Texts {
    return this.#app.texts;
  }

  get locale(): string {
    return languageTags[this.#app.entrance.language];
  }

  get messages(): Messages {
    return this.#app.messages;
  }

  get features(): Features {
    return this.#offlineSession?.features ?? this.#app.features;
  }

  get user(): User {
    return this.#app.user;
  }

  get baseUrl(): string {
    return this.#app.connection.baseUrl;
  }

  get colorPalettes(): readonly ColorPalette[] {
    const { response } = this.#app.session;
    return this.#offlineSession?.colorPalettes ?? response?.chartColorPalettes ?? [];
  }

  get seriesColors(): readonly string[] | undefined {
    if (this.#offlineSession) return this.#offlineSession.seriesColors;
    return this.#app.entrance.server.settings?.chart?.seriesColors;
  }

  get customViewScripts(): readonly string[] {
    return this.#offlineSession?.customViewScripts ?? this.#app.device.app.customViewScripts;
  }

  get preferences(): DashboardPreferences {
    return this.description.preferences ?? {};
  }

  /** Whether the dashboard was never saved. The server then knows it only by its handle. */
  get wasNeverSaved(): boolean {
    return this.description.id === NEW_DASHBOARD_ID;
  }

  get isExplored(): boolean {
    return isExplored(this.description, this.features);
  }

  get isOffline(): boolean {
    return this.#offlineSession !== undefined;
  }

  get isReadOnly(): boolean {
    return this.isOffline || this.editor.state === "preview";
  }

  get canEditLayout(): boolean {
    return canSaveLayout(this.#app, this);
  }

  get blocksInnerScrolling(): boolean {
    return this.layout.panMode?.blocksInnerScrolling ?? false;
  }

  get isPanModeOn(): boolean {
    return this.layout.panMode?.isOn === true;
  }

  get disabledActions(): DisabledActions {
    return this.interaction.disabledActions;
  }

  get closed(): AbortSignal {
    return this.#closing.signal;
  }

  get title(): string {
    return this.description.name || (this.isExplored ? this.texts.EXPLORE : "");
  }

  /**
   * The locations to which the figures are limited. An offline copy has those that were selected when it was
   * saved.
   */
  get selectedLocations(): readonly StoredLocation[] {
    const { locations } = this.#app;
    return this.#offlineSession
      ? (this.description.locationSelections ?? [])
      : locations.locationsForSummary;
  }

  /** Describes the selected locations and filters in the line under the title. */
  get filterSummary(): string {
    const places = this.#app.locations.summarize(this.selectedLocations);
    // Dates and prices come first, because narrow phones cut the line off. The widgets show the other filters
    // in their paths, but not these.
    const isFirst = ({ isDateFilter, isPriceFilter }: Filter) => isDateFilter || isPriceFilter;
    const filters = this.filters.toSorted(
      (one, other) => Number(isFirst(other)) - Number(isFirst(one)),
    );
    const summaries = [places, ...filters.map((filter) => filter.summarize(this.texts))];
    return summaries.filter((summary) => summary !== "").join(" | ");
  }

  /**
   * The line under the title. It shows the filters and, for an offline copy, when and for which user the
   * figures were loaded.
   */
  get subtitle(): string {
    const { otherSource = "", savedAt, userName = "" } = this.#offlineSession ?? {};
    // The time is the first part, because narrow phones have no room for the others.
    const age = savedAt ? [formatDateTime(savedAt), otherSource, userName, this.texts.OFFLINE] : [];
    return [...age, this.filterSummary].filter((part) => part !== "").join(" | ");
  }

  /** The action of the back button. Undefined if it only leaves the dashboard. */
  get backAction(): (() => void) | undefined {
    const { canMaximize, pageFillingWidgets, restoreNormalSize } = this.layout;
    const canRestore = canMaximize && pageFillingWidgets.length > 0 && !this.#hasInitialFilling;
    const backAction = this.interaction.backAction ?? this.editor.backAction;
    return (
      backAction ??
      (canRestore
        ? restoreNormalSize
        : this.hasUnfinishedWork
          ? this.#goBackIfConfirmed
          : undefined)
    );
  }

  /** Whether leaving the dashboard would lose an edited layout or unsent comments. */
  get hasUnfinishedWork(): boolean {
    return this.editor.hasUnsavedChanges || this.interaction.knowledge.unsentDrafts !== undefined;
  }

  /**
   * Tells the user what they would lose: the edited layout, or their comments, with the names of the members.
   * The panel with the comments may be closed.
   */
  get unfinishedWorkSummary(): string {
    const { CHANGE_LAYOUT, IDS_ADM_FEATURE_KNOWLEDGE_MANAGER } = this.texts;
    const { unsentDrafts } = this.interaction.knowledge;
    const members = unsentDrafts?.members.map(({ about }) => escapeMarkup(about.memberDescription));
    return [
      ...(this.editor.hasUnsavedChanges ? [CHANGE_LAYOUT] : []),
      ...(members ? [IDS_ADM_FEATURE_KNOWLEDGE_MANAGER, ...members] : []),
    ].join(", ");
  }

  /** Call when the user has agreed to lose the unfinished work. */
  discardUnfinishedWork(): void {
    this.interaction.knowledge.discardDrafts();
    if (this.editor.hasUnsavedChanges) this.editor.discardDraft();
  }

  get widgetStates(): readonly WidgetState[] {
    return widgetStatesOf(this.layout, this.parameters);
  }

  /** Call when the page shows this dashboard. Loads its widgets and starts the automatic updates. */
  activate(): void {
    this.#updater.recordOpening();
    this.historyEntry.attachToCurrentPosition();
    this.#widgetLoader.loadVisibleWidgets();
    if (this.isOffline) return;
    void loadMissingSelectedMembers(this);
    this.#autoRefresh.start();
  }

  close(): void {
    this.#closing.abort();
  }

  /**
   * Arranges the widgets in another layout. `states` describes how each of them looks, by default as before.
   */
  changeLayout(description: DashboardDescription, states = this.widgetStates): void {
    this.description = description;
    this.layout = this.#createLayout(states);
    this.#loadWidgetsAndSaveState();
  }

  /**
   * Call when the server has saved the dashboard as it is now. The saved dashboard may be a copy with another
   * id and name.
   */
  recordSave(identityFields: IdentityFields): void {
    const { id } = identityFields;
    if (id !== undefined) {
      this.trail = markTrailSaved(this.trail);
      this.saved = createSavedState(id, this);
      this.historyEntry.setDashboardId(id);
    }
    this.updateIdentity(identityFields);
  }

  /**
   * Whether the user has saved the dashboard as a copy, with another id. The handle still stands for the
   * original.
   */
  get isSavedAsCopy(): boolean {
    return this.description.id !== this.openedId;
  }

  /** Call when the name or the path of the dashboard has changed at the server. */
  updateIdentity(identityFields: IdentityFields): void {
    const changedEntries = Object.entries(identityFields).filter(([, name]) => name !== undefined);
    const changedNames = Object.fromEntries(changedEntries);
    this.description = { ...this.description, ...changedNames };
    const { saved } = this;
    // After a reload, the server finds the dashboard by its handle, and returns the name of the original.
    // Therefore, store the name of the copy.
    if (saved?.copy) {
      const names = { ...saved.copy.names, ...changedNames };
      this.saved = { ...saved, copy: { ...saved.copy, names } };
    }
    this.saveToHistory();
  }

  /**
   * Call when the server has created a new handle. If it stands for the saved dashboard, later requests leave
   * out the steps that were saved with it.
   */
  replaceHandle(sid: string | undefined, savedState: SavedState | undefined): void {
    const { id } = this.description;
    this.sid = sid;
    if (savedState) {
      this.trail = trailSinceSaved(this);
      this.parameters.changeAllWidgets(
        (entry) => withoutSavedSteps(savedState, [entry])[0] ?? entry,
      );
      this.identifyingFields = { id };
      this.openedId = id;
      this.saved = undefined;
    }
    this.saveToHistory();
  }

  /**
   * Removes the user's steps from all later requests, because the new handle already contains them or has
   * lost them.
   */
  clearWidgetParameters(): void {
    this.parameters = this.#createWidgetParameters([]);
    this.saved &&= { ...this.saved, widgets: encodeWidgetParameters([]) };
  }

  /**
   * Returns the newest object of a widget, because another object replaces it when the type of the widget
   * changes.
   */
  findCurrentWidget(widget: Widget): Widget {
    return this.widgets.find(({ id }) => id === widget.id) ?? widget;
  }

  /**
   * Changes a widget or, without one, the whole dashboard. Returns false after a failure. The user has then
   * already seen a message.
   */
  update(widget: Widget | undefined, update: WidgetUpdate = {}): Promise<boolean> {
    return applyUpdate(this.#app, this, this.#updater, widget, update);
  }

  /** Sends a request with the current steps and filters, and applies the whole answer to the dashboard. */
  refresh(
    ...args: Parameters<DashboardUpdater["requestUpdate"]>
  ): ReturnType<DashboardUpdater["requestUpdate"]> {
    return this.#updater.requestUpdate(...args);
  }

  /**
   * Requests information about the widgets, for example for a dialog. The answer doesn't change the
   * dashboard. An answer with an error message counts as a failure, whatever its status.
   */
  async requestData<Data = JsonObject>(
    fields: RequestFields,
    { signal, ...options }: RequestOptions = {},
  ): Promise<Answer<Data>> {
    const answer = await this.requests.send<Data>(
      { resource: "dashboard", action: "update", ...fields },
      {
        isRepeatable: true,
        ...options,
        signal: signal ? AbortSignal.any([signal, this.closed]) : this.closed,
      },
    );
    if (!answer.ok && answer.reason !== "server") return answer;
    const message = readText(toObject(answer.data).errorMessage) ?? "";
    if (!answer.ok) return { ...answer, message: message || this.texts.UNEXPECTED_UNKNOWN_ERROR };
    return message === "" ? answer : createRefusal(message, answer.data);
  }

  /** Sends a request that saves or shares the dashboard in its current state. */
  saveOrShare<Data>(
    fields: RequestFields,
    options: Pick<RequestOptions, "isIrreversible"> = {},
  ): Promise<Answer<Data>> {
    const { closed: signal } = this;
    const requestFields = { resource: "dashboard", ...fields };
    // A server that has forgotten the handle refuses this request, however often the user repeats it. So
    // check the handle after the first refusal.
    return this.requests.send(requestFields, { ...options, signal }, true);
  }

  /** Whether a request is running whose answer could revert the user's next change. */
  hasPendingUpdates(): boolean {
    return this.#updater.hasPendingUpdates;
  }

  /**
   * Whether the figures are from an earlier day. Also true for figures that were loaded at night, because the
   * server was still updating them.
   */
  get hasFiguresOfEarlierDay(): boolean {
    return this.#updater.hasFiguresOfEarlierDay;
  }

  loadCompleteFilters(
    filters: readonly Filter[],
    widget?: Widget,
  ): Promise<readonly CompleteFilter[] | undefined> {
    return loadCompleteFilters(this.#app, this, filters, widget);
  }

  /** Returns the answer about a widget with decoded host codes in its filters. */
  decodeHostCodes(answer: WidgetAnswer): JsonObject {
    const steps = this.parameters.getWidgetParameter(answer.id, "downLevels");
    return decodeFilters(answer, steps, this.filters);
  }

  contentOf: WidgetHost["contentOf"] = (widget, kind) => this.#contents.getOrCreate(widget, kind);

  /** Loads the visible widgets whose data is missing or outdated. */
  loadVisibleWidgets(): void {
    this.#widgetLoader.loadVisibleWidgets();
  }

  /** Call when the content of a widget is no longer valid. */
  markOutdated(widget: Widget): void {
    this.#widgetLoader.markOutdated(widget);
  }

  loadStateOf(widget: Widget): LoadState | undefined {
    return this.#widgetLoader.loadStateOf(widget);
  }

  isOutdated(widget: Widget): boolean {
    return this.#widgetLoader.isOutdated(widget);
  }

  reloadFailedWidget(widget: Widget): Promise<void> {
    return this.#widgetLoader.reloadFailedWidget(widget);
  }

  /** Call when the session or the connection is back. Updates the widgets. */
  refreshAfterReconnect(): void {
    void this.#autoRefresh.refreshDashboard();
  }

  /**
   * Whether widgets show their links to other dashboards. In an offline copy, the links only work if the user
   * is signed in to the data set of the copy. Other dashboards show them even without a connection, because
   * the content of the widgets would otherwise move.
   */
  get canOpenLinks(): boolean {
    return (
      !this.#offlineSession || (!this.#offlineSession.otherSource && this.#app.session.isLoggedIn)
    );
  }

  openLink({ url, dashboardId }: DashboardLink): void {
    const reference = url || dashboardId;
    if (!reference) return;
    const { dashboards, pages } = this.#app;
    pages.leaveIfConfirmed(
      () => void dashboards.showDashboard(reference, { addsHistoryEntry: true }),
    );
  }

  openDashboard(address: string): void {
    void this.#app.links.openUrl(address, { allowsWebSchemes: true });
  }

  openExternalPage(address: string): void {
    if (isSafeLink(address)) this.#app.device.openLink(address);
  }

  toggleLinks(widget: Widget): void {
    setLinksVisible(widget, !widget.properties?.widgetContent?.isPinned);
    this.saveToHistory();
  }

  setScrollTop(scrollTop: number): void {
    this.scrollTop = scrollTop;
  }

  /** Stores the current state in the browser's history. */
  saveToHistory(): void {
    this.historyEntry.save();
  }

  /** What the user has changed in the widgets and filters, in the format of the browser's history. */
  get serializedChanges(): SerializedChanges {
    const { compressedText } = this.#selectionSerializer.serialize(this.filters, this.features);
    return {
      dbParams: { widgets: encodeWidgetParameters(this.parameters.toList()) },
      selections: compressedText,
    };
  }

  /** The selected filters, in the format of requests. */
  get filterFields(): RequestFields {
    return this.#selectionSerializer.serialize(this.filters, this.features).fields;
  }

  readonly #goBackIfConfirmed = (): void => {
    const { pages } = this.#app;
    pages.leaveIfConfirmed(pages.goBack);
  };

  #createWidgetParameters(entries: readonly WidgetParameter[]): WidgetParameters {
    const modeOf = (widgetId: number) =>
      this.widgets.find(({ id }) => id === widgetId)?.properties?.mode;
    return new WidgetParameters(entries, modeOf);
  }

  #createLayout(states: readonly WidgetState[], firstWidgetId?: number): Layout {
    const { device, home, user } = this.#app;
    const layout = createLayout(this.description, this.widgets, states, {
      firstWidgetId,
      isSingleMode: user.layoutMode === LAYOUT_MODE.SINGLE,
      width: device.pageWidth,
    });
    layout.events.on("changed", () => this.#loadWidgetsAndSaveState());
    layout.events.on("breakpointchange", () => this.#loadWidgetsAndSaveState());
    layout.events.on("overflow", () => void home.help.showTopicOnFirstVisit("scrollPan"));
    layout.events.on("restored", (widget) => this.#loadWidgetsExcept(widget));
    return layout;
  }

  #loadWidgetsExcept(restoredWidget: Widget): void {
    this.#hasInitialFilling = false;
    // Servers without `lazyLoadWidgets` have already sent the data of all widgets.
    const isLazy = !this.isOffline && this.features.hasFeature("lazyLoadWidgets");
    if (isLazy) void this.#widgetLoader.loadWidgetsExcept(restoredWidget);
    this.#loadWidgetsAndSaveState();
  }

  #loadWidgetsAndSaveState(): void {
    this.#widgetLoader.loadVisibleWidgets();
    this.saveToHistory();
  }
}
