import { Events } from "../../shared/core/Events.ts";
import { observeFields } from "../../shared/core/observeFields.ts";

export type MainPage = "starting" | "login" | "home";

/** Which of the client's main pages is in front. */
export class Viewport {
  active: MainPage = "starting";
  /** The client shows what is stored on the device and asks no server. */
  isOfflineMode = false;
  readonly events = new Events<{ login: []; offline: [] }>();

  constructor() {
    observeFields(this);
  }

  show(page: MainPage): void {
    this.active = page;
    if (page !== "login") return;
    this.isOfflineMode = false;
    this.events.fireEvent("login");
  }

  /** Lets the user work with what is stored on the device. */
  goOffline(): void {
    this.isOfflineMode = true;
    this.events.fireEvent("offline");
  }
}
