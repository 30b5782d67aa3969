import { parseUriEncodedJson } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { isRefusal } from "../connection/Failure.ts";
import { selectionFields } from "../filters/selections.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import { Dashboard } from "./Dashboard.ts";
import { DashboardLoader } from "./DashboardLoader.ts";
import {
  type DashboardReference,
  encodeReferenceWithId,
  readReference,
} from "./DashboardReference.ts";
import { type DashboardResponse, readDashboardAnswer } from "./DashboardResponse.ts";
import {
  type DashboardState,
  expandSelections,
  withoutHandle,
  withoutSavedSteps,
} from "./DashboardState.ts";
import type { InitialDashboardState } from "./InitialDashboardState.ts";
import {
  type ExploreTarget,
  exploreTargetOf,
  openRequestFields,
  readExploreTarget,
} from "./openRequestFields.ts";
import { dashboardContextFields, selectionsUnlessOverridden } from "./requestFields.ts";

interface OpenOptions {
  /**
   * Whether the dashboard gets a new entry in the browser's history. Set this if the user has tapped a link
   * or a name, and not if the address already leads to the dashboard.
   */
  readonly addsHistoryEntry?: boolean;
  /** Called when the dashboard has loaded, to set an address other than the default one. */
  readonly setAddress?: () => void;
  readonly exploreTarget?: ExploreTarget;
  /** How the user left the dashboard. By default, the browser's history contains this. */
  readonly restoredState?: DashboardState;
}

/** Opens dashboards. `current` is the dashboard on the page. */
export class Dashboards {
  readonly #app: App;
  /**
   * The ids of dashboards whose name or layout was changed at the server. If the user returns to one that was
   * saved as a copy, it is opened without its handle, which stands for the unchanged original.
   */
  readonly #changedIds = new Set<string>();
  current: Dashboard | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  /** Opens a dashboard. See `readReference` for the formats of `reference`, such as an id or a link. */
  async showDashboard(reference: string, options: OpenOptions = {}): Promise<void> {
    const { routes } = this.#app;
    const parsedReference = readReference(reference);
    // If the reference can't be read, it is the path of a folder.
    if (!parsedReference) return routes.go(`dashboards/${reference}`);

    const { restoredState = options.addsHistoryEntry ? {} : this.#readHistoryState() } = options;
    const loader = new DashboardLoader(
      this.#app,
      parsedReference,
      restoredState,
      options.exploreTarget ?? exploreTargetOf(parsedReference),
    );
    const answer = await loader.requestDashboard();
    if (!answer) return;
    const refusal = loader.findRefusalMessage(answer);
    if (refusal === undefined) {
      const response = (answer.ok && answer.data) || {};
      const dashboard = loader.createDashboard(response);
      if (!dashboard) return this.#showFailure(answer, this.#app.texts.UNEXPECTED_UNKNOWN_ERROR);
      // An explored dashboard has the id of its original. Leave this id out of the address, because it would
      // lead to the original.
      this.#updateAddress(
        reference,
        parsedReference,
        loader.exploreTarget ? undefined : response.id,
        options,
      );
      return this.#showLoadedDashboard(dashboard, response, loader.restoredState);
    }
    const isAnswered = answer.ok || isRefusal(answer);
    if (!isAnswered || loader.restoredState.sid === undefined)
      return this.#showFailure(answer, refusal);
    // The server may have forgotten the handle. Try again without it.
    const { stateWithoutHandle } = loader;
    routes.replaceState(stateWithoutHandle);
    return this.showDashboard(reference, { ...options, restoredState: stateWithoutHandle });
  }

