import { Events } from "../../shared/core/Events.ts";
import { Latest } from "../../shared/core/Latest.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import type { RequestOptions } from "../connection/Connection.ts";

export type PageName =
  /** Empty: the first page is still on its way. */
  | "dummy"
  | "homeTab"
  | "dashboardList"
  | "dashboardView"
  | "favoritesTab"
  | "alertHistoryCard"
  | "settingsTab"
  | "offlineTab"
  | "helpPage"
  /** In place of a page that the address names and the server did not give. */
  | "failedPage";

/** The folders and the open dashboard share one place. */
export type TabName = Exclude<PageName, "dashboardList" | "dashboardView"> | "dashboardsTab";

/** Where the user is behind the sign-in: the page on show, the one that is coming, and the way back. */
export class Pages {
  readonly #app: App;
  readonly #coming = new Latest();
  readonly events = new Events<{
    /** Fires again when a page shows something else. */
    shown: [page: PageName];
    left: [page: PageName];
  }>();
  shown: PageName = "dummy";
  /** What the address names and did not come, and why. */
  failure = { title: "", message: "" };
  isMenuOpen = false;
  /** The user came to the first page by the menu, and may want to go back. */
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
   * The options of a question whose answer is a page. Only the page that was asked for last comes:
   * the next question, or any page that shows, ends this one.
   */
  expect(): RequestOptions & { readonly signal: AbortSignal } {
    const onCancel = () => {
      this.#coming.end();
      this.turnBack();
    };
    return {
      signal: this.#coming.next(),
      isRepeatable: true,
      isLasting: true,
      onCancel,
    };
  }

  /** Another address has taken the place of the one whose page was to come. */
  forgetComing(): void {
    this.#coming.end();
  }

  show(page: PageName): void {
    this.#coming.end();
    this.#app.routes.isAwaited = false;
    const before = this.shown;
    if (page !== before) this.events.fireEvent("left", before);
    this.shown = page;
    this.events.fireEvent("shown", page);
  }

  /**
   * The expected page does not come. If the address names it, the user can try again in its place;
   * if it was only tapped, the page with what was tapped is still there.
   */
  fail(message: string): void {
    const { catalogue, routes } = this.#app;
    if (!routes.isAwaited) return;
    this.failure = { title: catalogue.titleOf(routes.route), message };
    // After a sign-in there is to be more than an apology, unless what the user had begun waits here.
    if (this.shown === "dummy" && !routes.isRemembered) routes.redirect("home");
    else this.show("failedPage");
  }

  /**
   * The user turned away from the expected page before it came. If the address names it already, the
   * client leaves that for the page before.
   */
  turnBack(): void {
    const { routes } = this.#app;
    if (!routes.isAwaited) return;
    if (routes.canGoBack) routes.back();
    else routes.redirect("home");
  }

  /** Back and a reload find the page on show as its user leaves it. */
  remember(): void {
    const { catalogue, dashboards } = this.#app;
    dashboards.current?.remember();
    catalogue.remember();
  }

  /** Goes elsewhere, once nothing unfinished is left behind that the user wants to keep. */
  leave(go: () => void, stay: () => void = () => undefined): void {
    const { dashboards, messages } = this.#app;
    const { current } = dashboards;
    if (!current?.isUnfinished) {
      this.remember();
      go();
      return;
    }
    void messages.askToDiscard(current.unfinishedPlaces).then((isGivenUp) => {
      if (!isGivenUp) return stay();
      current.giveUp();
      go();
    });
  }

  /** To the page before; from the first one to the start, and never out of the client. */
  goBack(): void {
    const { layers, routes, session } = this.#app;
    layers.closeAll();
    if (routes.canGoBack) {
      routes.back();
      return;
    }
    const { wayBack } = this.#app;
    if (wayBack) {
      wayBack();
      return;
    }
    this.offersBack = false;
    if (routes.current === "home" || routes.current === "") return;
    if (session.isLoggedIn) routes.go("home");
    else this.#leave();
  }

  /** To the sign-in, and from there back to the page on show, unless that is for working offline. */
  signIn(): void {
    if (this.shown === "offlineTab") this.#leave();
    else this.#app.viewport.show("login");
  }

  /** Without a session there is no start to go to but the sign-in. */
  #leave(): void {
    const { device, viewport } = this.#app;
    device.page.replace({ page: 0 }, "");
    viewport.show("login");
  }
}
