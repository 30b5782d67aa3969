import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { LocalChanges } from "../../../shared/core/LocalChanges.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { SearchField } from "../../catalogue/SearchField.ts";
import type { Answer } from "../../connection/Connection.ts";
import { buildNotificationSearchFields } from "../buildNotificationSearchFields.ts";
import {
  type AlertNotification,
  groupByDay,
  type NotificationDay,
  readNotification,
  searchNotifications,
  sortNewestFirst,
} from "../notifications.ts";
import { openAlert } from "../openAlert.ts";
import { type AlertJob, readAlertJob } from "./AlertJob.ts";
import { findRefusedItems, markOnServer } from "./markOnServer.ts";

const readNotifications = readList(readNotification);

/** The state of the page that lists the notifications of the last year. */
export class NotificationHistory {
  readonly #app: App;
  readonly #listRequest = new LatestRequest();
  readonly #detailsRequest = new LatestRequest();
  readonly #readChanges = new LocalChanges<readonly AlertNotification[]>();
  /** The newest ones come first. */
  notifications: readonly AlertNotification[] = [];
  isLoading = false;
  /** The reason why no notifications could be loaded. Empty if the last request has succeeded. */
  failure = "";
  isUnreadOnly = false;
  readonly searchField = new SearchField((text) => this.search(text));
  /** The text of the last search. It applies as long as the search field is open. */
  searchText = "";
  /** In the order in which they were selected. */
  selectedIds: readonly string[] = [];
  /** The details of the selected alert, while the user is reading them. */
  details: AlertJob | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get isSearchActive(): boolean {
    return this.searchField.isOpen && this.searchText !== "";
  }

  /** The notifications that match the search and the filter. */
  get visibleNotifications(): readonly AlertNotification[] {
    const found = searchNotifications(
      this.notifications,
      this.isSearchActive ? this.searchText : "",
    );
    return this.isUnreadOnly ? found.filter(({ isRead }) => !isRead) : found;
  }

  get days(): readonly NotificationDay[] {
    return groupByDay(this.visibleNotifications);
  }

  /** The selected notifications. While there are any, a tap selects others instead of opening them. */
  get selectedNotifications(): readonly AlertNotification[] {
    const byId = new Map(this.visibleNotifications.map((each) => [each.id, each]));
    return this.selectedIds.flatMap((id) => byId.get(id) ?? []);
  }

  /**
   * Going back first ends the selection, and then the search. The search stays while the user looks at an
   * alert, so that they can come back to it.
   */
  get backAction(): (() => void) | undefined {
    if (this.selectedNotifications.length > 0) return this.clearSelection;
    const { mask, pages } = this.#app;
    const isLeft = pages.shown !== "alertHistoryCard" || mask.isBlocking;
    return this.isSearchActive && !isLeft ? this.searchField.close : undefined;
  }

  /** Loads the notifications. If this fails, shows the reason. The search and the filter stay. */
  async loadOrShowError(): Promise<void> {
    const answer = await this.#loadNotifications();
    if (answer.ok || answer.message === "") return;
    this.notifications = [];
    this.failure = answer.message;
    this.#app.connection.showFailure(answer);
  }

