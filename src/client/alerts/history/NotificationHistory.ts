import { Changes } from "../../../shared/core/Changes.ts";
import { Latest } from "../../../shared/core/Latest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { SearchField } from "../../catalogue/SearchField.ts";
import type { Answer } from "../../connection/Connection.ts";
import { describeSearch } from "../describeSearch.ts";
import {
  type AlertNotification,
  findNotifications,
  type NotificationDay,
  newestFirst,
  readNotification,
  splitIntoDays,
} from "../notifications.ts";
import { openAlert } from "../openAlert.ts";
import { type AlertJob, readAlertJob } from "./AlertJob.ts";
import { markOnServer, refusedIn } from "./markOnServer.ts";

const readNotifications = readList(readNotification);

/** All notifications of the last year, and what the user does with them. */
export class NotificationHistory {
  readonly #app: App;
  readonly #loading = new Latest();
  readonly #askingDetails = new Latest();
  readonly #marking = new Changes<readonly AlertNotification[]>();
  /** The newest first. */
  notifications: readonly AlertNotification[] = [];
  isLoading = false;
  /** Why there is no list to show; empty if there is one. */
  failure = "";
  isUnreadOnly = false;
  readonly field = new SearchField((text) => this.search(text));
  /** What was searched for last. It holds for as long as the field is open. */
  searched = "";
  /** In the order in which they were selected. */
  selectedIds: readonly string[] = [];
  /** Who set up the selected alert, while the user looks at it. */
  details: AlertJob | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get isSearched(): boolean {
    return this.field.isOpen && this.searched !== "";
  }

  /** What the list shows. */
  get shown(): readonly AlertNotification[] {
    const found = findNotifications(this.notifications, this.isSearched ? this.searched : "");
    return this.isUnreadOnly ? found.filter(({ isRead }) => !isRead) : found;
  }

  get days(): readonly NotificationDay[] {
    return splitIntoDays(this.shown);
  }

  /** While there are some, a tap selects. */
  get selected(): readonly AlertNotification[] {
    const byId = new Map(this.shown.map((each) => [each.id, each]));
    return this.selectedIds.flatMap((id) => byId.get(id) ?? []);
  }

  /** Out of the selection, then out of the search. That one waits for who comes back from an alert. */
  get wayBack(): (() => void) | undefined {
    if (this.selected.length > 0) return this.clearSelection;
    const { mask, pages } = this.#app;
    const isLeft = pages.shown !== "alertHistoryCard" || mask.isBlocking;
    return this.isSearched && !isLeft ? this.field.close : undefined;
  }

  /** Asks the server anew. What the user has chosen to see stays chosen. */
  async populate(): Promise<void> {
    const answer = await this.#load();
    if (answer.ok || answer.message === "") return;
    this.notifications = [];
    this.failure = answer.message;
    this.#app.connection.showFailure(answer);
  }

