import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost, WidgetUpdate } from "../widgets/WidgetHost.ts";

/**
 * Sends the requests of a grid, one at a time. Further ones are ignored until the answer arrives, so that a
 * second tap doesn't repeat a request.
 */
export class GridRequests {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  isWaiting = false;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
  }

  async send(update: WidgetUpdate): Promise<boolean> {
    if (this.isWaiting) return false;
    this.isWaiting = true;
    const isDone = await this.#host.update(this.#widget, update);
    this.isWaiting = false;
    return isDone;
  }
}
