import { Latest } from "../../shared/core/Latest.ts";
import { decodeUri } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import { describeSearch } from "./describeSearch.ts";
import { NotificationHistory } from "./history/NotificationHistory.ts";
import { openAlert } from "./openAlert.ts";
import { receivePushAlerts } from "./push/receivePushAlerts.ts";

const MAX_SHOWN = 99;
const USUAL_INTERVAL_MS = 30 * 60_000;
const SHORTEST_INTERVAL_MS = 60_000;
/** A timer with more fires at once, and for ever. */
const LONGEST_INTERVAL_MS = 2 ** 31 - 1;

/** The alerts that the server has sent to the user. */
export class Alerts {
  readonly #app: App;
  readonly #running = new Latest();
  readonly #counting = new Latest();
  readonly history: NotificationHistory;
  unreadCount = 0;

  constructor(app: App) {
    this.#app = app;
    this.history = new NotificationHistory(app);
    observeFields(this);
  }

  /** The number of unread alerts as badges show it; undefined for none. */
  get badge(): string | undefined {
    if (this.unreadCount === 0) return undefined;
    return this.unreadCount > MAX_SHOWN ? `${MAX_SHOWN}+` : String(this.unreadCount);
  }

  /** Follows what the server has to tell, from each sign-in to the logout. */
  start(): void {
    const { device, features, session } = this.#app;
    const signal = this.#running.next();
    if (!features.hasFeature("notify")) return;
    session.events.on("userlogout", this.stop, signal);
    // Meanwhile the user may have read some elsewhere.
    device.life.on("resume", this.catchUp, signal);
    this.catchUp();
    const timer = setInterval(this.catchUp, this.#intervalMs);
    signal.addEventListener("abort", () => clearInterval(timer));
    void receivePushAlerts(this.#app, signal);
  }

  /** Alerts may have come that this client has not heard of. */
  catchUp(): void {
    void this.pollUnreadAlertCount();
    void this.history.refresh();
  }

  stop(): void {
    this.#running.end();
    this.#counting.end();
  }

  /** Asks the server how many are unread. Without an answer the badges stay as they are. */
  async pollUnreadAlertCount(): Promise<void> {
    const { connection, user } = this.#app;
    const path = `api/notifications/${encodeURIComponent(user.userName)}/count`;
    const answer = await connection.requestService(path, {
      json: { ...describeSearch(this.#app), auxiliaryDataSearch: { isRead: false } },
      mask: false,
      signal: this.#counting.next(),
    });
    const count = answer.ok ? (answer.data ?? 0) : undefined;
    if (typeof count === "number") this.unreadCount = count;
  }

  /** What is known here is newer than what the server is being asked for. */
  setUnreadCount(count: number): void {
    this.#counting.end();
    this.unreadCount = count;
  }

  /** Shows the history, or the alert that the address names by its run and result group. */
  view(argument: string): void {
    const [jobRunHistoryId, resultGroupId] = argument.split("/").map(decodeUri);
    if (jobRunHistoryId) {
      void openAlert(this.#app, { jobRunHistoryId, resultGroupId });
      return;
    }
    // Browsers let a page ask only while it reacts to a tap, such as the one that led here.
    this.#app.device.push.askPermission();
    void this.pollUnreadAlertCount();
    this.#app.pages.show("alertHistoryCard");
    void this.history.populate();
  }

  get #intervalMs(): number {
    const { alerts } = this.#app.session.response?.serverConfig ?? {};
    const seconds = alerts?.unreadCountPollingIntervalSeconds;
    if (!seconds) return USUAL_INTERVAL_MS;
    return Math.min(Math.max(seconds * 1000, SHORTEST_INTERVAL_MS), LONGEST_INTERVAL_MS);
  }
}
