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
  /** The address does not name the dashboard yet: it becomes a new entry of the history. */
  readonly alreadyOpened?: boolean;
  /** Gives the dashboard another address than that, once it is there. */
  readonly arrive?: () => void;
  readonly spawn?: Spawn;
}

/** The ways to a dashboard, and the one that is open. */
export class Dashboards {
  readonly #app: App;
  /** Copies with a name or layout of their own since, of which the handles of their originals know nothing. */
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
    // The reference may name a folder.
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
      // What is explored has the id of the dashboard that it comes from.
      this.#name(reference, wanted, arrival.spawn ? undefined : response.id, options);
      return this.#show(dashboard, response, arrival.before);
    }
    const isAnswered = answer.ok || isRefusal(answer);
    if (!isAnswered || arrival.before.sid === undefined) return this.#refuse(answer, refusal);
    // The server may have forgotten the handle, but hardly the dashboard.
    routes.replaceState(arrival.withoutHandle);
    return this.showDashboard(reference, options);
  }

  /** Opens a widget of the open dashboard in one of its own, with all that was done to it. */
  async explore({ id }: Widget): Promise<void> {
    const { current } = this;
    // The address may be followed when the server has forgotten what is open now.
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

  /** A dashboard as the server has it now, with its layout. */
  async askAnew(id: string, signal: AbortSignal): Promise<Answer<DashboardResponse>> {
    const fields = { ...fieldsToBegin(this.#app, { id }), useGlobalFilterSet: false };
    const options = { signal, isRepeatable: true };
    return readDashboard(await this.#app.connection.requestData(fields, options));
  }

  /** The server has kept another name or layout for the dashboard of this id. */
  markChanged(id: string): void {
    this.#changed.add(id);
  }

  /** Shows a dashboard that is kept on this device. */
  showCopy(copy: DashboardResponse, opening: Opening): void {
    this.#open(new Dashboard(this.#app, copy, { ...opening, before: this.#app.routes.state }));
    this.current?.begin();
  }

  /**
   * Asks about all but widgets, and tells the server which dashboard is open. Where the answer may depend
   * on what its user has done to it, that is told as well.
   */
  ask<Data>(fields: RequestFields, options?: RequestOptions): Promise<Answer<Data>> {
    const { current } = this;
    const isAboutWidgets = fields.resource === "dashboard" || fields.resource === "widget";
    if (current && isAboutWidgets) return current.handle.send(fields, options);
    const { openedId = 0, sid } = current ?? {};
    // The handle of a copy stands for its original, which nobody means who names the copy.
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
   * Goes on with the dashboard on show, if that is the one of the present address: its user has turned
   * back on the way to another page.
   */
  stay(): boolean {
    const { current } = this;
    if (!current?.entry.isHere) return false;
    this.#app.pages.show("dashboardView");
    current.remember();
    // On the way, the session may have been renewed.
    current.resume();
    return true;
  }

  /** The user has gone to another page. */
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
    // Once it is moved or renamed, the path or name that has led here leads nowhere.
    else if (id && (wanted.path || wanted.dashboard))
      routes.rename(`dashboards/${writeById(wanted, id)}`);
  }

  #show(dashboard: Dashboard, response: DashboardResponse, before: DashboardState): void {
    const { messages, texts, viewport } = this.#app;
    viewport.isOfflineMode = false;
    this.#open(dashboard);
    // The server has made the steps part of the explored copy; sent again, they would count twice.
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
    // Without a message, something else has taken over: the user, or the renewal of the session.
    if (message === "") return;
    const { catalogue, messages, pages, routes, session, texts, user } = this.#app;
    // Somebody may have deleted it. Where it was tapped, it is not to be tapped in vain again.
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
