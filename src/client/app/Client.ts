import { configure } from "mobx";
import { observeFields } from "../../shared/core/observeFields.ts";
import { Entrance } from "../connection/Entrance.ts";
import type { Visit } from "../connection/session/Visit.ts";
import type { Device } from "../device/Device.ts";
import { Logging } from "../logging/Logging.ts";
import { applyManagedSettings } from "../login/applyManagedSettings.ts";
import { Login } from "../login/Login.ts";
import type { App } from "./App.ts";
import { Links } from "./links/Links.ts";
import { findLinkInAddress } from "./links/parseLink.ts";

// Fields may change outside of MobX actions, because React redraws a view only once per tick anyway.
configure({ enforceActions: "never" });

/** The whole client: the sign-in page, and `App` with all other pages, whose code is loaded later. */
export class Client {
  readonly entrance: Entrance;
  readonly login: Login;
  readonly links: Links;
  app: App | undefined;
  /**
   * Counts the `App` objects so far. This number is the React key of the views, so that the next user gets
   * new ones.
   */
  appNumber = 0;
  /** Whether a part of the client's code could not be loaded. */
  hasLoadingFailed = false;
  /** Resolves when `App` has loaded after a sign-in, and has opened its first page. */
  appOpened = Promise.resolve();
  readonly #logging: Logging;
  #appModule: Promise<typeof import("./App.ts")> | undefined;
  /** The visit for which `app` was created. Undefined if the user works offline without a sign-in. */
  #appVisit: Visit | undefined;

  private constructor(entrance: Entrance) {
    this.entrance = entrance;
    this.#logging = new Logging(entrance);
    this.login = new Login(entrance, () => this.#hasUnfinishedWork);
    this.links = new Links(entrance, () => this.app);
    observeFields(this);
    const { session, mainPage } = entrance;
    session.events.on("signedin", this.links.applyPendingLocation);
    session.events.on("renewed", this.links.applyPendingLocation);
    session.events.on("signedin", this.#openApp);
    session.events.on("signedout", () => {
      if (!session.visit) this.#returnToLogin();
    });
    session.events.on("loggedoutelsewhere", this.#endOrLockVisit);
    mainPage.events.on("offline", this.#openApp);
    mainPage.events.on("loginshown", this.#removeOfflineRoute);
    entrance.device.page.moved.on(
      "moved",
      () => void this.#openLink(this.#removeLinkFromAddress()),
    );
  }

  /** Prepares everything that the first page needs, but opens no page yet. */
  static async create(device: Device): Promise<Client> {
    return new Client(await Entrance.open(device));
  }

  /** Opens the first page: the sign-in page, or a page of `App`. */
  async start(signal?: AbortSignal): Promise<void> {
    this.#logging.start(signal);
    this.entrance.guard.startSessionChecks(signal);
    // A branded build has its own style sheet, so apply that before the server answers.
    void this.entrance.server.theme.apply(undefined);
    // This may reload the page. The link must still be in the address then, so remove it afterwards.
    if (await applyManagedSettings(this.entrance)) return;
    const link = this.#removeLinkFromAddress();
    await this.login.runStartup();
    await this.#openLink(link);
  }

  /** Whether there is a page, a message or a mask to show. */
  get isReadyToShow(): boolean {
    const { mask, messages, mainPage } = this.entrance;
    return mainPage.active !== "starting" || mask.isBlocking || messages.box !== undefined;
  }

  /** Makes the page offer a reload, because some browsers don't request a failed file again without one. */
  reportLoadingFailure(): void {
    this.hasLoadingFailed = true;
  }

  get #hasUnfinishedWork(): boolean {
    return this.app?.dashboards.current?.hasUnfinishedWork === true;
  }

  async #openLink(link: string | undefined): Promise<void> {
    await this.appOpened;
    if (link) await this.links.openUrl(link);
  }

  #removeLinkFromAddress(): string | undefined {
    const { page } = this.entrance.device;
    const link = findLinkInAddress(page);
    // Remove the link from the address. If `App` is open, `UserHistory` restores the address of the current
    // page instead.
    if (link !== undefined && !this.app) page.replace({ page: 0 }, "");
    return link;
  }

  readonly #openApp = (): void => {
    const { visit } = this.entrance.session;
    // Hide the sign-in page, because loading `App` may take a while.
    if (!this.#appModule) this.entrance.mainPage.show("starting");
    this.#appModule ??= import("./App.ts");
    this.appOpened = this.#appModule.then(({ App }) => {
      if (visit?.ended.aborted) return;
      if (visit !== this.#appVisit) this.#closeApp();
      this.app ??= this.#bindAppToVisit(new App(this.entrance, this.links), visit);
      this.app.openFirstPage();
    }, this.reportLoadingFailure);
  };

  /** Closes the app when the visit ends, so that the next user sees nothing of it. */
  #bindAppToVisit(app: App, visit: Visit | undefined): App {
    this.#appVisit = visit;
    this.appNumber += 1;
    visit?.ended.addEventListener("abort", () => this.#closeApp(), { once: true });
    return app;
  }

  #closeApp(): void {
    this.app?.close();
    this.app = undefined;
    this.#appVisit = undefined;
    this.entrance.messages.closeBox();
  }

  /** Removes an offline page from the address. Otherwise, the next sign-in would lead back there. */
  readonly #removeOfflineRoute = (): void => {
    const { page } = this.entrance.device;
    if (page.hash.startsWith("#offline")) page.replace({ page: 0 }, "");
  };

  readonly #endOrLockVisit = (): void => {
    const { messages, session, mainPage } = this.entrance;
    if (!this.#hasUnfinishedWork) {
      session.endVisit();
      return;
    }
    // Unfinished work stays behind the sign-in page until the same user returns. Close messages, because
    // another user could answer them.
    session.lockForOtherUsers();
    messages.closeBox();
    mainPage.show("login");
  };

  #returnToLogin(): void {
    this.#closeApp();
    // The next user must not start at this user's page.
    this.entrance.device.page.replace({ page: 0 }, "");
    this.entrance.mainPage.show("login");
  }
}
