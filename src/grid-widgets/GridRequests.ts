import type { RequestFields } from "../connection/Connection.ts";
import type { JsonObject, Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";

/** What a grid asks of the server: one thing at a time, or a second tap would ask it again. */
export class GridRequests {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  isWaiting = false;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
  }

  async ask(fields: RequestFields): Promise<JsonObject | undefined> {
    if (this.isWaiting) return undefined;
    this.isWaiting = true;
    const answer = await this.#host.request(this.#widget, fields);
    this.isWaiting = false;
    return answer;
  }
}
