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

  /** Has the grid worked out anew under changed parameters, which a failure takes back. */
  async askAnew(changes: JsonObject, fields: RequestFields = {}): Promise<JsonObject | undefined> {
    if (this.isWaiting) return undefined;
    const restore = this.#change(changes);
    const answer = await this.ask({ includeFilters: false, ...fields });
    if (!answer) restore();
    return answer;
  }

  #change(changes: JsonObject): () => void {
    const { parameters } = this.#host;
    const { id } = this.#widget;
    const before = Object.keys(changes).map(
      (name) => [name, parameters.getWidgetParameter(id, name)] as const,
    );
    const write = (entries: readonly (readonly [string, unknown])[]) => {
      for (const [name, value] of entries) parameters.updateWidgetParameter(id, name, value);
    };
    write(Object.entries(changes));
    return () => write(before);
  }
}
