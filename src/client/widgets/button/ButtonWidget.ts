import { toUrl } from "../../../shared/core/links.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { viewerAddress } from "../../connection/addresses.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import { pressOf } from "./buttonSteps.ts";

/** A widget that is one large button. What it does and how it looks is its designer's choice. */
export class ButtonWidget {
  readonly #widget: Widget;
  readonly #host: WidgetHost;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
    observeFields(this);
  }

  /** What it carries is in force; undefined for one that only leads elsewhere. */
  get isPressed(): boolean | undefined {
    return pressOf(this.#widget) && this.#widget.properties?.filtersAreApplied === true;
  }

  /** Without the server only an address of the web is left to go to. */
  get isDisabled(): boolean {
    const { actionType } = this.#widget.properties ?? {};
    const { isOffline, isReadOnly } = this.#host;
    return this.isPressed === undefined ? isOffline && actionType === "dashboard" : isReadOnly;
  }

  async performButtonAction(): Promise<void> {
    const { baseUrl, features, openDashboard, openPage, update } = this.#host;
    const { navigationUrl, properties = {} } = this.#widget;
    const press = pressOf(this.#widget);
    if (press) {
      // It is about all widgets, so the request names none.
      await update(this.#widget, { downLevel: press, fields: { widgetId: undefined } });
    } else if (properties.actionType !== "dashboard") {
      // One that names no server leads to this one, as on the server's own page.
      const written = navigationUrl.trim().replace(/^(?=www\.)/i, "http://");
      const address = written && toUrl(written, `${baseUrl}/`)?.href;
      if (address) openPage(address);
    } else if (properties.dashboardPath) {
      openDashboard(viewerAddress(baseUrl, navigationUrl, features));
    } else openPage(viewerAddress(baseUrl, this.#namingDataSet(navigationUrl), features));
  }

  /** A browser does not know in which data set the user is. */
  #namingDataSet(link: string): string {
    const query = new URLSearchParams(link);
    if (!query.get("ds")) query.set("ds", this.#host.user.dataSetName);
    return String(query);
  }
}
