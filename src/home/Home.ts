import { makeAutoObservable } from "mobx";
import type { App } from "../app/App.ts";
import { SearchField } from "../catalogue/SearchField.ts";
import { TopDashboards } from "../catalogue/TopDashboards.ts";
import { Latest } from "../core/Latest.ts";
import { Help } from "./help/Help.ts";
import { Settings } from "./settings/Settings.ts";
import { GeneralInformation } from "./start/GeneralInformation.ts";

export type HomePageName =
  /** Empty: the first page is still on its way. */
  | "dummy"
  | "homeTab"
  | "dashboardsTab"
  | "favoritesTab"
  | "alertHistoryCard"
  | "settingsTab"
  | "offlineTab"
  | "helpPage";

export type DashboardsPageName = "dashboardList" | "dashboardView";

/** The main screen behind the sign-in: which of its pages shows, and what belongs to them all. */
export class Home {
  readonly #app: App;
  readonly help: Help;
  readonly settings: Settings;
  readonly information: GeneralInformation;
  /** On the first page. */
  readonly topDashboards: TopDashboards;
  /** On the page of the favourites. */
  readonly favorites: TopDashboards;
  /** On the first page. While it holds a text, the catalogue shows what that text finds. */
  readonly search: SearchField;
  /** The question for the page that is on its way: as soon as another shows, it comes too late. */
  readonly coming = new Latest();
  page: HomePageName = "dummy";
  /** What the page of the dashboards holds. */
  dashboardsPage: DashboardsPageName = "dashboardList";
  isMenuOpen = false;
  /** The user came to the first page by the menu, and may want to go back. */
  offersBack = false;

  constructor(app: App) {
    this.#app = app;
    this.help = new Help(app);
    this.settings = new Settings(app);
    this.information = new GeneralInformation(app);
    this.topDashboards = new TopDashboards(app);
    this.favorites = new TopDashboards(app);
    this.search = new SearchField((text) => app.catalogue.search(text));
    makeAutoObservable(
      this,
      {
        help: false,
        settings: false,
        information: false,
        topDashboards: false,
        favorites: false,
        search: false,
        coming: false,
      },
      { autoBind: true },
    );
  }

  /** The page that is seen: a help topic lies over the others. */
  get shownPage(): HomePageName {
    return this.help.topic === undefined ? this.page : "helpPage";
  }

  /** Fills the pages after a sign-in. */
  async refresh(): Promise<void> {
    const { own } = this.#app.catalogue;
    await Promise.all([own.load({ isFirst: true }), this.information.load()]);
    this.topDashboards.begin();
    this.favorites.begin();
  }

  show(page: HomePageName): void {
    this.coming.end();
    if (this.page === "settingsTab" && page !== "settingsTab") this.settings.reset();
    if (page !== "dashboardsTab") this.#app.dashboards.leave();
    this.page = page;
  }

  /** What was to be the first page does not come: the user is to see more than an empty one. */
  showInstead(): void {
    if (this.page === "dummy") this.#app.routes.redirect("home");
  }

  showDashboards(page: DashboardsPageName): void {
    if (page !== "dashboardView") this.#app.dashboards.leave();
    this.dashboardsPage = page;
    this.show("dashboardsTab");
  }

  viewHome(): void {
    const { catalogue, session, viewport } = this.#app;
    if (session.isLoggedIn) viewport.isOfflineMode = false;
    this.search.close();
    this.topDashboards.begin();
    this.show("homeTab");
    if (catalogue.own.isOutdated) void catalogue.own.load();
  }

  async viewFavorites(): Promise<void> {
    this.favorites.begin();
    this.show("favoritesTab");
    await this.#app.catalogue.own.load();
    this.favorites.begin();
  }

  viewOffline(): void {
    const { catalogue, viewport } = this.#app;
    catalogue.path = "";
    viewport.isOfflineMode = true;
    this.show("offlineTab");
  }

  /** To the page before; from the first one to the start, and never out of the client. */
  goBack(): void {
    const { layers, routes, session } = this.#app;
    layers.closeAll();
    if (routes.canGoBack) {
      routes.back();
      return;
    }
    this.offersBack = false;
    if (routes.current === "home" || routes.current === "") return;
    if (session.isLoggedIn) routes.go("home");
    else this.#leave();
  }

  /** Without a session there is no start to go to but the sign-in. */
  #leave(): void {
    const { device, viewport } = this.#app;
    device.page.replace({ page: 0 }, "");
    viewport.show("login");
  }
}
