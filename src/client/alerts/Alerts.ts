import { LatestRequest } from "../../shared/core/LatestRequest.ts";
import { decodeUri } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import { buildNotificationSearchFields } from "./buildNotificationSearchFields.ts";
import { NotificationHistory } from "./history/NotificationHistory.ts";
import { openAlert } from "./openAlert.ts";
import { receivePushAlerts } from "./push/receivePushAlerts.ts";

const MAX_BADGE_COUNT = 99;
const DEFAULT_INTERVAL_MS = 30 * 60_000;
const MIN_INTERVAL_MS = 60_000;
/** A timer with a longer interval would fire continuously. */
const MAX_INTERVAL_MS = 2 ** 31 - 1;

/** Receives the user's alerts and counts the unread ones. */
export class Alerts {
  readonly #app: App;
  readonly #started = new LatestRequest();
  readonly #countRequest = new LatestRequest();
  readonly history: NotificationHistory;
  unreadCount = 0;

  constructor(app: App) {
    this.#app = app;
    this.history = new NotificationHistory(app);
    observeFields(this);
  }

  /** For example, "5" or "99+". Undefined if there are no unread alerts. */
  get badgeText(): string | undefined {
    if (this.unreadCount === 0) return undefined;
    return this.unreadCount > MAX_BADGE_COUNT ? `${MAX_BADGE_COUNT}+` : String(this.unreadCount);
  }

  /** Call after each sign-in. Receives and counts alerts until the user logs out. */
  startReceiving(): void {
    const { device, features, session } = this.#app;
    const signal = this.#started.nextSignal();
    if (!features.hasFeature("notify")) return;
    session.events.on("signedout", this.stopReceiving, signal);
    // The user may have read some alerts on another device.
    device.lifecycle.on("resume", this.refresh, signal);
    this.refresh();
    const timer = setInterval(this.refresh, this.#refreshIntervalMs);
    signal.addEventListener("abort", () => clearInterval(timer));
    void receivePushAlerts(this.#app, signal);
  }

  /** Call when the client may have missed alerts. */
  refresh(): void {
    void this.loadUnreadCount();
    void this.history.refreshIfOpen();
  }

  stopReceiving(): void {
    this.#started.abort();
    this.#countRequest.abort();
  }

  /** If the request fails, the badges keep the old number. */
  async loadUnreadCount(): Promise<void> {
    const { connection, user } = this.#app;
    const path = `api/notifications/${encodeURIComponent(user.userName)}/count`;
    const answer = await connection.requestService(path, {
      json: { ...buildNotificationSearchFields(this.#app), auxiliaryDataSearch: { isRead: false } },
      mask: false,
      signal: this.#countRequest.nextSignal(),
    });
    const count = answer.ok ? (answer.data ?? 0) : undefined;
    if (typeof count === "number") this.unreadCount = count;
  }

  /** Aborts a running request for the number, because `count` is newer than its answer. */
  setUnreadCount(count: number): void {
    this.#countRequest.abort();
    this.unreadCount = count;
  }

  /**
   * Opens the list of notifications. If the argument contains the run of an alert, opens that alert instead.
   */
  openFromRoute(routeArgument: string): void {
    const [jobRunHistoryId, resultGroupId] = routeArgument.split("/").map(decodeUri);
    if (jobRunHistoryId) {
      void openAlert(this.#app, { jobRunHistoryId, resultGroupId });
      return;
    }
    // Browsers allow this only while they handle a tap, such as the one that has opened this page.
    this.#app.device.push.askPermission();
    void this.loadUnreadCount();
    this.#app.pages.show("alertHistoryCard");
    void this.history.loadOrShowError();
  }

  get #refreshIntervalMs(): number {
    const { alerts } = this.#app.session.response?.serverConfig ?? {};
    const seconds = alerts?.unreadCountPollingIntervalSeconds;
    if (!seconds) return DEFAULT_INTERVAL_MS;
    return Math.min(Math.max(seconds * 1000, MIN_INTERVAL_MS), MAX_INTERVAL_MS);
  }
}
