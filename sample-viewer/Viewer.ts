import type { HostApi, WidgetId } from "../src/embedded/host/HostApi.ts";
import type { EmbeddedTexts } from "../src/embedded/text/embeddedTexts.ts";
import { isObject, type JsonObject, toList, toObject } from "../src/shared/core/json.ts";
import { observeFields } from "../src/shared/core/observeFields.ts";
import { Dashboard } from "./dashboard/Dashboard.ts";
import { Loading } from "./dashboard/Loading.ts";
import { ViewerRecord } from "./dashboard/ViewerRecord.ts";
import type { ViewerWidget } from "./dashboard/ViewerWidget.ts";
import { MessageList } from "./messages/MessageList.ts";
import { QuickActionLine } from "./quick-actions/QuickActionLine.ts";
import { Server } from "./Server.ts";
import { HostObject } from "./services/HostObject.ts";
import { ViewerEvents } from "./services/ViewerEvents.ts";
import { actStrictly } from "./strict/actStrictly.ts";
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
  readonly quickActions = new QuickActionLine();
  /** Shows a loading mask over the whole dashboard. */
  readonly loading = new Loading();
  readonly server = new Server(this.messages);
  readonly hostApi: HostApi = new HostObject(this);
  /** What the server has sent at the start, such as the user's name and permissions. */
  session = new ViewerRecord({});
  entries: readonly DashboardEntry[] = [];
  dashboard: Dashboard | undefined;
  chosenId: WidgetId | undefined;
  chosenImage: string | undefined;
  isEditing = false;
  /** Set by views that have no window, such as the quick actions, to block the rest of the page. */
  isMasked = false;
  /** The reason why no dashboard could be opened. */
  refusal: string | undefined;
  #opening: Promise<unknown> | undefined;

  constructor(texts: EmbeddedTexts) {
    this.texts = texts;
    observeFields(this);
  }

  get chosen(): ViewerWidget | undefined {
    return this.dashboard?.findWidget(this.chosenId);
  }

  async start(): Promise<void> {
    // The server identifies the user by a cookie. Without cookies, the sign-in would only lead back to this
    // page.
    if (!takesCookies()) {
      this.refusal = "Your browser blocks cookies, so you can't sign in. Allow them, then reload.";
      return;
    }
    const session = await this.server.ask("api/session");
    if (!isObject(session)) return;
    this.session = new ViewerRecord(session);
    this.server.instanceId = String(session.instanceId);
    actStrictly(this);
    this.entries = toList(await this.server.ask("api/dashboards"));
    addEventListener("popstate", this.#goBack);
    await this.openDashboard(readAddress());
  }

  /**
   * Opens a dashboard by its folders and name, such as "/Published/Sales+Reports/Q1". Button widgets contain
   * such paths.
   */
  async openByPath(path: string): Promise<void> {
    const wanted = path.replaceAll("+", " ");
    const found = this.entries.find(({ folder, name }) => `/${folder}/${name}` === wanted);
    if (found) await this.openDashboard(found.id);
    else this.messages.fail("This dashboard no longer exists.");
  }

  /**
   * Called when the user goes back or forward. If a window is open, the dashboard stays, because unfinished
   * work would be lost.
   */
  readonly #goBack = (): void => {
    const { dashboard, windows } = this;
    if (windows.top && dashboard) history.pushState(null, "", addressOf(dashboard));
    else void this.openDashboard(readAddress());
  };

  /** By default, opens the first dashboard. Then the address of the page contains the dashboard's id. */
  async openDashboard(id = this.entries[0]?.id): Promise<void> {
    if (!id) return;
    const path = `api/dashboards/${encodeURIComponent(id)}/open`;
    const asked = this.server.send(path, { method: "POST" });
    this.#opening = asked;
    const answer = Object(await this.loading.until(asked).catch((failure: unknown) => failure));
    // The user may have selected another dashboard by now.
    if (this.#opening !== asked) return;
    if (answer.sid) return this.showDashboard(answer);
    const refusal = this.server.explain(answer);
    if (this.dashboard) this.messages.fail(refusal);
    else this.refusal = refusal;
  }

  showDashboard(answer: JsonObject): void {
    this.windows.closeAll();
    this.quickActions.close();
    this.chosenId = undefined;
    const isFirst = this.dashboard === undefined;
    this.dashboard = new Dashboard(answer, this);
    this.setEditing(this.isEditing);
    document.title = this.dashboard.name;
    const address = addressOf(this.dashboard);
    if (isFirst || location.search === address) history.replaceState(null, "", address);
    else history.pushState(null, "", address);
  }

  choose(id: WidgetId | undefined): void {
    this.chosenId = id;
  }

  /** Scrolls to the selected widget, and gives it the focus when the quick actions close. */
  goToChosen(): void {
    const { chosen } = this;
    if (!chosen) return;
    this.dashboard?.reveal(chosen);
    this.quickActions.leadTo(chosen.focusTitle);
  }

  /** Applies a change that a view has made to the dashboard, and scrolls to new widgets. */
  takeContext(answer: object): void {
    const { dashboard } = this;
    const before = dashboard?.widgets;
    dashboard?.apply(answer);
    const added = dashboard?.widgets.filter((widget) => !before?.includes(widget)) ?? [];
    const [first] = added;
    if (!first) return;
    dashboard?.reveal(first);
    this.messages.tell(added.length === 1 ? "1 widget added." : `${added.length} widgets added.`);
  }

  setEditing(isEditing: boolean): void {
    this.isEditing = isEditing;
    this.dashboard?.record.apply({ currentMode: isEditing ? "edit" : "view" });
  }

  isAllowed(right: string): boolean {
    return toObject(this.session.get("permissions"))[right] !== false;
  }
}

function addressOf({ id }: Dashboard): string {
  return `?dashboard=${encodeURIComponent(id)}`;
}

/** Returns the id of the dashboard in the address of the page. */
function readAddress(): string | undefined {
  return new URLSearchParams(location.search).get("dashboard") ?? undefined;
}

/** Tries to set a cookie, because browsers may claim to accept cookies even if the user has blocked them. */
function takesCookies(): boolean {
  // biome-ignore lint/suspicious/noDocumentCookie: the newer interface needs a secure connection.
  document.cookie = "orvane-asked=true; Max-Age=5";
  return document.cookie !== "";
}
