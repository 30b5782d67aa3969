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

/** The client of a signed-in user, or of one who works offline. Each feature has a field. */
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
  /** Panels wait until the user has closed the help topic that covers the page. */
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
    // Must be added before the listener of `Routes`. Otherwise, this would close messages of the next page.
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

  /** Aborts when the user has left. This ends all listeners, timers and requests of this app. */
  get closed(): AbortSignal {
    return this.#closing.signal;
  }

  get user(): User {
    return this.entrance.user;
  }

  /** Opens the page in the address, or the user's start page. */
  enter(): void {
    const { alerts, home, session, viewport } = this;
    const isHere = this.#isFilled && viewport.active === "home" && !viewport.isOfflineMode;
    // After a lost connection, everything that is open stays as it was.
    if (isHere && session.response) {
      this.#goOn(session.response);
      return;
    }
    viewport.show("home");
    if (session.isLoggedIn) alerts.start();
    if (viewport.isOfflineMode) this.#goOffline();
    else this.#start();
    // The other pages are also loaded if the user has signed in on an offline page and stays there.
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
    // The server doesn't know that a copy on the device was opened.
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

  /**
   * What the back button does instead of leaving the page: it closes the uppermost panel or message.
   * Undefined if it should leave the page.
   */
  get wayBack(): (() => void) | undefined {
    // While another page is loading, going back cancels that, and `leavePage` closes its messages.
    if (this.routes.isAwaited) return undefined;
    const stay = () => undefined;
    const { box, closeBox } = this.messages;
    // A message that must be answered blocks the back button.
    if (box) return box.isFirm ? stay : closeBox;
    const { current } = this.dashboards;
    // Unfinished work waits behind the sign-in page, so the back button must not leave its page.
    if (this.viewport.active === "login") {
      return current?.isUnfinished ? stay : undefined;
    }
    return (
      this.layers.dismissUppermost ??
      this.locations.wayBack ??
      current?.wayBack ??
      this.alerts.history.wayBack ??
      this.offline.saved.wayBack ??
      // Behind a loading mask, the page is about to change, so don't leave it.
      (this.mask.isBlocking ? stay : undefined)
    );
  }

  /**
   * Called when the user keeps unfinished work instead of going offline. The work needs a session, so the
   * client tries to renew the lost one.
   */
  readonly #stayOnline = (): void => {
    this.viewport.isOfflineMode = false;
    void this.entrance.guard.check();
  };

  /** Called when the connection is back. Loads what could not be loaded without a connection. */
  readonly #goOn = (response: LoginResponse, { isNew } = { isNew: true }): void => {
    this.home.settings.welcome(response);
    // If the session is not new, this is the response to the old sign-in. Its filter sets may have changed
    // since.
    if (isNew) this.filters.saved.refill(response.userFilterSets);
    this.alerts.start();
    if (this.pages.shown !== "dashboardView") this.home.loadOutdated();
    if (this.routes.isAwaited) this.#goOnToPage(isNew);
    else if (this.pages.shown === "failedPage") this.routes.run();
    else this.dashboards.current?.resume();
  };

  /**
   * Opens the page that was loading when the connection was lost. In the same session, its answer may already
   * be there: the timeout lets that open the page first. In a new session, a new request replaces the old one
   * at once. Otherwise, both would be sent.
   */
  #goOnToPage(isNew: boolean): void {
    const { closed, routes } = this;
    const run = () => routes.isAwaited && !closed.aborted && routes.run();
    if (isNew) run();
    else setTimeout(run);
  }

  /**
   * Call when something other than a tap on the page opens another one, for example a notification. Closes
   * all panels and messages, because they belong to the current page.
   */
  readonly leavePage = (): void => {
    this.#closeLayers();
    const { box, closeBox } = this.messages;
    if (!box?.isFirm) closeBox();
  };

  /** Also called before the sign-in page appears, because an open dialog would block that page. */
  readonly #closeLayers = (): void => {
    this.layers.closeAll();
    this.home.help.closeTopic();
  };
}
