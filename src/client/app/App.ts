import type { Texts } from "../../shared/text/texts.ts";
import { FloatingLayers } from "../../shared/ui/floating/FloatingLayers.ts";
import type { LoadMask } from "../../shared/ui/LoadMask.ts";
import type { Messages } from "../../shared/ui/Messages.ts";
import { Alerts } from "../alerts/Alerts.ts";
import { Catalogue } from "../catalogue/Catalogue.ts";
import type { Connection } from "../connection/Connection.ts";
import type { Entrance } from "../connection/Entrance.ts";
import type { Features } from "../connection/Features.ts";
import type { MainPageState } from "../connection/MainPageState.ts";
import type { LoginResponse } from "../connection/session/LoginResponse.ts";
import type { Session } from "../connection/session/Session.ts";
import type { User } from "../connection/User.ts";
import { Dashboards } from "../dashboard/Dashboards.ts";
import type { Device } from "../device/Device.ts";
import { Filters } from "../filters/Filters.ts";
import { Home } from "../home/Home.ts";
import { Locations } from "../location/Locations.ts";
import { Offline } from "../offline/Offline.ts";
import { type PageName, Pages } from "../shell/Pages.ts";
import { Routes } from "../shell/Routes.ts";
import { type Links, routeTo } from "./links/Links.ts";
import { routeTable } from "./routeTable.ts";
import { UserHistory } from "./UserHistory.ts";

/** All features for a user who has signed in or works offline. Each feature has a field. */
export class App {
  readonly entrance: Entrance;
  readonly texts: Texts;
  readonly device: Device;
  readonly messages: Messages;
  readonly mask: LoadMask;
  readonly connection: Connection;
  readonly features: Features;
  readonly session: Session;
  readonly mainPage: MainPageState;
  /** Panels open only after the user has closed the help topic that covers them. */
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
  #hasLoadedPages = false;

