import type { Connection } from "./Connection.ts";

export const KEEP_ALIVE_INTERVAL_MS = 30_000;
const KEEP_ALIVE_TIMEOUT_MS = 10_000;
const ATTEMPTS = 4;

/** What the server said of the session: it lives, it is unknown, or nothing at all. */
export type Pulse = "alive" | "unknown" | "silent";

/** Keeps the session alive at the server and notices when it is gone. */
export class KeepAlive {
  readonly #connection: Connection;
  #running: Promise<Pulse> | undefined;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  /** Asks until the server answers, four times at most. Checks that meet share their answer. */
  checkHeartbeat(): Promise<Pulse> {
    this.#running ??= this.#ask().finally(() => {
      this.#running = undefined;
    });
    return this.#running;
  }

  async #ask(): Promise<Pulse> {
    let pulse: Pulse = "silent";
    for (let attempt = 0; attempt < ATTEMPTS && pulse === "silent"; attempt++) {
      pulse = await this.#askOnce();
    }
    return pulse;
  }

  async #askOnce(): Promise<Pulse> {
    const { baseUrl, instanceId, http } = this.#connection;
    if (baseUrl === "") return "silent";
    const answer = await http.send({
      address: `${baseUrl}/Mobile.ashx`,
      method: "POST",
      headers: { instanceId },
      body: new URLSearchParams({ testSession: "true" }),
      timeoutMs: KEEP_ALIVE_TIMEOUT_MS,
    });
    if (answer.isOk) return "alive";
    return answer.status === 403 ? "unknown" : "silent";
  }
}
