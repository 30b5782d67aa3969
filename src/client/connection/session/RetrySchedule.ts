/** At first, an unreachable server is asked this often. */
export const RETRY_INTERVAL_MS = 5000;
/**
 * Later, the pause is this share of the waiting time so far. Otherwise, thousands of waiting clients could
 * overload it as it restarts.
 */
const PAUSE_SHARE = 0.1;
/**
 * The network of a train, for example, may lead nowhere for a while. Nothing signals when it works again, so
 * the pauses must not become longer.
 */
const MAX_PAUSE_MS = 10_000;

/** Decides when to ask an unreachable server again. */
export class RetrySchedule {
  /** Since when the user may be waiting for the server. */
  #waitingSince = performance.now();
  #triedAt = 0;

  /** Call when a user starts to wait. The first pauses are short again. */
  reset(): void {
    this.#waitingSince = performance.now();
  }

  /** Call when the server is asked. */
  recordAttempt(): void {
    this.#triedAt = performance.now();
  }

  get isDue(): boolean {
    const now = performance.now();
    const pauseMs = Math.min((now - this.#waitingSince) * PAUSE_SHARE, MAX_PAUSE_MS);
    return now - this.#triedAt >= pauseMs;
  }
}