  constructor(entrance: Entrance, links: Links) {
    this.entrance = entrance;
    this.links = links;
    this.texts = entrance.texts;
    this.device = entrance.device;
    this.messages = entrance.messages;
    this.mask = entrance.mask;
    this.connection = entrance.connection;
    this.features = entrance.features;
    this.session = entrance.session;
    this.mainPage = entrance.mainPage;
    const history = new UserHistory(entrance, () => this.backAction, this.closed);
    const leave = (go: () => void) => this.pages.leaveIfConfirmed(go);
    // This listener must run before that of `Routes`. Otherwise, it would close messages of the next page.
    history.moved.on("moved", this.closeOverlays, this.closed);
    this.routes = new Routes(history, routeTable(this), leave, this.closed);
    this.pages = new Pages(this);
    this.filters = new Filters(this);
    this.locations = new Locations(this);
    this.dashboards = new Dashboards(this);
    this.catalogue = new Catalogue(this);
    this.offline = new Offline(this);
    this.alerts = new Alerts(this);
    this.home = new Home(this);
    this.device.page.moved.on("moved", () => this.home.help.closeTopic(), this.closed);
    this.pages.events.on("shown", this.#onPageShown, this.closed);
    this.pages.events.on("left", this.#resetPage, this.closed);
    this.catalogue.userDashboards.events.on(
      "loaded",
      this.home.showRecentIfNoFavorites,
      this.closed,
    );
    this.session.events.on("renewed", this.#reloadAfterReconnect, this.closed);
    this.device.lifecycle.on("pause", this.pages.saveStateToHistory, this.closed);
    this.device.lifecycle.on("unload", this.pages.saveStateToHistory, this.closed);
    this.device.lifecycle.on("resume", this.home.refreshOnResume, this.closed);
    this.mainPage.events.on("loginshown", this.#closePanelsAndHelp, this.closed);
  }

  /** Aborts when the app closes, which ends all its listeners, timers and requests. */
  get closed(): AbortSignal {
    return this.#closing.signal;
  }

  get user(): User {
    return this.entrance.user;
  }

  /** Opens the page in the address, or the user's start page. */
  openFirstPage(): void {
    const { alerts, home, session, mainPage } = this;
    const isStillOpen =
      this.#hasLoadedPages && mainPage.active === "home" && !mainPage.isOfflineMode;
    // The user has signed in again after a lost connection. Leave the open pages as they are.
    if (isStillOpen && session.response) {
      this.#reloadAfterReconnect(session.response);
      return;
    }
    mainPage.show("home");
    if (session.isLoggedIn) alerts.startReceiving();
    if (mainPage.isOfflineMode) this.#goOffline();
    else this.#openStartPage();
    // Everything below needs a session. A signed-in user has one on offline pages, too.
    if (!session.isLoggedIn) return;
    if (session.response) home.settings.applyLoginResponse(session.response);
    void home.help.showTopicOnFirstVisit("home");
    if (this.#hasLoadedPages) return;
    this.#hasLoadedPages = true;
    void home.loadDashboardsAndNews();
  }

  close(): void {
    this.dashboards.closeCurrent();
    this.alerts.stopReceiving();
    void this.device.push.clear();
    this.#closing.abort();
  }

  #goOffline(): void {
    const { pages, routes } = this;
    const go = () => {
      this.#closePanelsAndHelp();
      if (routes.route.startsWith("offline")) routes.openCurrentRoute();
      else routes.go("offline");
    };
    pages.leaveIfConfirmed(go, this.#stayOnline);
  }

  #openStartPage(): void {
    const path = this.session.response?.defaultDashboardPath?.trim();
    if (!path || !this.routes.isRouteEmpty) this.routes.openCurrentRoute();
    else if (path.endsWith("/")) this.routes.redirect(`dashboards/${encodeURIComponent(path)}`);
    else this.routes.redirect(routeTo(path.endsWith(".dash") ? { dashboardFile: path } : { path }));
  }

  readonly #onPageShown = (page: PageName): void => {
    if (page !== "dashboardView") return;
    const { current } = this.dashboards;
    // The server's list of recent dashboards can't contain an offline copy.
    this.catalogue.userDashboards.markAsRecent(
      current?.isOffline ? undefined : current?.description.id,
    );
    void this.home.help.showTopicOnFirstVisit("dashboard");
  };

  readonly #resetPage = (page: PageName): void => {
    if (page === "dashboardView") this.dashboards.closeCurrent();
    if (page === "settingsTab") this.home.settings.clearPasswordFields();
    if (page === "homeTab") this.home.searchField.close();
    if (page === "offlineTab") this.offline.copies.stopSelecting();
    if (page === "alertHistoryCard") this.alerts.history.clearSelection();
  };

  /**
   * What the back button does instead of leaving the page, such as closing the uppermost panel. Undefined if
   * it should leave the page.
   */
  get backAction(): (() => void) | undefined {
    // While another page is loading, going back cancels that. Don't close anything on the current page.
    if (this.routes.isLoading) return undefined;
    const doNothing = () => undefined;
    const { box, closeBox } = this.messages;
    // A message that must be answered blocks the back button.
    if (box) return box.requiresAnswer ? doNothing : closeBox;
    const { current } = this.dashboards;
    // A dashboard with unfinished work stays open behind the sign-in page, so don't leave it.
    if (this.mainPage.active === "login") {
      return current?.hasUnfinishedWork ? doNothing : undefined;
    }
    return (
      this.layers.dismissTopLayer ??
      this.locations.backAction ??
      current?.backAction ??
      this.alerts.history.backAction ??
      this.offline.copies.backAction ??
      // While a loading mask covers the page, the back button does nothing.
      (this.mask.isBlocking ? doNothing : undefined)
    );
  }

  /**
   * The user keeps unfinished work instead of going offline. It can only be saved with a session, so this
   * tries to renew the lost one.
   */
  readonly #stayOnline = (): void => {
    this.mainPage.isOfflineMode = false;
    void this.entrance.guard.checkSession();
  };

  /** Loads everything that could not be loaded while the connection was lost. */
  readonly #reloadAfterReconnect = (response: LoginResponse, { isNew } = { isNew: true }): void => {
    this.home.settings.applyLoginResponse(response);
    // A continued session still has the response to its first sign-in. Its filter sets may be outdated.
    if (isNew) this.filters.savedSets.updateListFrom(response.userFilterSets);
    this.alerts.startReceiving();
    if (this.pages.shown !== "dashboardView") this.home.reloadOutdatedContents();
    if (this.routes.isLoading) this.#openPendingPage(isNew);
    else if (this.pages.shown === "failedPage") this.routes.openCurrentRoute();
    else this.dashboards.current?.refreshAfterReconnect();
  };

  /**
   * Loads the page again that was loading when the connection was lost. In the same session, first give the
   * old request a moment, because its answer may just have arrived. In a new session, replace that request at
   * once. Otherwise, it would be repeated, too.
   */
  #openPendingPage(isNewSession: boolean): void {
    const { closed, routes } = this;
    const run = () => routes.isLoading && !closed.aborted && routes.openCurrentRoute();
    if (isNewSession) run();
    else setTimeout(run);
  }

  /**
   * Closes all panels and messages of the current page. Call this before another page opens without a tap on
   * this one, for example because of a link or notification.
   */
  readonly closeOverlays = (): void => {
    this.#closePanelsAndHelp();
    const { box, closeBox } = this.messages;
    if (!box?.requiresAnswer) closeBox();
  };

  /**
   * Closes all panels, but no messages. Also called before the sign-in page appears, because an open dialog
   * would block that page.
   */
  readonly #closePanelsAndHelp = (): void => {
    this.layers.closeAll();
    this.home.help.closeTopic();
  };
}
