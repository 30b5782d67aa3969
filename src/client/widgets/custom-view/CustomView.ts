import { isObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readText } from "../../../shared/core/readers.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { withServerAddresses } from "../panes/addresses.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import { inlineScripts } from "./inlineScripts.ts";

/** A script that keeps failing would otherwise flood the log. */
const MAX_ERRORS = 20;
const MAX_REPORT_LENGTH = 5000;
/** The longest error message for the user, which has to fit on a phone. */
const MAX_NOTICE_LENGTH = 300;

/** Comes first in the page, so that it catches the errors of all other scripts. */
const ERROR_REPORTER_SCRIPT = `<script>addEventListener("error", ({ message, error }) => {
  if (message) parent.postMessage({ scriptError: { message, stack: String(error?.stack ?? "") } }, "*");
});</script>`;

/** Explains why there is nothing to see. */
interface Notice {
  readonly text: string;
  /** The text comes from the server. */
  readonly isPlain: boolean;
}

/** A widget that is drawn by a page of its designer. */
export class CustomView {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  /** The page whose errors were counted, and their number. */
  #reported = { markup: "", count: 0 };
  /** The scripts that the page expects. Undefined until they have loaded. */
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

  /** The designer's page. Undefined until it can run. */
  get markup(): string | undefined {
    const { baseUrl } = this.#host;
    const page = withServerAddresses(this.#widget.customVisualizationHTML ?? "", baseUrl);
    return this.scripts === undefined
      ? undefined
      : [ERROR_REPORTER_SCRIPT, this.scripts, page].join("\n");
  }

  async #loadScripts(): Promise<void> {
    this.scripts = await inlineScripts(this.#host.customViewScripts);
  }

  /** Reports an error in the page to the user and the log. All other messages of the page are ignored. */
  handleMessage(data: unknown): void {
    const error = isObject(data) ? data.scriptError : undefined;
    const message = isObject(error) && readText(error.message);
    if (!isObject(error) || !message) return;
    const { markup = "" } = this;
    if (this.#reported.markup !== markup) this.#reported = { markup, count: 0 };
    this.#reported.count += 1;
    if (this.#reported.count > MAX_ERRORS) return;
    log.error(`${message}\n${readText(error.stack) ?? ""}\n`.slice(0, MAX_REPORT_LENGTH));
    if (this.#reported.count > 1) return;
    const { messages, texts } = this.#host;
    // `alert` doesn't show its title, which is needed here to explain the message.
    const ok = { id: "ok", text: texts.IDS_BTN_OK_O, className: "applyBtn" };
    // Escaped, so that the page can't show links in a message of the client, such as one to a false sign-in.
    const notice = escapeMarkup(message.slice(0, MAX_NOTICE_LENGTH));
    void messages.ask(texts.CUSTOM_VIEW_JS_ERROR, notice, [ok]);
  }
}
