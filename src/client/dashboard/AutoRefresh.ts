import { isNight } from "../../shared/core/days.ts";
import type { App } from "../app/App.ts";
import type { Failure } from "../connection/Failure.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardUpdater } from "./DashboardUpdater.ts";
import type { WidgetLoader } from "./WidgetLoader.ts";

/**
 * The shortest time between two automatic updates. Each of them also requests the widgets again that have
 * failed to load.
 */
const MIN_REFRESH_INTERVAL_MS = 600_000;

/** Updates an open dashboard when the connection or the session is back, and in the morning. */
export class AutoRefresh {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #updater: DashboardUpdater;
  readonly #widgetLoader: WidgetLoader;
  /**
   * The time of the last automatic update. From `Date`, because `performance.now()` stops while a laptop
   * sleeps.
   */
  #lastRefreshAt = Date.now();
  /** Whether an update was postponed until the user returns to the client. */
  #isPostponed = false;

  constructor(
    app: App,
    dashboard: Dashboard,
    updater: DashboardUpdater,
    widgetLoader: WidgetLoader,
  ) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#updater = updater;
    this.#widgetLoader = widgetLoader;
  }

  start(): void {
    const { device, entrance } = this.#app;
    const { closed } = this.#dashboard;
    device.lifecycle.on("resume", () => void this.#refreshOnReturn(), closed);
    // A tablet on a shop counter may never sleep, so "resume" never fires there. This event follows each
    // successful check of the session.
    entrance.guard.events.on("alive", this.#refreshRegularly, closed);
  }

  readonly #refreshRegularly = (): void => {
    // The interval begins when the dashboard is opened. Otherwise, all clients would send their requests at
    // the same time in the morning. The difference is negative if the clock was set back.
    if (Math.abs(Date.now() - this.#lastRefreshAt) < MIN_REFRESH_INTERVAL_MS) return;
    this.#lastRefreshAt = Date.now();
    // At night, servers are still loading the new figures. If a server hasn't finished in the morning, the
    // next update tries again.
    if (!isNight()) void this.refreshDashboard();
  };

  /**
   * Called when the user returns to the client. After a night, they would mistake the old figures for those
   * of the new day.
   */
  async #refreshOnReturn(): Promise<void> {
    const { entrance, session } = this.#app;
    // If the figures are still up to date, only load the widgets that have failed.
    if (!this.#isPostponed && !this.#updater.hasFiguresOfEarlierDay)
      return this.#widgetLoader.retryFailedWidgets();
    await entrance.guard.checkSession();
    // Without a connection, old figures are better than none.
    if (session.isLoggedIn) await this.refreshDashboard();
  }

  /** Call when the session or the connection is back. Loads the widgets that have failed or are outdated. */
  async refreshDashboard(): Promise<void> {
    const { requests, isOffline } = this.#dashboard;
    // An offline copy never gets newer figures.
    if (isOffline) return;
    // In the background, the client signs in only to check for alerts. Don't load figures that the user can't
    // see.
    this.#isPostponed = this.#app.entrance.background.isSuspended;
    if (this.#isPostponed) return;
    this.#widgetLoader.resetFailures();
    // First let the requests fail that were waiting when the connection was lost. Their widgets are not
    // requested again at once, because they may keep the server busy for minutes.
    await new Promise((resolve) => setTimeout(resolve));
    const failure = await requests.ensureHandle();
    if (!failure || isServerFailure(failure)) this.#updater.markOutdatedOnNewDay();
    this.#widgetLoader.loadVisibleWidgets();
    await requests.reopenDashboardIfChanged();
  }
}

/** The networks of hotels and trains answer with this status until the user signs in to them. */
const NETWORK_SIGN_IN = 511;

/**
 * Whether the server itself has failed, or refuses the dashboard. The widgets then show an error. After other
 * failures, such as a lost connection, they keep their old figures.
 */
function isServerFailure({ data, reason, status }: Failure): boolean {
  if (reason !== "server" || status === NETWORK_SIGN_IN) return false;
  return status >= 500 || data !== null;
}
