import { isNight } from "../../shared/core/days.ts";
import type { App } from "../app/App.ts";
import type { Failure } from "../connection/Failure.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { Updates } from "./Updates.ts";
import type { WidgetLoads } from "./WidgetLoads.ts";

/** The shortest time between two automatic updates. They also load failed widgets again. */
const RETRY_MS = 600_000;

/** Updates an open dashboard after a lost connection, a lost session or a night. */
export class CatchUp {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #updates: Updates;
  readonly #loads: WidgetLoads;
  /**
   * The time of the last automatic update. From `Date`, because `performance.now()` stops while a laptop
   * sleeps.
   */
  #triedAt = Date.now();
  /** Whether an update was postponed until the user returns to the client. */
  #isWaiting = false;

  constructor(app: App, dashboard: Dashboard, updates: Updates, loads: WidgetLoads) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#updates = updates;
    this.#loads = loads;
  }

  begin(): void {
    const { device, entrance } = this.#app;
    const { closed } = this.#dashboard;
    device.life.on("resume", () => void this.#comeBack(), closed);
    // A tablet on a shop counter may never sleep, so "resume" never fires there. This event follows each
    // successful check of the session.
    entrance.guard.events.on("alive", this.#followDay, closed);
  }

  readonly #followDay = (): void => {
    // Each client has its own interval. Otherwise, all would send their requests at the same time in the
    // morning. The difference is negative if the clock was set back.
    if (Math.abs(Date.now() - this.#triedAt) < RETRY_MS) return;
    this.#triedAt = Date.now();
    // At night, servers are still loading the new figures. If one hasn't finished in the morning, the next
    // update tries again.
    if (!isNight()) void this.catchUp();
  };

  /**
   * Call when the user returns to the client. After a night, they would mistake the old figures for those of
   * the new day.
   */
  async #comeBack(): Promise<void> {
    const { entrance, session } = this.#app;
    // Widgets that have failed to load may load now.
    if (!this.#isWaiting && !this.#updates.isOfAnotherDay) return this.#loads.retry();
    await entrance.guard.check();
    // Without a connection, old figures are better than none.
    if (session.isLoggedIn) await this.catchUp();
  }

  /** Call when the session or the connection is back. Loads the widgets that have failed or are outdated. */
  async catchUp(): Promise<void> {
    const { handle, isOffline } = this.#dashboard;
    // A copy on the device never gets newer figures.
    if (isOffline) return;
    // In the background, the client signs in only to check for alerts. Don't load figures that the user can't
    // see.
    this.#isWaiting = this.#app.entrance.sleep.isSuspended;
    if (this.#isWaiting) return;
    this.#loads.forgetFailures();
    // When the connection is back, earlier requests end. Wait until their callers have handled this. Widgets
    // that fail at this point are not loaded again, because they may keep the server busy for minutes.
    await new Promise((resolve) => setTimeout(resolve));
    const failure = await handle.bringBack();
    if (!failure || isFromServer(failure)) this.#updates.outdateOverNight();
    this.#loads.loadVisible();
    await handle.renewLook();
  }
}

/** The networks of hotels and trains answer with this status until the user signs in to them. */
const NETWORK_SIGN_IN = 511;

/**
 * Whether the server itself has failed, or refuses the dashboard. Its widgets then show an error instead of
 * old figures. The old figures stay if there is no connection, or if the page of a network has answered.
 */
function isFromServer({ data, reason, status }: Failure): boolean {
  if (reason !== "server" || status === NETWORK_SIGN_IN) return false;
  return status >= 500 || data !== null;
}
