import { within } from "../../shared/core/inTime.ts";
import { isPage } from "../../shared/core/isPage.ts";
import { parseJson, toObject } from "../../shared/core/json.ts";
import { Latest } from "../../shared/core/Latest.ts";
import { toUrl } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { TextStorage } from "../../shared/core/Shelf.ts";
import { keepText } from "../device/keepText.ts";
import type { HttpClient } from "./HttpClient.ts";

declare global {
  /** Set by the page of a branded build: it keeps its own look, whatever the server's is. */
  var USE_CUSTOM_THEME: boolean | undefined;
}

const THEME_TIMEOUT_MS = 10_000;
/** It may still come later, but nobody waits for colours any longer. */
const PATIENCE_MS = 4000;
/** The look of a branded build, seen from the client's page. */
const BRANDING = "resources/css/branding";
/** Under this name, the device keeps the sheet that has come last, and its address. */
const SHEET = "serverStyles";

/** The style sheet by which a server, or a branded build, recolours the client. */
export class ServerTheme {
  readonly #http: HttpClient;
  readonly #branding: string;
  readonly #texts: TextStorage;
  readonly #loading = new Latest();
  /** Where the style sheet comes from that is in force or on its way. It is not loaded again. */
  #address: string | undefined;
  #loaded = Promise.resolve();
  /** Stands in the page as long as it isn't empty. */
  css = "";

  constructor(http: HttpClient, pageAddress: string, texts: TextStorage) {
    this.#http = http;
    this.#texts = texts;
    this.#branding = new URL(BRANDING, pageAddress).href;
    observeFields(this);
  }

  /**
   * Puts the theme at this address in force, or none. Settles when it has come, or takes too long. Nobody
   * waits for one that is there from last time.
   */
  async apply(serverAddress: string | undefined): Promise<void> {
    const address = globalThis.USE_CUSTOM_THEME ? this.#branding : serverAddress;
    if (address === undefined || address !== this.#address) this.#loaded = this.#load(address);
    if (this.css === "") await within(PATIENCE_MS, this.#loaded);
  }

  async #load(address: string | undefined): Promise<void> {
    const signal = this.#loading.next();
    this.#address = address;
    if (address === undefined) {
      this.css = "";
      return;
    }
    // As it was last time until it has come, or the page would change its colours under its user.
    const kept = toObject(parseJson(this.#texts.getItem(SHEET) ?? ""));
    this.css = kept.address === address ? String(kept.css) : "";
    const answer = await this.#http.send({
      address,
      isFile: true,
      timeoutMs: THEME_TIMEOUT_MS,
      signals: [signal],
    });
    if (signal.aborted) return;
    // The styles of an error page would be in force, too.
    const isSheet = answer.isOk && !isPage(answer.text);
    if (!isSheet) this.#address = undefined;
    // A server that is busy, or a host that wants a sign-in first, says nothing of the server's styles.
    if (!isSheet && answer.status !== 404) return;
    this.css = isSheet ? completeAddresses(answer.text, address) : "";
    // One that is gone must not come back at each start, until the server has answered.
    keepText(this.#texts, SHEET, JSON.stringify({ address, css: this.css }));
  }
}

/** In the client's page, they would be looked for at the client's own server. */
function completeAddresses(css: string, base: string): string {
  return css.replace(
    /(?<=url\(\s*["']?|@import\s+["'])(?![a-z][a-z\d+.-]*:|[#\s"'])[^"')]+/gi,
    (address) => toUrl(address, base)?.href ?? address,
  );
}
