import { makeAutoObservable, observableRef } from "mobx";
import { Entrance } from "../connection/Entrance.ts";
import type { Device } from "../device/Device.ts";
import { Login } from "../login/Login.ts";
import type { App } from "./App.ts";

/** The whole client: the sign-in at once, and what lies behind it as soon as it is loaded. */
export class Client {
  readonly entrance: Entrance;
  readonly login: Login;
  app: App | undefined;
  /** Settles when the app that was entered last is on show. */
  entered = Promise.resolve();
  readonly #loading: Promise<typeof import("./App.ts")>;

  private constructor(entrance: Entrance) {
    this.entrance = entrance;
    this.login = new Login(entrance);
    this.#loading = import("./App.ts");
    makeAutoObservable(this, { entrance: false, login: false, app: observableRef });
    const { session, viewport } = entrance;
    session.events.on("login", this.#enter);
    session.events.on("userlogout", ({ isFromUser }) => isFromUser && this.#leave());
    viewport.events.on("offline", this.#enter);
  }

  /** Starts the client up to its first page. */
  static async start(device: Device, signal?: AbortSignal): Promise<Client> {
    const client = new Client(await Entrance.open(device));
    client.entrance.guard.start(signal);
    await client.login.start();
    return client;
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
