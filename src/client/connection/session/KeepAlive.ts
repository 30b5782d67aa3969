import { isPage } from "../../../shared/core/isPage.ts";
import type { Connection } from "../Connection.ts";

export const KEEP_ALIVE_INTERVAL_MS = 30_000;
const KEEP_ALIVE_TIMEOUT_MS = 10_000;
const ATTEMPTS = 4;

/** What the server said of the session: it lives, it is unknown, or nothing at all. */
export type Pulse = "alive" | "unknown" | "silent";

/** A run of questions, which all who need the answer share. */
interface Check {
  readonly instanceId: string;
  attempts: number;
  pulse: Promise<Pulse>;
}

/** Keeps the session alive at the server and notices when it is gone. */
export class KeepAlive {
  readonly #connection: Connection;
  #running: Check | undefined;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  /**
   * Asks until the server answers, four times at most unless told otherwise. Checks of the same session
   * that meet share their answer; what is said of the one before tells nothing of a new one. Where nobody
   * waits for it, a pause after each question leaves a busy server, or a phone between two networks, time.
   */
  async checkHeartbeat(attempts = ATTEMPTS, pauseMs = 0): Promise<Pulse> {
    const { instanceId } = this.#connection;
    if (this.#running?.instanceId === instanceId) {
      // A single question may still hang on the line that was lost. Whoever taps then wants more than that.
      this.#running.attempts = Math.max(this.#running.attempts, attempts);
      return this.#running.pulse;
    }
    const running: Check = { instanceId, attempts, pulse: Promise.resolve("silent") };
    running.pulse = this.#ask(running, pauseMs);
    this.#running = running;
    const pulse = await running.pulse;
    if (this.#running === running) this.#running = undefined;
    return pulse;
  }

  /** Asks just once, for whoever has heard from the server a moment ago. */
  async isAlive(): Promise<boolean> {
    return (await this.#askOnce()) === "alive";
  }

  async #ask(check: Check, pauseMs: number): Promise<Pulse> {
    let pulse: Pulse = "silent";
    for (let attempt = 0; attempt < check.attempts && pulse === "silent"; attempt++) {
      if (attempt > 0 && pauseMs > 0) await new Promise((resolve) => setTimeout(resolve, pauseMs));
      // Who has left meanwhile may be at another server, which is not to hear of this session.
      if (check.instanceId !== this.#connection.instanceId) break;
      pulse = await this.#askOnce();
      // Over a slow line, a long answer holds up this one. Whoever sends that is there.
      const isHeldUp = this.#connection.http.isReceiving(KEEP_ALIVE_TIMEOUT_MS);
      if (pulse === "silent" && isHeldUp) return "alive";
    }
    return pulse;
  }

  async #askOnce(): Promise<Pulse> {
    const { baseUrl, headers, http } = this.#connection;
    if (baseUrl === "") return "silent";
    const answer = await http.send({
      address: `${baseUrl}/Mobile.ashx`,
      method: "POST",
      headers,
      body: new URLSearchParams({ testSession: "true" }),
      timeoutMs: KEEP_ALIVE_TIMEOUT_MS,
      isRepeatable: true,
    });
    // The page of a host that wants a sign-in of its own says nothing of the session.
    if (answer.isOk && !isPage(answer.text)) return "alive";
    return answer.status === 403 ? "unknown" : "silent";
  }
}
