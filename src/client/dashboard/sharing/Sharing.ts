import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../Dashboard.ts";
import { makeShareLinks, type ShareLinks } from "./shareLinks.ts";
import { toStoredLayout } from "./toStoredLayout.ts";

/** The dialog fades out when it closes. After this time, it is no longer in the screenshot. */
const SCREENSHOT_DELAY_MS = 1000;
const TOAST_MS = 2000;
const CLOSE_DELAY_MS = 100;

/** The dialog for sharing the open dashboard in its current state. */
export class Sharing implements PanelPage {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly name = "sharedashboardpopup";
  readonly panel = new Panel(this);
  /** Stored after the first request, because the dashboard can't change while the dialog is open. */
  #links: ShareLinks | undefined;
  /** Set if the device could not share or copy the links. The dialog then shows them. */
  visibleLinks: ShareLinks | undefined = undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    observeFields(this);
  }

  get canTakeScreenshots(): boolean {
    return this.#app.device.screenshots !== undefined;
  }

  /**
   * Whether the web link also opens the app on devices that have it. The user then doesn't need a second link
   * for the app.
   */
  get hasLandingPage(): boolean {
    return this.#dashboard.features.hasFeature("mobileAppLandingPage");
  }

  /**
   * If the server can't create links, the button shares the name of the dashboard. If the device can't share
   * texts, the button is hidden, because a tap would copy nothing.
   */
  get showsCopyButton(): boolean {
    return this.#canCreateLinks || this.#app.device.share !== undefined;
  }

  async saveScreenshot(): Promise<void> {
    const { device, messages, texts } = this.#app;
    const name = this.#fileName;
    const isSaved = await this.#takeScreenshot(async () => {
      await device.screenshots?.save(name);
      return true;
    });
    if (isSaved) void messages.alert("", texts.DASHBOARD_SCREENSHOT_SUCCESS);
  }

  /** Copies the web link, and confirms this beside the element. */
  async copyLink(element: Element | null): Promise<void> {
    const { device, messages, texts } = this.#app;
    const { copyText } = device;
    if (!copyText || !this.#canCreateLinks) return this.#shareThroughDevice();
    const linksRequest = this.#requestLinks();
    const isCopied = await copyText(linksRequest.then((links) => links?.web));
    const links = await linksRequest;
    if (!links) return;
    if (!isCopied) return this.#showLinks(links);
    messages.showToastBeside(texts.LINK_COPIED, TOAST_MS, element);
    setTimeout(this.panel.close, CLOSE_DELAY_MS);
  }

  async shareDashboard(): Promise<void> {
    const { screenshots } = this.#app.device;
    if (!screenshots) return this.#shareThroughDevice();
    const name = this.#fileName;
    const file = await this.#takeScreenshot(() => screenshots.take(name));
    if (file) await this.#shareThroughDevice(file);
  }

  /** Without this feature, the server can't store a dashboard for others, so only its name can be shared. */
  get #canCreateLinks(): boolean {
    return this.#dashboard.features.hasFeature("canShareDashboardAsFile");
  }

  get #fileName(): string {
    return this.#dashboard.title.replace(/[\\/:*?"<>|]/g, " ").trim();
  }

  async #takeScreenshot<Picture>(take: () => Promise<Picture>): Promise<Picture | undefined> {
    const { messages, texts } = this.#app;
    this.panel.close();
    await new Promise((resolve) => setTimeout(resolve, SCREENSHOT_DELAY_MS));
    if (this.#dashboard.closed.aborted) return undefined;
    try {
      return await take();
    } catch {
      void messages.alert("", texts.DASHBOARD_SCREENSHOT_FAILURE);
      return undefined;
    }
  }

  async #shareThroughDevice(file?: File): Promise<void> {
    const { device, texts } = this.#app;
    const subject = format(texts.REVIEW_THIS_DASHBOARD, this.#dashboard.title);
    const links = this.#canCreateLinks ? await this.#requestLinks() : undefined;
    if (this.#canCreateLinks && !links) return;
    const isShared = await device.share?.({
      subject,
      text: links ? this.#formatLinks(links) : "",
      file,
    });
    if (links && !isShared) this.#showLinks(links);
    else this.panel.close();
  }

  #formatLinks({ mobile, web }: ShareLinks): string {
    const { MOBILE_LINK, WEB_LINK } = this.#app.texts;
    return this.hasLandingPage ? web : `${MOBILE_LINK}\n${mobile}\n\n${WEB_LINK}\n${web}`;
  }

  #showLinks(links: ShareLinks): void {
    this.visibleLinks = links;
    // Open the dialog again, because it was closed for the screenshot.
    this.panel.isOpen = true;
  }

  async #requestLinks(): Promise<ShareLinks | undefined> {
    if (this.#links) return this.#links;
    const { connection, messages } = this.#app;
    const { features } = this.#dashboard;
    const layout = JSON.stringify(toStoredLayout(this.#dashboard));
    const answer = await this.#dashboard.saveOrShare<{ readonly message?: string }>({
      action: "share",
      layout,
    });
    if (!answer.ok) {
      connection.showFailure(answer);
      return undefined;
    }
    const key = answer.data?.message;
    if (!key) {
      void messages.alert("", connection.findErrorMessage(answer.data ?? {}));
      return undefined;
    }
    this.#links = makeShareLinks(connection.baseUrl, key, features);
    return this.#links;
  }
}
