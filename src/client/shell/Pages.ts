import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import { LatestRequest } from "../../shared/core/LatestRequest.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import type { RequestOptions } from "../connection/Connection.ts";

export type PageName =
  /** The first page is still loading. */
  | "dummy"
  | "homeTab"
  | "dashboardList"
  | "dashboardView"
  | "favoritesTab"
  | "alertHistoryCard"
  | "settingsTab"
  | "offlineTab"
  | "helpPage"
  /** Shown if the page in the address could not be loaded. */
  | "failedPage";

/** The names of the tabs. The list of dashboards and the open dashboard share one tab. */
export type TabName = Exclude<PageName, "dashboardList" | "dashboardView"> | "dashboardsTab";

/** Shows one page of the client at a time, and leads back to the previous one. */
export class Pages {
  readonly #app: App;
  readonly #pageRequests = new LatestRequest();
  readonly events = new EventEmitter<{
    /** Also fires when the visible page shows something else, such as another dashboard. */
    shown: [page: PageName];
    left: [page: PageName];
  }>();
  shown: PageName = "dummy";
  /** The title of the page that could not be loaded, and the reason. */
  failure = { title: "", message: "" };
  isMenuOpen = false;
  /** Whether the home page has a back button. It needs one if the user has opened it from the menu. */
  offersBack = false;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get tab(): TabName {
    const { shown } = this;
    return shown === "dashboardList" || shown === "dashboardView" ? "dashboardsTab" : shown;
  }

  /**
   * Returns the options for a request whose answer opens a page. The next such request aborts this one, and
   * so does any page that appears. Therefore, only the page that was requested last opens.
   */
  createPageRequestOptions(): RequestOptions & { readonly signal: AbortSignal } {
    const onCancel = () => {
      this.#pageRequests.abort();
      this.revertNavigation();
    };
    return {
      signal: this.#pageRequests.nextSignal(),
      isRepeatable: true,
      isLongRunning: true,
      onCancel,
    };
  }

  /** Aborts the loading of a page. Call when the address no longer names that page. */
  cancelLoading(): void {
    this.#pageRequests.abort();
  }

  show(page: PageName): void {
    this.#pageRequests.abort();
    this.#app.routes.isLoading = false;
    const before = this.shown;
    if (page !== before) this.events.fireEvent("left", before);
    this.shown = page;
    this.events.fireEvent("shown", page);
  }

  /**
   * Call when a page could not be loaded. If the address names it, `failedPage` appears, where the user can
   * try again. If the user has only tapped a link to it, the current page stays.
   */
  showLoadingError(message: string): void {
    const { catalogue, routes } = this.#app;
    if (!routes.isLoading) return;
    this.failure = { title: catalogue.titleOf(routes.route), message };
    // Right after a sign-in, show the home page instead of an error. But keep a history entry that contains
    // unfinished work, which would be lost.
    if (this.shown === "dummy" && !routes.hasPageState) routes.redirect("home");
    else this.show("failedPage");
  }

  /**
   * Call when the user cancels the loading of a page. If the address already names that page, returns to the
   * previous one.
   */
  revertNavigation(): void {
    const { routes } = this.#app;
    if (!routes.isLoading) return;
    if (routes.canGoBack) routes.back();
    else routes.redirect("home");
  }

  /** Stores the state of the current page in the history, for the back button and a reload. */
  saveStateToHistory(): void {
    const { catalogue, dashboards } = this.#app;
    dashboards.current?.saveToHistory();
    catalogue.saveScrollPosition();
  }

  /**
   * Calls `go`, which leaves the page. If there is unfinished work, the user is asked first, and may choose
   * to stay.
   */
  leaveIfConfirmed(go: () => void, stay: () => void = () => undefined): void {
    const { dashboards, messages } = this.#app;
    const { current } = dashboards;
    if (!current?.hasUnfinishedWork) {
      this.saveStateToHistory();
      go();
      return;
    }
    void messages.confirmDiscard(current.unfinishedWorkSummary).then((isDiscarded) => {
      if (!isDiscarded) return stay();
      current.discardUnfinishedWork();
      go();
    });
  }

  /**
   * Opens the previous page. On the client's first page, opens the home page instead, and never leaves the
   * client.
   */
  goBack(): void {
    const { layers, routes, session } = this.#app;
    layers.closeAll();
    if (routes.canGoBack) {
      routes.back();
      return;
    }
    const { backAction } = this.#app;
    if (backAction) {
      backAction();
      return;
    }
    this.offersBack = false;
    if (routes.current === "home" || routes.current === "") return;
    if (session.isLoggedIn) routes.go("home");
    else this.#replaceWithSignInPage();
  }

  /**
   * Opens the sign-in page. After the sign-in, the current page opens again, unless it was the list of
   * offline copies.
   */
  openSignInPage(): void {
    if (this.shown === "offlineTab") this.#replaceWithSignInPage();
    else this.#app.mainPage.show("login");
  }

  /** Opens the sign-in page instead of the home page, which needs a session. */
  #replaceWithSignInPage(): void {
    const { device, mainPage } = this.#app;
    device.page.replace({ page: 0 }, "");
    mainPage.show("login");
  }
}
