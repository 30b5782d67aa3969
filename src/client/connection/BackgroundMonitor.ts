import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import type { Device } from "../device/Device.ts";

/** When the client returns from the background on an iPhone, all requests fail for about this time. */
const WAKING_MS = 2000;
/** A request whose answer was lost in the background is repeated after this pause. */
const RETRY_PAUSE_MS = 200;

/**
 * Observes when the client is in the background. There, the operating system may suspend it and close its
 * connections.
 */
export class BackgroundMonitor {
  readonly #lifecycle: Device["lifecycle"];
  #state: "awake" | "asleep" | "waking" = "awake";
  #resumeCount = 0;

  constructor(lifecycle: Device["lifecycle"] = new EventEmitter()) {
    this.#lifecycle = lifecycle;
    let timer: ReturnType<typeof setTimeout> | undefined;
    lifecycle.on("pause", () => {
      clearTimeout(timer);
      this.#state = "asleep";
    });
    lifecycle.on("resume", () => {
      clearTimeout(timer);
      this.#state = "waking";
      this.#resumeCount += 1;
      timer = setTimeout(() => {
        this.#state = "awake";
      }, WAKING_MS);
    });
  }

  /** Whether the client is in the background. */
  get isSuspended(): boolean {
    return this.#state === "asleep";
  }

  /**
   * Call when sending a request. The returned function tells whether the answer may have been lost in the
   * background.
   */
  createSuspensionCheck(): () => boolean {
    const resumeCount = this.#resumeCount;
    return () => this.#state !== "awake" || resumeCount !== this.#resumeCount;
  }

  /**
   * Waits until the client has left the background, and then for a short pause. A lost request can then be
   * repeated.
   */
  async waitUntilAwake(): Promise<void> {
    if (this.#state === "asleep")
      await new Promise<void>((wake) => this.#lifecycle.once("resume", wake));
    await new Promise((resolve) => setTimeout(resolve, RETRY_PAUSE_MS));
  }
}