  /** There may be more to show by now. Without an answer, the list stays as it is. */
  async refresh(): Promise<void> {
    if (this.#app.pages.shown === "alertHistoryCard") await this.#load();
  }

  setUnreadOnly(isUnreadOnly: boolean): void {
    this.isUnreadOnly = isUnreadOnly;
  }

  openSearch(): void {
    this.searched = "";
    this.field.open();
  }

  search(text: string): void {
    this.searched = text;
  }

  /** Opens the alert or, while some are selected, selects this one too or no longer. */
  tap(notification: AlertNotification): void {
    if (this.selected.length > 0) this.toggle(notification);
    else void openAlert(this.#app, notification);
  }

  toggle({ id }: AlertNotification): void {
    const others = this.selected.map((each) => each.id).filter((other) => other !== id);
    this.selectedIds = others.length < this.selected.length ? others : [...others, id];
  }

  clearSelection(): void {
    this.#askingDetails.end();
    this.selectedIds = [];
  }

  markSelected(isRead: boolean): Promise<void> {
    return this.#markListed(this.selected, isRead);
  }

  /** All that the list shows, if the user is certain. */
  async markAll(isRead: boolean): Promise<void> {
    const { messages, texts } = this.#app;
    // Others may come while the user thinks.
    const { shown } = this;
    const [title, question] = isRead
      ? [texts.MARK_ALL_AS_READ, texts.MARK_ALL_AS_READ_CONFIRMATION]
      : [texts.MARK_ALL_AS_UNREAD, texts.MARK_ALL_AS_UNREAD_CONFIRMATION];
    if (await messages.confirm(title, question)) await this.#markListed(shown, isRead);
  }

  /** The user has come to the dashboard of an alert, from this list or from elsewhere. */
  async markOpened(notification: AlertNotification, opening?: Promise<void>): Promise<void> {
    await this.#mark([notification], true, opening);
    // The list need not know all that is unread by now.
    await this.#app.alerts.pollUnreadAlertCount();
  }

  async showDetails(): Promise<void> {
    const { connection } = this.#app;
    const { jobDetailId = "" } = this.selected[0] ?? {};
    const path = `api/jobs/${encodeURIComponent(jobDetailId)}`;
    const signal = this.#askingDetails.next();
    const answer = await connection.requestService(path, { isRepeatable: true, signal });
    if (answer.ok) this.details = readAlertJob(answer.data);
    else connection.showFailure(answer);
  }

  closeDetails(): void {
    this.details = undefined;
  }

  /** The notifications themselves stay. */
  async unsubscribe(): Promise<void> {
    const { connection, messages, texts } = this.#app;
    const chosen = this.selected;
    if (!(await messages.confirm(texts.UNSUBSCRIBE, texts.UNSUBSCRIBE_CONFIRMATION))) return;
    const answer = await connection.requestService("api/notifications/unsubscribe", {
      json: chosen.map(({ id, userName, notificationDetailId }) => ({
        id,
        userName,
        notificationDetailId,
      })),
      isFinal: true,
    });
    const hasFailed = answer.ok ? refusedIn(answer.data).length > 0 : answer.message !== "";
    if (hasFailed) void messages.alert("", texts.UNSUBSCRIBE_NOTIFICATION_ERROR);
  }

  async #load(): Promise<Answer<unknown>> {
    const { connection, user } = this.#app;
    this.isLoading = true;
    const mark = this.#marking.fromNow();
    const path = `api/notifications/searches/histories/${encodeURIComponent(user.userName)}`;
    const answer = await connection.requestService(path, {
      json: describeSearch(this.#app),
      mask: false,
      isRepeatable: true,
      signal: this.#loading.next(),
    });
    // A newer question is under way, or will be as soon as there is a session again.
    if (!answer.ok && answer.message === "") return answer;
    this.isLoading = false;
    // This question may have ended the one that was to fill the list.
    this.failure = !answer.ok && this.notifications.length === 0 ? answer.message : "";
    if (!answer.ok) return answer;
    this.notifications = mark(newestFirst(readNotifications(answer.data) ?? []));
    return answer;
  }

  async #markListed(chosen: readonly AlertNotification[], isRead: boolean): Promise<void> {
    const refused = await this.#mark(chosen, isRead);
    if (!refused) return;
    if (refused.length === 0) this.clearSelection();
    this.#app.alerts.setUnreadCount(this.notifications.filter((each) => !each.isRead).length);
    // Without an answer, the server may have marked them all the same.
    if (refused.length > 0) this.#app.alerts.catchUp();
  }

  /** The list follows at once, and takes back what the server refuses. */
  async #mark(
    chosen: readonly AlertNotification[],
    isRead: boolean,
    opening?: Promise<void>,
  ): Promise<readonly AlertNotification[] | undefined> {
    if (chosen.length === 0) return undefined;
    const marked = chosen.map((each) => ({ ...each, isRead }));
    const answered = markOnServer(this.#app, chosen, isRead, opening);
    this.#replace(marked);
    const refused = await answered;
    // A list that has come meanwhile may be from before.
    this.#replace([...marked, ...(refused ?? [])]);
    return refused;
  }

  #replace(changed: readonly AlertNotification[]): void {
    const states = new Map(changed.map(({ id, isRead }) => [id, isRead === true]));
    const mark = (notifications: readonly AlertNotification[]) =>
      notifications.map((each) => {
        const isRead = states.get(each.id) ?? each.isRead === true;
        return isRead === (each.isRead === true) ? each : { ...each, isRead };
      });
    this.#marking.add(mark);
    this.notifications = mark(this.notifications);
  }
}
