import { configure, makeAutoObservable, observableRef } from "mobx";
import { Entrance } from "../connection/Entrance.ts";
import type { Device } from "../device/Device.ts";
import { Logging } from "../logging/Logging.ts";
import { Login } from "../login/Login.ts";
import type { App } from "./App.ts";

// Views are drawn once a tick, whoever changed what they show.
configure({ enforceActions: "never" });

/** The whole client: the sign-in at once, and what lies behind it as soon as it is loaded. */
export class Client {
  readonly entrance: Entrance;
  readonly login: Login;
  app: App | undefined;
  /** Settles when the app that was entered last is on show. */
  entered = Promise.resolve();
  readonly #logging: Logging;
  readonly #loading: Promise<typeof import("./App.ts")>;

  private constructor(entrance: Entrance) {
    this.entrance = entrance;
    this.#logging = new Logging(entrance);
    this.login = new Login(entrance);
    this.#loading = import("./App.ts");
    makeAutoObservable(this, { entrance: false, login: false, app: observableRef });
    const { session, viewport } = entrance;
    session.events.on("login", this.#enter);
    session.events.on("userlogout", ({ isFromUser }) => isFromUser && this.#leave());
    viewport.events.on("offline", this.#enter);
  }

  /** The client with everything that its first page needs, but not yet at any page. */
  static async open(device: Device): Promise<Client> {
    return new Client(await Entrance.open(device));
  }

  /** Comes to the first page: the sign-in, or what lies behind it. */
  async start(signal?: AbortSignal): Promise<void> {
    this.#logging.start(signal);
    this.entrance.guard.start(signal);
    await this.login.start();
  }

  readonly #enter = (): void => {
    this.entered = this.#loading.then(({ App }) => {
      this.app ??= new App(this.entrance);
      this.app.enter();
    });
  };

  #leave(): void {
    this.app?.close();
    this.app = undefined;
    this.entrance.viewport.show("login");
  }
}
