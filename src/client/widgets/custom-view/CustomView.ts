import { isObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readText } from "../../../shared/core/readers.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { makeAddressesAbsolute } from "../panes/addresses.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import { loadScriptElements } from "./loadScriptElements.ts";

/** Further errors of the same page are not logged. Otherwise, the log would contain nothing else. */
const MAX_ERRORS = 20;
const MAX_REPORT_LENGTH = 5000;
/** In letters, so that the message fits on a phone. */
const MAX_NOTICE_LENGTH = 300;

/** Must be the first script in the page. Otherwise, it would miss the errors of earlier ones. */
const ERROR_REPORTER_SCRIPT = `<script>addEventListener("error", ({ message, error }) => {
  if (message) parent.postMessage({ scriptError: { message, stack: String(error?.stack ?? "") } }, "*");
});</script>`;

/** A text in place of the page, which explains why there is none. */
interface Notice {
  readonly text: string;
  readonly isFromServer: boolean;
}

/** The content of a widget that the designer draws with a web page. */
export class CustomView {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  /** The page whose errors are counted, and their number so far. */
  #reportedErrors = { markup: "", count: 0 };
  /** The script elements that the designer's page needs. Undefined until they have loaded. */
  scriptElements: string | undefined;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
    observeFields(this);
    void this.#loadScripts();
  }

  get notice(): Notice | undefined {
    const { customVisualizationHTML: markup, customVisualizationMessage: message } = this.#widget;
    if (message) return { text: message, isFromServer: true };
    return markup
      ? undefined
      : { text: this.#host.texts.NO_CUSTOM_TEMPLATE_DEFINED, isFromServer: false };
  }

  /** The whole page with its scripts. Undefined until the scripts have loaded. */
  get markup(): string | undefined {
    const { baseUrl } = this.#host;
    const page = makeAddressesAbsolute(this.#widget.customVisualizationHTML ?? "", baseUrl);
    return this.scriptElements === undefined
      ? undefined
      : [ERROR_REPORTER_SCRIPT, this.scriptElements, page].join("\n");
  }

  async #loadScripts(): Promise<void> {
    this.scriptElements = await loadScriptElements(this.#host.customViewScripts);
  }

  /**
   * Call with each message from the page. Errors are logged, and the first one is also shown to the user.
   * Other messages are ignored.
   */
  reportPageError(data: unknown): void {
    const error = isObject(data) ? data.scriptError : undefined;
    const message = isObject(error) && readText(error.message);
    if (!isObject(error) || !message) return;
    const { markup = "" } = this;
    if (this.#reportedErrors.markup !== markup) this.#reportedErrors = { markup, count: 0 };
    this.#reportedErrors.count += 1;
    if (this.#reportedErrors.count > MAX_ERRORS) return;
    log.error(`${message}\n${readText(error.stack) ?? ""}\n`.slice(0, MAX_REPORT_LENGTH));
    if (this.#reportedErrors.count > 1) return;
    const { messages, texts } = this.#host;
    // The user needs the title to understand the message, but `messages.alert` doesn't show it. So use
    // `messages.ask` with an OK button.
    const ok = { id: "ok", text: texts.IDS_BTN_OK_O, className: "applyBtn" };
    // Escape the page's text. Otherwise, the message could contain links, for example to a fake sign-in page.
    const notice = escapeMarkup(message.slice(0, MAX_NOTICE_LENGTH));
    void messages.ask(texts.CUSTOM_VIEW_JS_ERROR, notice, [ok]);
  }
}
