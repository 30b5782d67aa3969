import { configure } from "mobx";
import { observeFields } from "../../shared/core/observeFields.ts";
import { Entrance } from "../connection/Entrance.ts";
import type { Visit } from "../connection/session/Visit.ts";
import type { Device } from "../device/Device.ts";
import { Logging } from "../logging/Logging.ts";
import { Login } from "../login/Login.ts";
import { applyManagedSettings } from "../login/managedSettings.ts";
import type { App } from "./App.ts";
import { Links } from "./links/Links.ts";
import { findLink } from "./links/parseLink.ts";

// Views are drawn once a tick, whoever changed what they show.
configure({ enforceActions: "never" });

/** The whole client: the sign-in at once, and what lies behind it as soon as it is loaded. */
export class Client {
  readonly entrance: Entrance;
  readonly login: Login;
  readonly links: Links;
  app: App | undefined;
  /** Counts the apps, so that each has views of its own. */
  appNumber = 0;
  /** What lies behind the sign-in could not be loaded. */
  lacksPart = false;
  /** Settles when the app that was entered last is on show. */
  entered = Promise.resolve();
  readonly #logging: Logging;
  #loading: Promise<typeof import("./App.ts")> | undefined;
  /** The one that `app` was made for; none for who came in without a sign-in. */
  #visit: Visit | undefined;

  private constructor(entrance: Entrance) {
    this.entrance = entrance;
    this.#logging = new Logging(entrance);
    this.login = new Login(entrance, () => this.#hasUnfinished);
    this.links = new Links(entrance, () => this.app);
    observeFields(this);
    const { session, viewport } = entrance;
    session.events.on("login", this.links.takeWaitingLocation);
    session.events.on("renewed", this.links.takeWaitingLocation);
    session.events.on("login", this.#enter);
    session.events.on("userlogout", ({ isFromUser }) => isFromUser && this.#leave());
    session.events.on("loggedoutelsewhere", this.#followLogout);
    viewport.events.on("offline", this.#enter);
    viewport.events.on("login", this.#leaveOffline);
    entrance.device.page.moved.on("moved", () => void this.#openLink(this.#takeLink()));
  }

  /** The client with everything that its first page needs, but not yet at any page. */
  static async open(device: Device): Promise<Client> {
    return new Client(await Entrance.open(device));
  }

  /** Comes to the first page: the sign-in, or what lies behind it. */
  async start(signal?: AbortSignal): Promise<void> {
    this.#logging.start(signal);
    this.entrance.guard.start(signal);
    // The look that a build brings along needs no server.
    void this.entrance.server.theme.apply(undefined);
    // The link that the page was opened with is still there when it starts anew.
    if (await applyManagedSettings(this.entrance)) return;
    const link = this.#takeLink();
    await this.login.start();
    await this.#openLink(link);
  }

  /** There is something to show: a page, or what the user is to wait for. */
  get hasPage(): boolean {
    const { mask, messages, viewport } = this.entrance;
    return viewport.active !== "starting" || mask.isBlocking || messages.box !== undefined;
  }

  /** Some browsers never ask again for it on the same page. */
  missPart(): void {
    this.lacksPart = true;
  }

  get #hasUnfinished(): boolean {
    return this.app?.dashboards.current?.isUnfinished === true;
  }

  async #openLink(link: string | undefined): Promise<void> {
    await this.entered;
    if (link) await this.links.openUrl(link);
  }

  #takeLink(): string | undefined {
    const { page } = this.entrance.device;
    const link = findLink(page);
    // An app puts the address of its page back in that place.
    if (link !== undefined && !this.app) page.replace({ page: 0 }, "");
    return link;
  }

  readonly #enter = (): void => {
    const { visit } = this.entrance.session;
    // The sign-in is over, and what comes next may take a while.
    if (!this.#loading) this.entrance.viewport.show("starting");
    this.#loading ??= import("./App.ts");
    this.entered = this.#loading.then(({ App }) => {
      if (visit?.ended.aborted) return;
      if (visit !== this.#visit) this.#closeApp();
      this.app ??= this.#makeApp(new App(this.entrance), visit);
      this.app.enter();
    }, this.missPart);
  };

  /** Nobody is to meet what the one before has left open. */
  #makeApp(app: App, visit: Visit | undefined): App {
    this.#visit = visit;
    this.appNumber += 1;
    visit?.ended.addEventListener("abort", () => this.#closeApp(), { once: true });
    return app;
  }

  #closeApp(): void {
    this.app?.close();
    this.app = undefined;
    this.#visit = undefined;
    this.entrance.messages.closeBox();
  }

  /** Who signs in does not want to be offline any more. */
  readonly #leaveOffline = (): void => {
    const { page } = this.entrance.device;
    if (page.hash.startsWith("#offline")) page.replace({ page: 0 }, "");
  };

  readonly #followLogout = (): void => {
    const { messages, session, viewport } = this.entrance;
    if (!this.#hasUnfinished) {
      session.leave();
      return;
    }
    // What was begun here waits for its owner behind the sign-in. Nobody else is to answer what was asked.
    session.lock();
    messages.closeBox();
    viewport.show("login");
  };

  #leave(): void {
    this.#closeApp();
    // The next user is to begin at the start.
    this.entrance.device.page.replace({ page: 0 }, "");
    this.entrance.viewport.show("login");
  }
}
