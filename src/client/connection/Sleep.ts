import { Events } from "../../shared/core/Events.ts";
import type { Device } from "../device/Device.ts";

/** For a moment after an iPhone has brought the client back, all requests fail. */
const WAKING_MS = 2000;
/** The pause before such a request is repeated. */
const PAUSE_MS = 200;

/** Knows when the client is in the background, where systems suspend it and close its connections. */
export class Sleep {
  readonly #life: Device["life"];
  #state: "awake" | "asleep" | "waking" = "awake";
  /** How often the client has come back from the background. */
  #wakings = 0;

  constructor(life: Device["life"] = new Events()) {
    this.#life = life;
    let timer: ReturnType<typeof setTimeout> | undefined;
    life.on("pause", () => {
      clearTimeout(timer);
      this.#state = "asleep";
    });
    life.on("resume", () => {
      clearTimeout(timer);
      this.#state = "waking";
      this.#wakings += 1;
      timer = setTimeout(() => {
        this.#state = "awake";
      }, WAKING_MS);
    });
  }

  /** The client is in the background. */
  get isSuspended(): boolean {
    return this.#state === "asleep";
  }

  /**
   * Call when sending a request. The returned function tells whether the answer may have been lost in the
   * background.
   */
  watch(): () => boolean {
    const wakings = this.#wakings;
    return () => this.#state !== "awake" || wakings !== this.#wakings;
  }

  /** Settles when it makes sense to send a request again. */
  async over(): Promise<void> {
    if (this.#state === "asleep")
      await new Promise<void>((wake) => this.#life.once("resume", wake));
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
}
