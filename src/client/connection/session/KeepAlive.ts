import { isHtmlPage } from "../../../shared/core/isHtmlPage.ts";
import type { Connection } from "../Connection.ts";

export const KEEP_ALIVE_INTERVAL_MS = 30_000;
const KEEP_ALIVE_TIMEOUT_MS = 10_000;
const ATTEMPTS = 4;

/** The server's answer about the session. "silent" means that there was none. */
export type Pulse = "alive" | "unknown" | "silent";

/** A series of attempts, shared by all callers that need the answer. */
interface Check {
  readonly instanceId: string;
  attempts: number;
  pulse: Promise<Pulse>;
}

/** Keeps the session alive at the server, and notices when it is lost. */
export class KeepAlive {
  readonly #connection: Connection;
  #running: Check | undefined;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  /**
   * Asks until the server answers, by default up to four times. Simultaneous checks of the same session share
   * their result. If no user is waiting, add a pause between the attempts: a busy server or a phone that
   * changes networks needs the time.
   */
  async checkHeartbeat(attempts = ATTEMPTS, pauseMs = 0): Promise<Pulse> {
    const { instanceId } = this.#connection;
    if (this.#running?.instanceId === instanceId) {
      // The running check may be a single attempt on a lost connection. A user who is waiting needs more of
      // them.
      this.#running.attempts = Math.max(this.#running.attempts, attempts);
      return this.#running.pulse;
    }
    const running: Check = { instanceId, attempts, pulse: Promise.resolve("silent") };
    running.pulse = this.#checkRepeatedly(running, pauseMs);
    this.#running = running;
    const pulse = await running.pulse;
    if (this.#running === running) this.#running = undefined;
    return pulse;
  }

  /** Asks only once, for callers that have just heard from the server. */
  async isSessionAlive(): Promise<boolean> {
    return (await this.#checkOnce()) === "alive";
  }

  async #checkRepeatedly(check: Check, pauseMs: number): Promise<Pulse> {
    let pulse: Pulse = "silent";
    for (let attempt = 0; attempt < check.attempts && pulse === "silent"; attempt++) {
      if (attempt > 0 && pauseMs > 0) await new Promise((resolve) => setTimeout(resolve, pauseMs));
      // The user may have switched to another server, which must not get this session id.
      if (check.instanceId !== this.#connection.instanceId) break;
      pulse = await this.#checkOnce();
      // On a slow connection, a long response delays this one. If it is still arriving, the server is there.
      const isHeldUp = this.#connection.http.hasReceivedWithin(KEEP_ALIVE_TIMEOUT_MS);
      if (pulse === "silent" && isHeldUp) return "alive";
    }
    return pulse;
  }

  async #checkOnce(): Promise<Pulse> {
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
    // A host that requires a sign-in of its own sends a page, which says nothing about the session.
    if (answer.isOk && !isHtmlPage(answer.text)) return "alive";
    return answer.status === 403 ? "unknown" : "silent";
  }
}
