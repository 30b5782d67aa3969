import { toUrl } from "../../../shared/core/links.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { buildViewerAddress } from "../../connection/addresses.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import { createTapStep } from "./buttonSteps.ts";

/** A widget that consists of one large button. The designer chooses its action and its look. */
export class ButtonWidget {
  readonly #widget: Widget;
  readonly #host: WidgetHost;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
    observeFields(this);
  }

  /** Whether the button's filters or dates are applied. Undefined for a button that opens something. */
  get isPressed(): boolean | undefined {
    return createTapStep(this.#widget) && this.#widget.properties?.filtersAreApplied === true;
  }

  /** Offline, only buttons for web addresses can be used. */
  get isDisabled(): boolean {
    const { actionType } = this.#widget.properties ?? {};
    const { isOffline, isReadOnly } = this.#host;
    return this.isPressed === undefined ? isOffline && actionType === "dashboard" : isReadOnly;
  }

  async performButtonAction(): Promise<void> {
    const { baseUrl, features, openDashboard, openExternalPage, update } = this.#host;
    const { navigationUrl, properties = {} } = this.#widget;
    const tapStep = createTapStep(this.#widget);
    if (tapStep) {
      await update(this.#widget, { downLevel: tapStep, affectsOtherWidgets: true });
    } else if (properties.actionType !== "dashboard") {
      // As on the server's own pages, the address may be relative to the server. If it begins with "www.", it
      // only lacks the protocol.
      const urlText = navigationUrl.trim().replace(/^(?=www\.)/i, "http://");
      const address = urlText && toUrl(urlText, `${baseUrl}/`)?.href;
      if (address) openExternalPage(address);
    } else if (properties.dashboardPath) {
      openDashboard(buildViewerAddress(baseUrl, navigationUrl, features));
    } else
      openExternalPage(buildViewerAddress(baseUrl, this.#addDataSetName(navigationUrl), features));
  }

  /** Adds the name of the current data set to the link, because the server's web page needs it. */
  #addDataSetName(link: string): string {
    const query = new URLSearchParams(link);
    if (!query.get("ds")) query.set("ds", this.#host.user.dataSetName);
    return String(query);
  }
}
