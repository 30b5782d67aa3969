import { isNight } from "../../shared/core/days.ts";
import type { App } from "../app/App.ts";
import type { Failure } from "../connection/Failure.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { Updates } from "./Updates.ts";
import type { WidgetLoads } from "./WidgetLoads.ts";

/** What has failed gets another try this often, though nobody asks for it. */
const RETRY_MS = 600_000;

/** Brings an open dashboard what it has missed without a line or a session, or over night. */
export class CatchUp {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #updates: Updates;
  readonly #loads: WidgetLoads;
  /** When it last did so unasked, by the clock that goes on while a laptop sleeps. */
  #triedAt = Date.now();
  /** Nobody has seen yet what there is to bring. */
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
    // Nobody comes back to a tablet that stands on a counter and never sleeps.
    entrance.guard.events.on("alive", this.#followDay, closed);
  }

  readonly #followDay = (): void => {
    // Each client keeps its own rhythm: in the morning, not all are to come at once.
    // The clock may have been set back since.
    if (Math.abs(Date.now() - this.#triedAt) < RETRY_MS) return;
    this.#triedAt = Date.now();
    // Servers work through the night, and some have not done by the morning.
    if (!isNight()) void this.catchUp();
  };

  /** Who left the client open over night takes what it shows for the figures of the new day. */
  async #comeBack(): Promise<void> {
    const { entrance, session } = this.#app;
    // What failed when it was looked at last may well arrive now.
    if (!this.#isWaiting && !this.#updates.isOfAnotherDay) return this.#loads.retry();
    await entrance.guard.check();
    // Without a line, old figures are better than none.
    if (session.isLoggedIn) await this.catchUp();
  }

  /** The session or the line is back: what failed without it may arrive now. */
  async catchUp(): Promise<void> {
    const { handle, isOffline } = this.#dashboard;
    // A copy has all that there is to it, of whatever day.
    if (isOffline) return;
    // Signed in again for alerts: no server has to work out figures that nobody sees.
    this.#isWaiting = this.#app.entrance.sleep.isSuspended;
    if (this.#isWaiting) return;
    this.#loads.forgetFailures();
    // What was asked before the line was lost has just been answered or given up, and whoever has asked hears
    // so first. What fails only now would fail again, and may keep the server busy for minutes.
    await new Promise((resolve) => setTimeout(resolve));
    const failure = await handle.bringBack();
    if (!failure || isFromServer(failure)) this.#updates.outdateOverNight();
    this.#loads.loadVisible();
    await handle.renewLook();
  }
}

/** By this status, networks as in hotels and trains say that they want a sign-in first. */
const NETWORK_SIGN_IN = 511;

/**
 * One that fails, or no longer gives the dashboard to its user, has no figures of this day: the widgets
 * say so. Old ones stay where there is no line, also if the page of a network answers in its place.
 */
function isFromServer({ data, reason, status }: Failure): boolean {
  if (reason !== "server" || status === NETWORK_SIGN_IN) return false;
  return status >= 500 || data !== null;
}
