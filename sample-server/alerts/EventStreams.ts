/** How often each stream sends something. Otherwise, proxies would close the connection. */
const SIGN_OF_LIFE_MS = 30_000;
/** How often the alert jobs run while a client is listening. */
const JOBS_MS = 600_000;

interface Listener {
  readonly userName: string;
  write(text: string): void;
  end(): void;
}

/** The event streams to all clients that listen for alerts. */
export class EventStreams {
  readonly #runJobs: () => void;
  #listeners: readonly Listener[] = [];
  #timers: readonly ReturnType<typeof setInterval>[] = [];

  constructor(runJobs: () => void) {
    this.#runJobs = runJobs;
  }

  open(userName: string, signal: AbortSignal): Response {
    let end = () => {};
    const body = new ReadableStream<Uint8Array>({
      start: (controller) => {
        const encoder = new TextEncoder();
        const listener: Listener = {
          userName,
          write: (text) => controller.enqueue(encoder.encode(text)),
          end: () => {
            if (this.#remove(listener)) controller.close();
          },
        };
        end = () => this.#remove(listener);
        signal.addEventListener("abort", listener.end);
        this.#add(listener);
      },
      cancel: () => end(),
    });
    return new Response(body, { headers: { "content-type": "text/event-stream" } });
  }

  send(userName: string, message: unknown): void {
    const listeners = this.#listeners.filter((listener) => listener.userName === userName);
    for (const { write } of listeners) write(`data: ${JSON.stringify(message)}\n\n`);
  }

  close(): void {
    for (const { end } of this.#listeners) end();
  }

  #add(listener: Listener): void {
    this.#listeners = [...this.#listeners, listener];
    // Send something at once. It shows the client, and all proxies on the way, that the stream works.
    listener.write(": welcome\n\n");
    if (this.#timers.length > 0) return;
    const greet = () => {
      for (const { write } of this.#listeners) write(": still here\n\n");
    };
    this.#timers = [setInterval(greet, SIGN_OF_LIFE_MS), setInterval(this.#runJobs, JOBS_MS)];
  }

  /** Returns false if the listener was already removed. */
  #remove(listener: Listener): boolean {
    const others = this.#listeners.filter((other) => other !== listener);
    const isKnown = others.length < this.#listeners.length;
    this.#listeners = others;
    if (others.length === 0) {
      for (const timer of this.#timers) clearInterval(timer);
      this.#timers = [];
    }
    return isKnown;
  }
}
