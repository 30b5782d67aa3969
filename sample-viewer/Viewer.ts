import type { HostApi, WidgetId } from "../src/embedded/host/HostApi.ts";
import type { EmbeddedTexts } from "../src/embedded/text/embeddedTexts.ts";
import { isObject, type JsonObject, toList, toObject } from "../src/shared/core/json.ts";
import { observeFields } from "../src/shared/core/observeFields.ts";
import { Dashboard } from "./dashboard/Dashboard.ts";
import { LoadingState } from "./dashboard/LoadingState.ts";
import { ViewerRecord } from "./dashboard/ViewerRecord.ts";
import type { ViewerWidget } from "./dashboard/ViewerWidget.ts";
import { MessageList } from "./messages/MessageList.ts";
import { QuickActions } from "./quick-actions/QuickActions.ts";
import { ServerConnection } from "./ServerConnection.ts";
import { HostObject } from "./services/HostObject.ts";
import { ViewerEvents } from "./services/ViewerEvents.ts";
import { imitateStrictPage } from "./strict/imitateStrictPage.ts";
import { Windows } from "./windows/Windows.ts";

export interface DashboardEntry {
  readonly id: string;
  readonly name: string;
  readonly folder: string;
}

/** The state of the page: the session, the open dashboard, and everything around it. */
export class Viewer {
  readonly texts: EmbeddedTexts;
  readonly messages = new MessageList();
  readonly events = new ViewerEvents();
  readonly windows = new Windows();
  readonly quickActions = new QuickActions();
  /** Shows a loading mask over the whole dashboard. */
  readonly loading = new LoadingState();
  readonly server = new ServerConnection(this.messages);
  readonly hostApi: HostApi = new HostObject(this);
  /** What the server has sent at the start, such as the user's name and permissions. */
  session = new ViewerRecord({});
  dashboardEntries: readonly DashboardEntry[] = [];
  dashboard: Dashboard | undefined;
  selectedId: WidgetId | undefined;
  selectedImagePath: string | undefined;
  isEditing = false;
  /** Set by views that have no window, such as the quick actions, to block the rest of the page. */
  isBlockedByView = false;
  /** The reason why no dashboard could be opened. */
  openingError: string | undefined;
  #latestRequest: Promise<unknown> | undefined;

  constructor(texts: EmbeddedTexts) {
    this.texts = texts;
    observeFields(this);
  }

  get selectedWidget(): ViewerWidget | undefined {
    return this.dashboard?.findWidget(this.selectedId);
  }

  async start(): Promise<void> {
    // The server identifies the user by a cookie. Without cookies, the sign-in would only lead back to this
    // page.
    if (!areCookiesAllowed()) {
      this.openingError =
        "Your browser blocks cookies, so you can't sign in. Allow them, then reload.";
      return;
    }
    const session = await this.server.fetchOrShowError("api/session");
    if (!isObject(session)) return;
    this.session = new ViewerRecord(session);
    this.server.instanceId = String(session.instanceId);
    imitateStrictPage(this);
    this.dashboardEntries = toList(await this.server.fetchOrShowError("api/dashboards"));
    addEventListener("popstate", this.#openFromHistory);
    await this.openDashboard(readDashboardId());
  }

  /**
   * Opens a dashboard by its folders and name, such as "/Published/Sales+Reports/Q1". Button widgets contain
   * such paths.
   */
  async openDashboardByPath(path: string): Promise<void> {
    const readablePath = path.replaceAll("+", " ");
    const found = this.dashboardEntries.find(
      ({ folder, name }) => `/${folder}/${name}` === readablePath,
    );
    if (found) await this.openDashboard(found.id);
    else this.messages.showError("This dashboard no longer exists.");
  }

  /**
   * Called when the user goes back or forward. If a window is open, the dashboard stays, because unfinished
   * work would be lost.
   */
  readonly #openFromHistory = (): void => {
    const { dashboard, windows } = this;
    if (windows.top && dashboard) history.pushState(null, "", pageAddressOf(dashboard));
    else void this.openDashboard(readDashboardId());
  };

  /** By default, opens the first dashboard. Then the address of the page contains the dashboard's id. */
  async openDashboard(id = this.dashboardEntries[0]?.id): Promise<void> {
    if (!id) return;
    const path = `api/dashboards/${encodeURIComponent(id)}/open`;
    const request = this.server.fetchData(path, { method: "POST" });
    this.#latestRequest = request;
    const answer = Object(
      await this.loading.trackPromise(request).catch((failure: unknown) => failure),
    );
    // The user may have selected another dashboard by now.
    if (this.#latestRequest !== request) return;
    if (answer.sid) return this.showDashboard(answer);
    const refusal = this.server.handleFailure(answer);
    if (this.dashboard) this.messages.showError(refusal);
    else this.openingError = refusal;
  }

  showDashboard(answer: JsonObject): void {
    this.windows.closeAll();
    this.quickActions.close();
    this.selectedId = undefined;
    const isFirst = this.dashboard === undefined;
    this.dashboard = new Dashboard(answer, this);
    this.setEditing(this.isEditing);
    document.title = this.dashboard.name;
    const address = pageAddressOf(this.dashboard);
    if (isFirst || location.search === address) history.replaceState(null, "", address);
    else history.pushState(null, "", address);
  }

  selectWidget(id: WidgetId | undefined): void {
    this.selectedId = id;
  }

  /** Scrolls to the selected widget, and gives it the focus when the quick actions close. */
  showSelectedWidget(): void {
    const { selectedWidget } = this;
    if (!selectedWidget) return;
    this.dashboard?.scrollToWidget(selectedWidget);
    this.quickActions.setFocusAfterClose(selectedWidget.focusTitle);
  }

  /** Applies a change that a view has made to the dashboard, and scrolls to new widgets. */
  applyAndShowNewWidgets(answer: object): void {
    const { dashboard } = this;
    const previousWidgets = dashboard?.widgets;
    dashboard?.applyAnswer(answer);
    const added = dashboard?.widgets.filter((widget) => !previousWidgets?.includes(widget)) ?? [];
    const [first] = added;
    if (!first) return;
    dashboard?.scrollToWidget(first);
    this.messages.showInfo(
      added.length === 1 ? "1 widget added." : `${added.length} widgets added.`,
    );
  }

  setEditing(isEditing: boolean): void {
    this.isEditing = isEditing;
    this.dashboard?.record.apply({ currentMode: isEditing ? "edit" : "view" });
  }

  isPermissionAllowed(permission: string): boolean {
    return toObject(this.session.get("permissions"))[permission] !== false;
  }
}

function pageAddressOf({ id }: Dashboard): string {
  return `?dashboard=${encodeURIComponent(id)}`;
}

/** Returns the id of the dashboard in the address of the page. */
function readDashboardId(): string | undefined {
  return new URLSearchParams(location.search).get("dashboard") ?? undefined;
}

/** Tries to set a cookie, because browsers may claim to accept cookies even if the user has blocked them. */
function areCookiesAllowed(): boolean {
  // biome-ignore lint/suspicious/noDocumentCookie: the newer interface needs a secure connection.
  document.cookie = "orvane-asked=true; Max-Age=5";
  return document.cookie !== "";
}
