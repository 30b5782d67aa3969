/** Without a line, the server is asked this often whether it is back … */
export const RETRY_INTERVAL_MS = 5000;
/**
 * … and later after this part of the time that it has been away. Thousands of clients may wait for it, and
 * come back as it starts.
 */
const PART_OF_SILENCE = 0.1;
/** A train may have a network of its own that leads nowhere for a while: nothing tells when it does again. */
const LONGEST_PAUSE_MS = 10_000;

/** Tells when a server that gives no answer is to be asked again. */
export class Retries {
  /** Since when the user may have waited for it. */
  #waitingSince = performance.now();
  #triedAt = 0;

  /** Somebody waits from now on: the first pauses are short. */
  begin(): void {
    this.#waitingSince = performance.now();
  }

  /** The server is asked now. */
  note(): void {
    this.#triedAt = performance.now();
  }

  get isDue(): boolean {
    const now = performance.now();
    const pauseMs = Math.min((now - this.#waitingSince) * PART_OF_SILENCE, LONGEST_PAUSE_MS);
    return now - this.#triedAt >= pauseMs;
  }
}
