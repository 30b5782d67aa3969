import { isHtmlPage } from "../../../shared/core/isHtmlPage.ts";
import type { Connection } from "../Connection.ts";

export const KEEP_ALIVE_INTERVAL_MS = 30_000;
const KEEP_ALIVE_TIMEOUT_MS = 10_000;
const ATTEMPTS = 4;

/** "unknown": the server doesn't know the session. "silent": there was no answer. */
export type HeartbeatResult = "alive" | "unknown" | "silent";

/**
 * A running check of the session, which makes several attempts to get an answer. Simultaneous callers share
 * it.
 */
interface HeartbeatCheck {
  readonly instanceId: string;
  attempts: number;
  result: Promise<HeartbeatResult>;
}

/** Keeps the session alive at the server, and notices when it is lost. */
export class KeepAlive {
  readonly #connection: Connection;
  #runningCheck: HeartbeatCheck | undefined;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  /**
   * Asks the server about the session until there is an answer, but only `attempts` times. Simultaneous calls
   * share their attempts. If no user is waiting, set `pauseMs`, because a busy server or a phone that changes
   * networks needs the time.
   */
  async checkHeartbeat(attempts = ATTEMPTS, pauseMs = 0): Promise<HeartbeatResult> {
    const { instanceId } = this.#connection;
    if (this.#runningCheck?.instanceId === instanceId) {
      // The running check may make only one attempt. This caller may need more, because a user is waiting.
      this.#runningCheck.attempts = Math.max(this.#runningCheck.attempts, attempts);
      return this.#runningCheck.result;
    }
    const check: HeartbeatCheck = { instanceId, attempts, result: Promise.resolve("silent") };
    check.result = this.#checkRepeatedly(check, pauseMs);
    this.#runningCheck = check;
    const result = await check.result;
    if (this.#runningCheck === check) this.#runningCheck = undefined;
    return result;
  }

  /** Asks the server only once. That is enough if it has just answered another request. */
  async isSessionAlive(): Promise<boolean> {
    return (await this.#checkOnce()) === "alive";
  }

  async #checkRepeatedly(check: HeartbeatCheck, pauseMs: number): Promise<HeartbeatResult> {
    let result: HeartbeatResult = "silent";
    for (let attempt = 0; attempt < check.attempts && result === "silent"; attempt++) {
      if (attempt > 0 && pauseMs > 0) await new Promise((resolve) => setTimeout(resolve, pauseMs));
      // The user may have switched to another server, which must not get this session id.
      if (check.instanceId !== this.#connection.instanceId) break;
      result = await this.#checkOnce();
      // On a slow connection, another long response may delay this one. As long as its data arrives, the
      // server is reachable.
      const isReceivingData = this.#connection.http.hasReceivedDataWithin(KEEP_ALIVE_TIMEOUT_MS);
      if (result === "silent" && isReceivingData) return "alive";
    }
    return result;
  }

  async #checkOnce(): Promise<HeartbeatResult> {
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
    // An HTML page comes from the web host's own sign-in, not from the dashboard server. It says nothing
    // about the session.
    if (answer.isOk && !isHtmlPage(answer.text)) return "alive";
    return answer.status === 403 ? "unknown" : "silent";
  }
}
