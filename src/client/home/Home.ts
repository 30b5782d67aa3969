import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import { FavoritesOrRecent } from "../catalogue/own/FavoritesOrRecent.ts";
import { SearchField } from "../catalogue/SearchField.ts";
import type { TabName } from "../shell/Pages.ts";
import { Help } from "./help/Help.ts";
import { Settings } from "./settings/Settings.ts";
import { GeneralInformation } from "./start/GeneralInformation.ts";

/** The home page and its contents, the favourites, the settings and the help. */
export class Home {
  readonly #app: App;
  readonly help: Help;
  readonly settings: Settings;
  readonly information: GeneralInformation;
  readonly homePageList: FavoritesOrRecent;
  readonly favoritesPageList: FavoritesOrRecent;
  readonly searchField: SearchField;

  constructor(app: App) {
    this.#app = app;
    this.help = new Help(app);
    this.settings = new Settings(app);
    this.information = new GeneralInformation(app);
    this.homePageList = new FavoritesOrRecent(app);
    this.favoritesPageList = new FavoritesOrRecent(app);
    this.searchField = new SearchField((text) => app.catalogue.search(text));
    observeFields(this);
  }

  /** The visible page. While a help topic covers the current one, this is "helpPage". */
  get shownTab(): TabName {
    return this.help.topic === undefined ? this.#app.pages.tab : "helpPage";
  }

  /** Call after a sign-in. */
  async loadDashboardsAndNews(): Promise<void> {
    const { userDashboards } = this.#app.catalogue;
    await Promise.all([userDashboards.load({ isAfterSignIn: true }), this.information.load()]);
  }

  /**
   * Call when the client comes back from the background. Reloads the company's news, and what the user may
   * have changed on other devices.
   */
  async refreshOnResume(): Promise<void> {
    const { catalogue, connection, filters, pages, session, mainPage } = this.#app;
    filters.global.isOutdated = true;
    await connection.waitForSessionCheck();
    if (!session.isLoggedIn || mainPage.isOfflineMode) return;
    void filters.global.load();
    void catalogue.reloadVisibleLists();
    // While a dashboard is open, the user can't see the news. The home page reloads them when it opens.
    if (pages.shown === "dashboardView") this.information.isOutdated = true;
    else void this.information.load();
  }

  /**
   * Call when the user's dashboards have loaded. Without favourites, the home page and the page of favourites
   * then show the recent dashboards.
   */
  showRecentIfNoFavorites(): void {
    this.homePageList.showRecentIfNoFavorites();
    this.favoritesPageList.showRecentIfNoFavorites();
  }

  showHomePage(): void {
    this.homePageList.showRecentIfNoFavorites();
    this.#app.pages.show("homeTab");
    void this.#app.filters.global.load();
    this.reloadOutdatedContents();
  }

  reloadOutdatedContents(): void {
    const { userDashboards } = this.#app.catalogue;
    if (userDashboards.isOutdated) void userDashboards.load();
    if (this.information.isOutdated) void this.information.load();
  }

  showFavoritesPage(): void {
    this.favoritesPageList.showRecentIfNoFavorites();
    this.#app.pages.show("favoritesTab");
    void this.#app.catalogue.userDashboards.load();
  }
}