  /** Opens a copy of a widget in which the user can change more. It has the same steps and filters. */
  async exploreWidget({ id }: Widget): Promise<void> {
    const { current } = this;
    // The address of the copy contains the filters with all their members, because it may be opened after the
    // server has forgotten this dashboard.
    const completeFilters = await current?.loadCompleteFilters(current.filters);
    if (!current || !completeFilters || current.closed.aborted) return;
    const parameters = encodeURIComponent(
      JSON.stringify(parametersById(withoutSavedSteps(current.saved, current.parameters.toList()))),
    );
    const [filters] = Object.values(selectionFields(completeFilters, this.#app.features));
    const source = `${current.description.id}/${id}`;
    this.#app.routes.go(`spawndashboard/${source}/${parameters}/null/${filters}`);
  }

  /** Opens what the route `spawndashboard/<id>/<widget>/<parameters>/<selections>/<filters>` describes. */
  async openExploreRoute(route: string): Promise<void> {
    const [id = "", widgetId, parameters, , workspaceFilters] = route.split("/");
    const filters = parseUriEncodedJson(workspaceFilters ?? "") ?? undefined;
    const exploreTarget = readExploreTarget(
      widgetId,
      parseUriEncodedJson(parameters ?? ""),
      filters,
    );
    await this.showDashboard(id, { exploreTarget });
  }

  /** Loads a dashboard as it is saved at the server, without opening it. */
  async loadStoredDashboard(id: string, signal: AbortSignal): Promise<Answer<DashboardResponse>> {
    const fields = { ...openRequestFields(this.#app, { id }), useGlobalFilterSet: false };
    const options = { signal, isRepeatable: true };
    return readDashboardAnswer(await this.#app.connection.requestData(fields, options));
  }

  /** Call when the server has saved another name or layout for the dashboard with this id. */
  markChangedAtServer(dashboardId: string): void {
    this.#changedIds.add(dashboardId);
  }

  showOfflineCopy(copy: DashboardResponse, initialState: InitialDashboardState): void {
    this.#replaceCurrent(
      new Dashboard(this.#app, copy, { ...initialState, restoredState: this.#app.routes.state }),
    );
    this.current?.activate();
  }

  /**
   * Sends a request about notes, collections or filter sets. If a dashboard is open, the request contains its
   * id.
   */
  requestData<Data>(fields: RequestFields, options?: RequestOptions): Promise<Answer<Data>> {
    const { openedId = 0, sid } = this.current ?? {};
    // The handle belongs to the dashboard that was opened. Leave it out if the request is about another one,
    // such as a copy that was saved.
    const isAboutOpened = fields.id === undefined || fields.id === openedId;
    const names = { id: openedId, sid: isAboutOpened ? sid : undefined };
    return this.#app.connection.requestData({ ...names, ...fields }, options);
  }

  /**
   * Sends a request that contains the state of the open dashboard, but is also possible without one, such as
   * one that renames a folder.
   */
  requestWithContext<Data>(fields: RequestFields, options?: RequestOptions): Promise<Answer<Data>> {
    if (this.current) return this.current.requests.send(fields, options);
    const { connection, features, locations } = this.#app;
    const emptyContext = {
      identifyingFields: { id: 0 },
      parameters: [],
      filterFields: selectionsUnlessOverridden(fields, selectionFields([], features)),
      widgetStates: undefined,
      locations: locations.appliedLocations,
    };
    const contextFields = dashboardContextFields(this.#app, emptyContext);
    return connection.requestData({ ...contextFields, ...fields }, options);
  }

  /**
   * Call when the user goes back while another page is loading. Shows the open dashboard again. Returns false
   * if the address belongs to another dashboard.
   */
  tryReturnToCurrent(): boolean {
    const { current } = this;
    if (!current?.historyEntry.isCurrent) return false;
    this.#app.pages.show("dashboardView");
    current.saveToHistory();
    // The session may have been lost and renewed while the other page was loading.
    current.refreshAfterReconnect();
    return true;
  }

  /** Call when the user has left the dashboard. */
  closeCurrent(): void {
    this.current?.close();
    this.current = undefined;
  }

  #readHistoryState(): DashboardState {
    const { features, routes } = this.#app;
    const state = expandSelections(routes.state, features);
    const { id } = state.saved?.copy?.names ?? {};
    return id && this.#changedIds.has(id) ? withoutHandle(state) : state;
  }

  #updateAddress(
    reference: string,
    parsedReference: DashboardReference,
    id: string | undefined,
    { addsHistoryEntry, setAddress }: OpenOptions,
  ): void {
    const { routes } = this.#app;
    if (setAddress) setAddress();
    else if (addsHistoryEntry) routes.addHistoryEntry(`dashboards/${id ?? reference}`);
    // A path or name no longer works after the dashboard is moved or renamed, but its id does.
    else if (id && (parsedReference.path || parsedReference.dashboard))
      routes.changeAddress(`dashboards/${encodeReferenceWithId(parsedReference, id)}`);
  }

  #showLoadedDashboard(
    dashboard: Dashboard,
    response: DashboardResponse,
    restoredState: DashboardState,
  ): void {
    const { messages, texts, mainPage } = this.#app;
    mainPage.isOfflineMode = false;
    this.#replaceCurrent(dashboard);
    // The server has created the explored dashboard with the user's steps. If requests sent them again, they
    // would apply twice.
    if (dashboard.isExplored && response.sid !== restoredState.sid)
      dashboard.clearWidgetParameters();
    dashboard.activate();
    if (response.errorMessage) void messages.alert("", response.errorMessage);
    else if (response.infoMessage) void messages.alert(texts.WARNING, response.infoMessage);
  }

  #replaceCurrent(dashboard: Dashboard): void {
    this.current?.close();
    this.current = dashboard;
    this.#app.pages.show("dashboardView");
  }

  async #showFailure(failedAnswer: Answer<unknown>, message: string): Promise<void> {
    // The message is empty if the user has cancelled, or if the session is being renewed.
    if (message === "") return;
    const { catalogue, messages, pages, routes, session, texts, user } = this.#app;
    // The dashboard may have been deleted. So update the list in which the user has tapped it.
    catalogue.userDashboards.isOutdated = true;
    const isTapped = !routes.isLoading;
    if (isTapped && (failedAnswer.ok || isRefusal(failedAnswer)))
      void catalogue.reloadVisibleLists();
    pages.showLoadingError(message);
    if (failedAnswer.ok) return void messages.alert("", message);
    const isUnreadable = failedAnswer.reason === "server" && failedAnswer.data === null;
    const text = isUnreadable ? `${texts.SERVER_NOT_RESPONDING}<br>` : message;
    const buttons = [{ id: "logout", text: texts.LOG_OUT }];
    const answer = await messages.alert(user.dataSetName, text, { buttons });
    if (answer === "logout") session.logOut();
  }
}

function parametersById(parameters: readonly WidgetParameter[]) {
  return Object.fromEntries(parameters.map((each) => [each.id, each]));
}
