import { decodeJson } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { isRefusal } from "../connection/Failure.ts";
import { selectionFields } from "../filters/selections.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import { Arrival } from "./Arrival.ts";
import { Dashboard } from "./Dashboard.ts";
import { type DashboardResponse, readDashboard } from "./DashboardResponse.ts";
import { type DashboardState, unfoldSteps, withoutHandle, withoutSaved } from "./DashboardState.ts";
import type { Opening } from "./Opening.ts";
import { fieldsToBegin, readSpawn, type Spawn, spawnIn } from "./openingFields.ts";
import { type DashboardToOpen, readReference, writeById } from "./references.ts";
import { choicesBeside, fieldsAbout } from "./requestFields.ts";

interface OpenOptions {
  /** Whether the dashboard is opened by a tap, and not by the address. It then gets a new history entry. */
  readonly alreadyOpened?: boolean;
  /** Sets the address of the dashboard when it has loaded, in place of the default one. */
  readonly arrive?: () => void;
  readonly spawn?: Spawn;
}

/** Opens dashboards, and knows the open one. */
export class Dashboards {
  readonly #app: App;
  /**
   * The ids of dashboards whose name or layout has changed. If one of them is a copy, its handle stands for
   * the original and lacks this change, so the copy is opened without the handle.
   */
  readonly #changed = new Set<string>();
  current: Dashboard | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  /** Opens the dashboard that a tap, a route or a link names. */
  async showDashboard(reference: string, options: OpenOptions = {}): Promise<void> {
    const { routes } = this.#app;
    const wanted = readReference(reference);
    // The reference is the path of a folder.
    if (!wanted) return routes.go(`dashboards/${reference}`);

    const before = options.alreadyOpened ? {} : this.#readState();
    const arrival = new Arrival(this.#app, wanted, before, options.spawn ?? spawnIn(wanted));
    const answer = await arrival.ask();
    if (!answer) return;
    const refusal = arrival.refusalIn(answer);
    if (refusal === undefined) {
      const response = (answer.ok && answer.data) || {};
      const dashboard = arrival.make(response);
      if (!dashboard) return this.#refuse(answer, this.#app.texts.UNEXPECTED_UNKNOWN_ERROR);
      // An explored dashboard has the id of its original, to which the address must not lead.
      this.#name(reference, wanted, arrival.spawn ? undefined : response.id, options);
      return this.#show(dashboard, response, arrival.before);
    }
    const isAnswered = answer.ok || isRefusal(answer);
    if (!isAnswered || arrival.before.sid === undefined) return this.#refuse(answer, refusal);
    // The server may only have forgotten the handle. Try again without it.
    routes.replaceState(arrival.withoutHandle);
    return this.showDashboard(reference, options);
  }

  /** Explores a widget of the open dashboard, with all steps and filters of the user. */
  async explore({ id }: Widget): Promise<void> {
    const { current } = this;
    // The address must contain all members of the filters, because it may be opened after the server has
    // forgotten this dashboard.
    const known = await current?.findWhole(current.filters);
    if (!current || !known || current.closed.aborted) return;
    const parameters = encodeURIComponent(
      JSON.stringify(byId(withoutSaved(current.saved, current.parameters.toList()))),
    );
    const [filters] = Object.values(selectionFields(known, this.#app.features));
    const source = `${current.description.id}/${id}`;
    this.#app.routes.go(`spawndashboard/${source}/${parameters}/null/${filters}`);
  }

  /** Runs the route `spawndashboard/<id>/<widget>/<parameters>/<selections>/<filters>`. */
  async spawnDashboard(route: string): Promise<void> {
    const [id = "", widgetId, parameters, , workspaceFilters] = route.split("/");
    const filters = decodeJson(workspaceFilters ?? "") ?? undefined;
    const spawn = readSpawn(widgetId, decodeJson(parameters ?? ""), filters);
    await this.showDashboard(id, { spawn });
  }

  /** Loads a dashboard as it is stored at the server now, with its layout. */
  async askAnew(id: string, signal: AbortSignal): Promise<Answer<DashboardResponse>> {
    const fields = { ...fieldsToBegin(this.#app, { id }), useGlobalFilterSet: false };
    const options = { signal, isRepeatable: true };
    return readDashboard(await this.#app.connection.requestData(fields, options));
  }

  /** Call when the server has saved another name or layout for the dashboard with this id. */
  markChanged(id: string): void {
    this.#changed.add(id);
  }

  /** Shows a copy that is stored on the device. */
  showCopy(copy: DashboardResponse, opening: Opening): void {
    this.#open(new Dashboard(this.#app, copy, { ...opening, before: this.#app.routes.state }));
    this.current?.begin();
  }

  /**
   * Sends a request that also works without an open dashboard, such as one for the members of a filter. If a
   * dashboard is open, the request contains its id. If the answer may depend on the user's changes, it also
   * contains these.
   */
  ask<Data>(fields: RequestFields, options?: RequestOptions): Promise<Answer<Data>> {
    const { current } = this;
    const isAboutWidgets = fields.resource === "dashboard" || fields.resource === "widget";
    if (current && isAboutWidgets) return current.handle.send(fields, options);
    const { openedId = 0, sid } = current ?? {};
    // The handle stands for the dashboard that was opened. Leave it out if the request is about another one,
    // such as a copy that was saved.
    const isMeant = fields.id === undefined || fields.id === openedId;
    const names = { id: openedId, sid: isMeant ? sid : undefined };
    const about = isAboutWidgets ? this.#aboutNone(names, fields) : names;
    return this.#app.connection.requestData({ ...about, ...fields }, options);
  }

  #aboutNone(names: RequestFields, fields: RequestFields): RequestFields {
    const { features, locations } = this.#app;
    const choices = choicesBeside(fields, selectionFields([], features));
    const none = { names, steps: [], choices, looks: undefined, places: locations.applied };
    return fieldsAbout(this.#app, none);
  }

  /**
   * Call when the user has turned back before another page has loaded. Shows the open dashboard again, or
   * returns false if the address belongs to another one.
   */
  stay(): boolean {
    const { current } = this;
    if (!current?.entry.isHere) return false;
    this.#app.pages.show("dashboardView");
    current.remember();
    // The session may have been renewed in the meantime.
    current.resume();
    return true;
  }

  /** Call when the user has gone to another page. */
  leave(): void {
    this.current?.close();
    this.current = undefined;
  }

  #readState(): DashboardState {
    const { features, routes } = this.#app;
    const state = unfoldSteps(routes.state, features);
    const { id } = state.saved?.copy?.names ?? {};
    return id && this.#changed.has(id) ? withoutHandle(state) : state;
  }

  #name(
    reference: string,
    wanted: DashboardToOpen,
    id: string | undefined,
    { alreadyOpened, arrive }: OpenOptions,
  ): void {
    const { routes } = this.#app;
    if (arrive) arrive();
    else if (alreadyOpened) routes.push(`dashboards/${id ?? reference}`);
    // The path or name in the address would stop working after the dashboard is moved or renamed. So use the
    // id.
    else if (id && (wanted.path || wanted.dashboard))
      routes.rename(`dashboards/${writeById(wanted, id)}`);
  }

  #show(dashboard: Dashboard, response: DashboardResponse, before: DashboardState): void {
    const { messages, texts, viewport } = this.#app;
    viewport.isOfflineMode = false;
    this.#open(dashboard);
    // The explored copy already contains the steps. If they were sent again, they would apply twice.
    if (dashboard.isExplored && response.sid !== before.sid) dashboard.forgetSteps();
    dashboard.begin();
    if (response.errorMessage) void messages.alert("", response.errorMessage);
    else if (response.infoMessage) void messages.alert(texts.WARNING, response.infoMessage);
  }

  #open(dashboard: Dashboard): void {
    this.current?.close();
    this.current = dashboard;
    this.#app.pages.show("dashboardView");
  }

  async #refuse(failed: Answer<unknown>, message: string): Promise<void> {
    // An empty message means that the user has cancelled, or that the session is being renewed.
    if (message === "") return;
    const { catalogue, messages, pages, routes, session, texts, user } = this.#app;
    // The dashboard may have been deleted. Update the list in which the user has tapped it.
    catalogue.own.isOutdated = true;
    const isTapped = !routes.isAwaited;
    if (isTapped && (failed.ok || isRefusal(failed))) void catalogue.refresh();
    pages.fail(message);
    if (failed.ok) return void messages.alert("", message);
    const isUnreadable = failed.reason === "server" && failed.data === null;
    const text = isUnreadable ? "Server Not Responding<br>" : message;
    const buttons = [{ id: "logout", text: texts.LOG_OUT }];
    const answer = await messages.alert(user.dataSetName, text, { buttons });
    if (answer === "logout") await session.logout({ isFromUser: true });
  }
}

function byId(parameters: readonly WidgetParameter[]) {
  return Object.fromEntries(parameters.map((each) => [each.id, each]));
}
