import { isPage } from "../../../shared/core/isPage.ts";
import type { Connection } from "../Connection.ts";

export const KEEP_ALIVE_INTERVAL_MS = 30_000;
const KEEP_ALIVE_TIMEOUT_MS = 10_000;
const ATTEMPTS = 4;

/** What the server said of the session: it lives, it is unknown, or nothing at all. */
export type Pulse = "alive" | "unknown" | "silent";

/** Keeps the session alive at the server and notices when it is gone. */
export class KeepAlive {
  readonly #connection: Connection;
  #running: { readonly instanceId: string; readonly pulse: Promise<Pulse> } | undefined;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  /**
   * Asks until the server answers, four times at most unless told otherwise. Checks of the same session
   * that meet share their answer; what is said of the one before tells nothing of a new one.
   */
  async checkHeartbeat(attempts = ATTEMPTS): Promise<Pulse> {
    const { instanceId } = this.#connection;
    if (this.#running?.instanceId === instanceId) return this.#running.pulse;
    const running = { instanceId, pulse: this.#ask(instanceId, attempts) };
    this.#running = running;
    const pulse = await running.pulse;
    if (this.#running === running) this.#running = undefined;
    return pulse;
  }

  /** Asks just once, for whoever has heard from the server a moment ago. */
  async isAlive(): Promise<boolean> {
    return (await this.#askOnce(this.#connection.instanceId)) === "alive";
  }

  async #ask(instanceId: string, attempts: number): Promise<Pulse> {
    let pulse: Pulse = "silent";
    for (let attempt = 0; attempt < attempts && pulse === "silent"; attempt++) {
      pulse = await this.#askOnce(instanceId);
    }
    return pulse;
  }

  async #askOnce(instanceId: string): Promise<Pulse> {
    const { baseUrl, http } = this.#connection;
    if (baseUrl === "") return "silent";
    const answer = await http.send({
      address: `${baseUrl}/Mobile.ashx`,
      method: "POST",
      headers: { instanceId },
      body: new URLSearchParams({ testSession: "true" }),
      timeoutMs: KEEP_ALIVE_TIMEOUT_MS,
      isRepeatable: true,
    });
    // The page of a host that wants a sign-in of its own says nothing of the session.
    if (answer.isOk && !isPage(answer.text)) return "alive";
    return answer.status === 403 ? "unknown" : "silent";
  }
}
