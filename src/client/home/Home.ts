import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import { TopDashboards } from "../catalogue/own/TopDashboards.ts";
import { SearchField } from "../catalogue/SearchField.ts";
import type { TabName } from "../shell/Pages.ts";
import { Help } from "./help/Help.ts";
import { Settings } from "./settings/Settings.ts";
import { GeneralInformation } from "./start/GeneralInformation.ts";

/** The first page with all that it shows, and the pages that belong to the client itself. */
export class Home {
  readonly #app: App;
  readonly help: Help;
  readonly settings: Settings;
  readonly information: GeneralInformation;
  /** On the first page. */
  readonly topDashboards: TopDashboards;
  /** On the page of the favourites. */
  readonly favorites: TopDashboards;
  /** On the first page. */
  readonly search: SearchField;

  constructor(app: App) {
    this.#app = app;
    this.help = new Help(app);
    this.settings = new Settings(app);
    this.information = new GeneralInformation(app);
    this.topDashboards = new TopDashboards(app);
    this.favorites = new TopDashboards(app);
    this.search = new SearchField((text) => app.catalogue.search(text));
    observeFields(this);
  }

  /** What is seen: a help topic lies over all pages. */
  get shownTab(): TabName {
    return this.help.topic === undefined ? this.#app.pages.tab : "helpPage";
  }

  /** Fills the pages after a sign-in. */
  async refresh(): Promise<void> {
    const { own } = this.#app.catalogue;
    await Promise.all([own.load({ isFirst: true }), this.information.load()]);
  }

  /** Meanwhile, the user may have gone on with another device, and the company may have other news. */
  async catchUp(): Promise<void> {
    const { catalogue, connection, filters, pages, session, viewport } = this.#app;
    filters.global.isOutdated = true;
    await connection.sessionCheck();
    if (!session.isLoggedIn || viewport.isOfflineMode) return;
    void filters.global.load();
    void catalogue.refresh();
    // Nobody reads them behind a dashboard.
    if (pages.shown === "dashboardView") this.information.isOutdated = true;
    else void this.information.load();
  }

  /** There is news of the user's own dashboards. */
  onOwnLoaded(): void {
    this.topDashboards.begin();
    this.favorites.begin();
  }

  viewHome(): void {
    this.topDashboards.begin();
    this.#app.pages.show("homeTab");
    void this.#app.filters.global.load();
    this.loadOutdated();
  }

  /** Fetches what did not come, or may be another by now. */
  loadOutdated(): void {
    const { own } = this.#app.catalogue;
    if (own.isOutdated) void own.load();
    if (this.information.isOutdated) void this.information.load();
  }

  viewFavorites(): void {
    this.favorites.begin();
    this.#app.pages.show("favoritesTab");
    void this.#app.catalogue.own.load();
  }
}
