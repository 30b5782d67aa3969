import type { Texts } from "../../shared/text/texts.ts";
import { FloatingLayers } from "../../shared/ui/floating/FloatingLayers.ts";
import type { LoadMask } from "../../shared/ui/LoadMask.ts";
import type { Messages } from "../../shared/ui/Messages.ts";
import { Alerts } from "../alerts/Alerts.ts";
import { Catalogue } from "../catalogue/Catalogue.ts";
import type { Connection } from "../connection/Connection.ts";
import type { Entrance } from "../connection/Entrance.ts";
import type { Features } from "../connection/Features.ts";
import type { LoginResponse } from "../connection/session/LoginResponse.ts";
import type { Session } from "../connection/session/Session.ts";
import type { User } from "../connection/User.ts";
import type { Viewport } from "../connection/Viewport.ts";
import { Dashboards } from "../dashboard/Dashboards.ts";
import type { Device } from "../device/Device.ts";
import { Filters } from "../filters/Filters.ts";
import { Home } from "../home/Home.ts";
import { Locations } from "../location/Locations.ts";
import { Offline } from "../offline/Offline.ts";
import { type PageName, Pages } from "../shell/Pages.ts";
import { Routes } from "../shell/Routes.ts";
import { Links, routeTo } from "./links/Links.ts";
import { OwnHistory } from "./OwnHistory.ts";
import { routeTable } from "./routeTable.ts";

/** The client behind one person's sign-in: one field for each feature. */
export class App {
  readonly entrance: Entrance;
  readonly texts: Texts;
  readonly device: Device;
  readonly messages: Messages;
  readonly mask: LoadMask;
  readonly connection: Connection;
  readonly features: Features;
  readonly session: Session;
  readonly viewport: Viewport;
  /** A topic of the help is read before what it is about. */
  readonly layers = new FloatingLayers(() => this.home.help.topic !== undefined);
  readonly routes: Routes;
  readonly pages: Pages;
  readonly filters: Filters;
  readonly locations: Locations;
  readonly links: Links;
  readonly dashboards: Dashboards;
  readonly catalogue: Catalogue;
  readonly offline: Offline;
  readonly alerts: Alerts;
  readonly home: Home;
  readonly #closing = new AbortController();
  #isFilled = false;