  /** If the request fails, the old notifications stay, and no error is shown. */
  async refreshIfOpen(): Promise<void> {
    if (this.#app.pages.shown === "alertHistoryCard") await this.#loadNotifications();
  }

  setUnreadOnly(isUnreadOnly: boolean): void {
    this.isUnreadOnly = isUnreadOnly;
  }

  openSearchField(): void {
    this.searchText = "";
    this.searchField.open();
  }

  search(text: string): void {
    this.searchText = text;
  }

  /** Opens the notification. If others are selected, selects or deselects it instead. */
  openOrSelect(notification: AlertNotification): void {
    if (this.selectedNotifications.length > 0) this.toggleSelected(notification);
    else void openAlert(this.#app, notification);
  }

  toggleSelected({ id }: AlertNotification): void {
    const others = this.selectedNotifications
      .map((each) => each.id)
      .filter((other) => other !== id);
    this.selectedIds = others.length < this.selectedNotifications.length ? others : [...others, id];
  }

  clearSelection(): void {
    this.#detailsRequest.abort();
    this.selectedIds = [];
  }

  markSelected(isRead: boolean): Promise<void> {
    return this.#markAndUpdateCount(this.selectedNotifications, isRead);
  }

  async markAllVisible(isRead: boolean): Promise<void> {
    const { messages, texts } = this.#app;
    // Remember the notifications now. More may arrive before the user answers, and must not be marked.
    const { visibleNotifications } = this;
    const [title, question] = isRead
      ? [texts.MARK_ALL_AS_READ, texts.MARK_ALL_AS_READ_CONFIRMATION]
      : [texts.MARK_ALL_AS_UNREAD, texts.MARK_ALL_AS_UNREAD_CONFIRMATION];
    if (await messages.confirm(title, question))
      await this.#markAndUpdateCount(visibleNotifications, isRead);
  }

  /**
   * Call when the user has opened the dashboard of an alert, from this list or from a message of the device.
   */
  async markAsRead(
    notification: AlertNotification,
    dashboardOpening?: Promise<void>,
  ): Promise<void> {
    await this.#markAndRevertRefused([notification], true, dashboardOpening);
    // Ask the server for the number, because this list may not contain all unread notifications.
    await this.#app.alerts.loadUnreadCount();
  }

  async showAlertDetails(): Promise<void> {
    const { connection } = this.#app;
    const { jobDetailId = "" } = this.selectedNotifications[0] ?? {};
    const path = `api/jobs/${encodeURIComponent(jobDetailId)}`;
    const signal = this.#detailsRequest.nextSignal();
    const answer = await connection.requestService(path, { isRepeatable: true, signal });
    if (answer.ok) this.details = readAlertJob(answer.data);
    else connection.showFailure(answer);
  }

  closeAlertDetails(): void {
    this.details = undefined;
  }

  /**
   * Turns off the selected alerts. The user gets no new notifications from them, but the old ones stay in the
   * list.
   */
  async unsubscribeFromSelected(): Promise<void> {
    const { connection, messages, texts } = this.#app;
    const notifications = this.selectedNotifications;
    if (!(await messages.confirm(texts.UNSUBSCRIBE, texts.UNSUBSCRIBE_CONFIRMATION))) return;
    const answer = await connection.requestService("api/notifications/unsubscribe", {
      json: notifications.map(({ id, userName, notificationDetailId }) => ({
        id,
        userName,
        notificationDetailId,
      })),
      isIrreversible: true,
    });
    const hasFailed = answer.ok ? findRefusedItems(answer.data).length > 0 : answer.message !== "";
    if (hasFailed) void messages.alert("", texts.UNSUBSCRIBE_NOTIFICATION_ERROR);
  }

  async #loadNotifications(): Promise<Answer<unknown>> {
    const { connection, user } = this.#app;
    this.isLoading = true;
    const applyReadChanges = this.#readChanges.collectFutureChanges();
    const path = `api/notifications/searches/histories/${encodeURIComponent(user.userName)}`;
    const answer = await connection.requestService(path, {
      json: buildNotificationSearchFields(this.#app),
      mask: false,
      isRepeatable: true,
      signal: this.#listRequest.nextSignal(),
    });
    // Show no error, because a newer request is running, or this one will be repeated in the next session.
    if (!answer.ok && answer.message === "") return answer;
    this.isLoading = false;
    // Show the error only if the list is empty. Otherwise, the old notifications stay.
    this.failure = !answer.ok && this.notifications.length === 0 ? answer.message : "";
    if (!answer.ok) return answer;
    this.notifications = applyReadChanges(sortNewestFirst(readNotifications(answer.data) ?? []));
    return answer;
  }

  async #markAndUpdateCount(
    notifications: readonly AlertNotification[],
    isRead: boolean,
  ): Promise<void> {
    const refused = await this.#markAndRevertRefused(notifications, isRead);
    if (!refused) return;
    if (refused.length === 0) this.clearSelection();
    this.#app.alerts.setUnreadCount(this.notifications.filter((each) => !each.isRead).length);
    // If the answer was lost, the server may have marked the notifications all the same.
    if (refused.length > 0) this.#app.alerts.refresh();
  }

  /** Changes the list at once. Reverts and returns the notifications that the server refuses to mark. */
  async #markAndRevertRefused(
    notifications: readonly AlertNotification[],
    isRead: boolean,
    dashboardOpening?: Promise<void>,
  ): Promise<readonly AlertNotification[] | undefined> {
    if (notifications.length === 0) return undefined;
    const marked = notifications.map((each) => ({ ...each, isRead }));
    const answered = markOnServer(this.#app, notifications, isRead, dashboardOpening);
    this.#applyReadStates(marked);
    const refused = await answered;
    // The list may have been loaded again in the meantime, and lack the change. So apply it again.
    this.#applyReadStates([...marked, ...(refused ?? [])]);
    return refused;
  }

  #applyReadStates(changed: readonly AlertNotification[]): void {
    const states = new Map(changed.map(({ id, isRead }) => [id, isRead === true]));
    const mark = (notifications: readonly AlertNotification[]) =>
      notifications.map((each) => {
        const isRead = states.get(each.id) ?? each.isRead === true;
        return isRead === (each.isRead === true) ? each : { ...each, isRead };
      });
    this.#readChanges.add(mark);
    this.notifications = mark(this.notifications);
  }
}
