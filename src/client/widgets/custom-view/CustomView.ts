import { isObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readText } from "../../../shared/core/readers.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { withServerAddresses } from "../panes/addresses.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import { inlineScripts } from "./inlineScripts.ts";

/** A script that fails again and again would otherwise fill the log, and the user's screen. */
const MOST_ERRORS = 20;
const LONGEST_REPORT = 5000;
/** Of what the user gets to read, which has to fit a phone. */
const LONGEST_NOTICE = 300;

/** Comes first in the page, so that it hears of errors in all other scripts. */
const REPORT_ERRORS = `<script>addEventListener("error", ({ message, error }) => {
  if (message) parent.postMessage({ scriptError: { message, stack: String(error?.stack ?? "") } }, "*");
});</script>`;

/** Says in words why there is nothing to see. */
interface Notice {
  readonly text: string;
  /** The server's own words. */
  readonly isPlain: boolean;
}

/** A widget that a page of its designer draws. */
export class CustomView {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  /** The page that the errors so far came from. */
  #reported = { markup: "", count: 0 };
  /** What scripts in the page expect to be there; undefined until it has come. */
  scripts: string | undefined;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
    observeFields(this);
    void this.#loadScripts();
  }

  get notice(): Notice | undefined {
    const { customVisualizationHTML: markup, customVisualizationMessage: message } = this.#widget;
    if (message) return { text: message, isPlain: true };
    return markup
      ? undefined
      : { text: this.#host.texts.NO_CUSTOM_TEMPLATE_DEFINED, isPlain: false };
  }

  /** The designer's page, as soon as it can run. */
  get markup(): string | undefined {
    const { baseUrl } = this.#host;
    const page = withServerAddresses(this.#widget.customVisualizationHTML ?? "", baseUrl);
    return this.scripts === undefined ? undefined : [REPORT_ERRORS, this.scripts, page].join("\n");
  }

  async #loadScripts(): Promise<void> {
    this.scripts = await inlineScripts(this.#host.customViewScripts);
  }

  /** Tells the user and the log of an error in the page. All else that it sends means nothing here. */
  hear(data: unknown): void {
    const error = isObject(data) ? data.scriptError : undefined;
    const message = isObject(error) && readText(error.message);
    if (!isObject(error) || !message) return;
    const { markup = "" } = this;
    if (this.#reported.markup !== markup) this.#reported = { markup, count: 0 };
    this.#reported.count += 1;
    if (this.#reported.count > MOST_ERRORS) return;
    log.error(`${message}\n${readText(error.stack) ?? ""}\n`.slice(0, LONGEST_REPORT));
    if (this.#reported.count > 1) return;
    const { messages, texts } = this.#host;
    // The title of a mere alert is not seen, but here it tells what the message is about.
    const ok = { id: "ok", text: texts.IDS_BTN_OK_O, className: "applyBtn" };
    // Whoever wrote the page is not to speak in the client's name, with links to sign in at.
    const notice = escapeMarkup(message.slice(0, LONGEST_NOTICE));
    void messages.ask(texts.CUSTOM_VIEW_JS_ERROR, notice, [ok]);
  }
}