  constructor(entrance: Entrance) {
    this.entrance = entrance;
    this.texts = entrance.texts;
    this.device = entrance.device;
    this.messages = entrance.messages;
    this.mask = entrance.mask;
    this.connection = entrance.connection;
    this.features = entrance.features;
    this.session = entrance.session;
    this.viewport = entrance.viewport;
    const history = new OwnHistory(entrance, () => this.wayBack, this.closed);
    const leave = (go: () => void) => this.pages.leave(go);
    // Before the next page comes, which may have something to say. Not after a step back within the page:
    // there the card knows what stays open.
    history.moved.on("moved", this.leavePage, this.closed);
    this.routes = new Routes(history, routeTable(this), leave, this.closed);
    this.pages = new Pages(this);
    this.links = new Links(entrance, () => this);
    this.filters = new Filters(this);
    this.locations = new Locations(this);
    this.dashboards = new Dashboards(this);
    this.catalogue = new Catalogue(this);
    this.offline = new Offline(this);
    this.alerts = new Alerts(this);
    this.home = new Home(this);
    this.device.page.moved.on("moved", () => this.home.help.closeTopic(), this.closed);
    this.pages.events.on("shown", this.#onShown, this.closed);
    this.pages.events.on("left", this.#onLeft, this.closed);
    this.catalogue.own.events.on("loaded", this.home.onOwnLoaded, this.closed);
    this.session.events.on("renewed", this.#goOn, this.closed);
    this.device.life.on("pause", this.pages.remember, this.closed);
    this.device.life.on("unload", this.pages.remember, this.closed);
    this.device.life.on("resume", this.home.catchUp, this.closed);
    this.viewport.events.on("login", this.#closeLayers, this.closed);
  }

  /** Ends the listeners, timers and requests of this app once the user has left it. */
  get closed(): AbortSignal {
    return this.#closing.signal;
  }

  get user(): User {
    return this.entrance.user;
  }

  /** Shows the page that the address names, or the one that the user starts with. */
  enter(): void {
    const { alerts, home, session, viewport } = this;
    const isHere = this.#isFilled && viewport.active === "home" && !viewport.isOfflineMode;
    // After a lost connection, all that is open stays so.
    if (isHere && session.response) {
      this.#goOn(session.response);
      return;
    }
    viewport.show("home");
    if (session.isLoggedIn) alerts.start();
    if (viewport.isOfflineMode) this.#goOffline();
    else this.#start();
    // Who signs in from the offline pages stays there, and finds the others filled.
    if (!session.isLoggedIn) return;
    if (session.response) home.settings.welcome(session.response);
    void home.help.visit("home");
    if (this.#isFilled) return;
    this.#isFilled = true;
    void home.refresh();
  }

  close(): void {
    this.dashboards.leave();
    this.alerts.stop();
    void this.device.push.clear();
    this.#closing.abort();
  }

  #goOffline(): void {
    const { pages, routes } = this;
    const go = () => {
      this.#closeLayers();
      if (routes.route.startsWith("offline")) routes.run();
      else routes.go("offline");
    };
    pages.leave(go, this.#stayOnline);
  }

  #start(): void {
    const path = this.session.response?.defaultDashboardPath?.trim();
    if (!path || !this.routes.isAtStart) this.routes.run();
    else if (path.endsWith("/")) this.routes.redirect(`dashboards/${encodeURIComponent(path)}`);
    else this.routes.redirect(routeTo(path.endsWith(".dash") ? { dashboardFile: path } : { path }));
  }

  readonly #onShown = (page: PageName): void => {
    if (page !== "dashboardView") return;
    const { current } = this.dashboards;
    // No server hears of a copy that is opened.
    this.catalogue.own.noteOpened(current?.isOffline ? undefined : current?.description.id);
    void this.home.help.visit("dashboard");
  };

  readonly #onLeft = (page: PageName): void => {
    if (page === "dashboardView") this.dashboards.leave();
    if (page === "settingsTab") this.home.settings.reset();
    if (page === "homeTab") this.home.search.close();
    if (page === "offlineTab") this.offline.saved.stopChoosing();
    if (page === "alertHistoryCard") this.alerts.history.clearSelection();
  };

  /** What back does before it leaves the page: it closes what lies uppermost. */
  get wayBack(): (() => void) | undefined {
    // On the way to another page, back gives up that way, and with it what is asked there.
    if (this.routes.isAwaited) return undefined;
    const stay = () => undefined;
    const { box, closeBox } = this.messages;
    // What has to be answered first keeps all beneath it as it is.
    if (box) return box.isFirm ? stay : closeBox;
    const { current } = this.dashboards;
    // What was begun waits behind the sign-in as it is.
    if (this.viewport.active === "login") {
      return current?.isUnfinished ? stay : undefined;
    }
    return (
      this.layers.dismissUppermost ??
      this.locations.wayBack ??
      current?.wayBack ??
      this.alerts.history.wayBack ??
      this.offline.saved.wayBack ??
      // The page is about to change.
      (this.mask.isBlocking ? stay : undefined)
    );
  }

  /** Who keeps unfinished work needs the session that was lost. */
  readonly #stayOnline = (): void => {
    this.viewport.isOfflineMode = false;
    void this.entrance.guard.check();
  };

  /** The connection is back: what was lost with it comes now. */
  readonly #goOn = (response: LoginResponse, { isNew } = { isNew: true }): void => {
    this.home.settings.welcome(response);
    // Those of the sign-in know nothing of what was saved or deleted since.
    if (isNew) this.filters.saved.refill(response.userFilterSets);
    this.alerts.start();
    if (this.pages.shown !== "dashboardView") this.home.loadOutdated();
    if (this.routes.isAwaited) this.#goOnToPage(isNew);
    else if (this.pages.shown === "failedPage") this.routes.run();
    else this.dashboards.current?.resume();
  };

  /**
   * What the server has answered while it seemed to be gone comes by itself, be it a page or a refusal. In a
   * new session, the page is asked for at once: what still waits for that would be asked as well.
   */
  #goOnToPage(isNew: boolean): void {
    const { closed, routes } = this;
    const run = () => routes.isAwaited && !closed.aborted && routes.run();
    if (isNew) run();
    else setTimeout(run);
  }

  /**
   * Something else than a tap on the page leads to another one, such as a notification. What was asked
   * was about this page, or even whether to leave it.
   */
  readonly leavePage = (): void => {
    this.#closeLayers();
    const { box, closeBox } = this.messages;
    if (!box?.isFirm) closeBox();
  };

  /** Behind the sign-in, a dialog would even keep the browser from letting anything else react. */
  readonly #closeLayers = (): void => {
    this.layers.closeAll();
    this.home.help.closeTopic();
  };
}
