import { makeAutoObservable } from "mobx";
import { Latest } from "../../shared/core/Latest.ts";
import type { HttpClient } from "./HttpClient.ts";

const THEME_TIMEOUT_MS = 10_000;

/** The style sheet by which a server recolours the client. */
export class ServerTheme {
  readonly #http: HttpClient;
  readonly #loading = new Latest();
  /** Where the style sheet in force came from. */
  #address: string | undefined;
  /** Stands in the page as long as it isn't empty. */
  css = "";

  constructor(http: HttpClient) {
    this.#http = http;
    makeAutoObservable(this, {}, { autoBind: true });
  }

  /** Puts the theme at this address in force, or none. One that is in force is not loaded again. */
  async apply(address: string | undefined): Promise<void> {
    const signal = this.#loading.next();
    if (address !== undefined && address === this.#address) return;
    this.#address = undefined;
    this.css = "";
    if (address === undefined) return;
    const answer = await this.#http.send({
      address,
      timeoutMs: THEME_TIMEOUT_MS,
      signals: [signal],
    });
    if (signal.aborted || !answer.isOk) return;
    this.#address = address;
    this.css = answer.text;
  }
}
