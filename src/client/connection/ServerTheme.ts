import { isHtmlPage } from "../../shared/core/isHtmlPage.ts";
import { parseJson, toObject } from "../../shared/core/json.ts";
import { LatestRequest } from "../../shared/core/LatestRequest.ts";
import { toUrl } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { TextStorage } from "../../shared/core/RecordStore.ts";
import { waitAtMost } from "../../shared/core/withTimeout.ts";
import { saveText } from "../device/saveText.ts";
import type { HttpClient } from "./HttpClient.ts";

declare global {
  /**
   * Set by the HTML page of a branded build: an organisation's own build, which keeps its own design instead
   * of the server's.
   */
  var USE_CUSTOM_THEME: boolean | undefined;
}

const THEME_TIMEOUT_MS = 10_000;
/** After this time, the page no longer waits for the style sheet, which may still arrive. */
const MAX_WAIT_MS = 4000;
/** The style sheet of a branded build, relative to the client's page. */
const BRANDING = "resources/css/branding";
/** The storage key of the last style sheet and its address. */
const STORAGE_KEY = "serverStyles";

/** Recolours the client with the server's style sheet, or with that of a branded build. */
export class ServerTheme {
  readonly #http: HttpClient;
  readonly #brandingAddress: string;
  readonly #storage: TextStorage;
  readonly #loading = new LatestRequest();
  /** The address of the current style sheet, so that it is not loaded again. */
  #address: string | undefined;
  #loaded = Promise.resolve();
  /** The rules of the style sheet. Empty if there is none. */
  css = "";

  constructor(http: HttpClient, pageAddress: string, storage: TextStorage) {
    this.#http = http;
    this.#storage = storage;
    this.#brandingAddress = new URL(BRANDING, pageAddress).href;
    observeFields(this);
  }

  /**
   * Applies the style sheet at this address, or none. Settles when it has arrived or takes too long, and at
   * once if there is a stored copy.
   */
  async apply(styleSheetAddress: string | undefined): Promise<void> {
    const address = globalThis.USE_CUSTOM_THEME ? this.#brandingAddress : styleSheetAddress;
    if (address === undefined || address !== this.#address)
      this.#loaded = this.#loadStyleSheet(address);
    if (this.css === "") await waitAtMost(MAX_WAIT_MS, this.#loaded);
  }

  async #loadStyleSheet(address: string | undefined): Promise<void> {
    const signal = this.#loading.nextSignal();
    this.#address = address;
    if (address === undefined) {
      this.css = "";
      return;
    }
    // Use the stored copy until the new one arrives. Otherwise, the colours would change while the user looks
    // at the page.
    const stored = toObject(parseJson(this.#storage.getItem(STORAGE_KEY) ?? ""));
    this.css = stored.address === address ? String(stored.css) : "";
    const answer = await this.#http.send({
      address,
      isCacheable: true,
      timeoutMs: THEME_TIMEOUT_MS,
      signals: [signal],
    });
    if (signal.aborted) return;
    // The server may have sent an error page instead of the style sheet.
    const isStyleSheet = answer.isOk && !isHtmlPage(answer.text);
    if (!isStyleSheet) this.#address = undefined;
    // Only the status 404 means that there is no style sheet. After any other failure, keep the stored copy.
    if (!isStyleSheet && answer.status !== 404) return;
    this.css = isStyleSheet ? makeUrlsAbsolute(answer.text, address) : "";
    // Store an empty text if there is no style sheet. Otherwise, the next start would show the old colours
    // again.
    saveText(this.#storage, STORAGE_KEY, JSON.stringify({ address, css: this.css }));
  }
}

/** Makes relative addresses absolute. In the client's page, they would refer to the client's own host. */
function makeUrlsAbsolute(css: string, base: string): string {
  return css.replace(
    /(?<=url\(\s*["']?|@import\s+["'])(?![a-z][a-z\d+.-]*:|[#\s"'])[^"')]+/gi,
    (address) => toUrl(address, base)?.href ?? address,
  );
}
