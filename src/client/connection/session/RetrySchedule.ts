/** How often the client checks an unreachable server at first. */
export const RETRY_INTERVAL_MS = 5000;
/**
 * The longer the client has been waiting, the longer it pauses: for this share of the time so far. Otherwise,
 * thousands of clients could overload the server as it restarts.
 */
const PAUSE_SHARE = 0.1;
/**
 * A device may have a network without internet access, for example in a train. No event tells when that works
 * again, so the pauses must stay short.
 */
const MAX_PAUSE_MS = 10_000;

/** Decides when the client checks an unreachable server again. */
export class RetrySchedule {
  #waitingSince = performance.now();
  #triedAt = 0;

  /** Call when a user starts to wait for the server. The next pauses are short again. */
  reset(): void {
    this.#waitingSince = performance.now();
  }

  recordAttempt(): void {
    this.#triedAt = performance.now();
  }

  get isDue(): boolean {
    const now = performance.now();
    const pauseMs = Math.min((now - this.#waitingSince) * PAUSE_SHARE, MAX_PAUSE_MS);
    return now - this.#triedAt >= pauseMs;
  }
}
