import { toUrl } from "../../shared/core/links.ts";
import type { Connection } from "./Connection.ts";

const TIMEOUT_MS = 10_000;

/** The help pages: the organisation's own site, or that of the server. */
export class HelpSite {
  readonly #connection: Connection;
  readonly #own: string;
  isThere = false;

  /** `own` is empty if the server's site is used. */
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
    // Many servers redirect missing pages to their sign-in page.
    return isOk && toUrl(ledTo)?.pathname.startsWith(new URL(this.address).pathname) === true;
  }
}
