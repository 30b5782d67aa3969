import { toUrl } from "../../shared/core/links.ts";
import type { Connection } from "./Connection.ts";

const TIMEOUT_MS = 10_000;

/** The pages of help: the organisation's own, or those that lie beside the server. */
export class HelpSite {
  readonly #connection: Connection;
  readonly #own: string;
  /** There is one, and it answers. */
  isThere = false;

  /** `own` is empty where each server has one. */
  constructor(connection: Connection, own: string) {
    this.#connection = connection;
    this.#own = own;
  }

  get address(): string {
    const site = this.#own || `${this.#connection.baseUrl}/help`;
    return `${site.replace(/\/$/, "")}/`;
  }

  async find(signal: AbortSignal): Promise<void> {
    this.isThere = false;
    const answers = await this.answers(signal);
    if (!signal.aborted) this.isThere = answers;
  }

  async answers(signal: AbortSignal): Promise<boolean> {
    const address = `${this.address}index.html`;
    const request = { address, timeoutMs: TIMEOUT_MS, signals: [signal] };
    const { isOk, ledTo = address } = await this.#connection.http.send(request);
    // Many servers lead to their sign-in from whatever isn't there.
    return isOk && toUrl(ledTo)?.pathname.startsWith(new URL(this.address).pathname) === true;
  }
}
