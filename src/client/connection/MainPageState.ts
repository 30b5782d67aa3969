import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import { observeFields } from "../../shared/core/observeFields.ts";

export type MainPage = "starting" | "login" | "home";

export class MainPageState {
  active: MainPage = "starting";
  /** The client uses only what is stored on the device, and sends no requests. */
  isOfflineMode = false;
  readonly events = new EventEmitter<{ loginshown: []; offline: [] }>();

  constructor() {
    observeFields(this);
  }

  show(page: MainPage): void {
    this.active = page;
    if (page !== "login") return;
    this.isOfflineMode = false;
    this.events.fireEvent("loginshown");
  }

  goOffline(): void {
    this.isOfflineMode = true;
    this.events.fireEvent("offline");
  }
}
