import { toUrl } from "../../shared/core/links.ts";
import type { Connection } from "./Connection.ts";

const TIMEOUT_MS = 10_000;

/** The help pages: the organisation's own site, or that of the server. */
export class HelpSite {
  readonly #connection: Connection;
  readonly #customAddress: string;
  isAvailable = false;

  /** `customAddress` is empty if the organisation has no help site of its own. */
  constructor(connection: Connection, customAddress: string) {
    this.#connection = connection;
    this.#customAddress = customAddress;
  }

  get address(): string {
    const site = this.#customAddress || `${this.#connection.baseUrl}/help`;
    return `${site.replace(/\/$/, "")}/`;
  }

  async updateAvailability(signal: AbortSignal): Promise<void> {
    this.isAvailable = false;
    const isReachable = await this.isReachable(signal);
    if (!signal.aborted) this.isAvailable = isReachable;
  }

  async isReachable(signal: AbortSignal): Promise<boolean> {
    const address = `${this.address}index.html`;
    const request = { address, timeoutMs: TIMEOUT_MS, signals: [signal] };
    const { isOk, redirectedTo = address } = await this.#connection.http.send(request);
    // Many servers without help pages redirect to their sign-in page. That doesn't count as an answer.
    return (
      isOk && toUrl(redirectedTo)?.pathname.startsWith(new URL(this.address).pathname) === true
    );
  }
}
