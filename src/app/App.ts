import type { Connection } from "../connection/Connection.ts";
import type { Entrance } from "../connection/Entrance.ts";
import type { Features } from "../connection/Features.ts";
import type { Session } from "../connection/Session.ts";
import type { User } from "../connection/User.ts";
import type { Viewport } from "../connection/Viewport.ts";
import type { Device } from "../device/Device.ts";
import type { Texts } from "../text/texts.ts";
import type { LoadMask } from "../ui/LoadMask.ts";
import type { Messages } from "../ui/Messages.ts";
import { Routes } from "./Routes.ts";

/** The client behind the sign-in: one field for each feature. */
export class App {
  readonly entrance: Entrance;
  readonly texts: Texts;
  readonly device: Device;
  readonly messages: Messages;
  readonly mask: LoadMask;
  readonly connection: Connection;
  readonly features: Features;
  readonly session: Session;
  readonly viewport: Viewport;
  readonly routes: Routes;
  readonly #closing = new AbortController();

  constructor(entrance: Entrance) {
    this.entrance = entrance;
    this.texts = entrance.texts;
    this.device = entrance.device;
    this.messages = entrance.messages;
    this.mask = entrance.mask;
    this.connection = entrance.connection;
    this.features = entrance.features;
    this.session = entrance.session;
    this.viewport = entrance.viewport;
    this.routes = new Routes(this.device.page, {}, this.closed);
  }

  /** Ends the listeners, timers and requests of this app once the user has left it. */
  get closed(): AbortSignal {
    return this.#closing.signal;
  }

  get user(): User {
    return this.entrance.user;
  }

  /** Shows the page that the address names, or the one that the user starts with. */
  enter(): void {
    this.viewport.show("home");
    this.routes.run();
  }

  close(): void {
    this.#closing.abort();
  }
}
