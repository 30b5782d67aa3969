/** How often each stream sends something. Otherwise, proxies would close the connection. */
const KEEP_ALIVE_MS = 30_000;
/** How often the alert jobs run while a client is listening. */
const JOB_INTERVAL_MS = 600_000;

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

  openStream(userName: string, signal: AbortSignal): Response {
    let end = () => {};
    const body = new ReadableStream<Uint8Array>({
      start: (controller) => {
        const encoder = new TextEncoder();
        const listener: Listener = {
          userName,
          write: (text) => controller.enqueue(encoder.encode(text)),
          end: () => {
            if (this.#removeListener(listener)) controller.close();
          },
        };
        end = () => this.#removeListener(listener);
        signal.addEventListener("abort", listener.end);
        this.#addListener(listener);
      },
      cancel: () => end(),
    });
    return new Response(body, { headers: { "content-type": "text/event-stream" } });
  }

  send(userName: string, message: unknown): void {
    const listeners = this.#listeners.filter((listener) => listener.userName === userName);
    for (const { write } of listeners) write(`data: ${JSON.stringify(message)}\n\n`);
  }

  closeAll(): void {
    for (const { end } of this.#listeners) end();
  }

  #addListener(listener: Listener): void {
    this.#listeners = [...this.#listeners, listener];
    // Send something at once. It shows the client, and all proxies on the way, that the stream works.
    listener.write(": welcome\n\n");
    if (this.#timers.length > 0) return;
    const sendKeepAlive = () => {
      for (const { write } of this.#listeners) write(": still here\n\n");
    };
    this.#timers = [
      setInterval(sendKeepAlive, KEEP_ALIVE_MS),
      setInterval(this.#runJobs, JOB_INTERVAL_MS),
    ];
  }

  /** Returns false if the listener was already removed. */
  #removeListener(listener: Listener): boolean {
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
