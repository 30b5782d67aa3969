import { Events } from "../../shared/core/Events.ts";
import type { Device } from "../device/Device.ts";

/** An iPhone that brings the client back lets no request through for a moment. */
const WAKING_MS = 2000;
/** What is asked then fails at once, and is asked again after this time. */
const PAUSE_MS = 200;

/** Knows when the client is in the background. Systems put it to sleep there, and its lines with it. */
export class Sleep {
  readonly #life: Device["life"];
  #state: "awake" | "asleep" | "waking" = "awake";
  /** Counts the times that it woke. */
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

  /** Nobody sees the client. */
  get isSuspended(): boolean {
    return this.#state === "asleep";
  }

  /** To be called when something is asked. Gives what tells whether sleep may have cost the answer. */
  watch(): () => boolean {
    const wakings = this.#wakings;
    return () => this.#state !== "awake" || wakings !== this.#wakings;
  }

  /** Settles when it is worth asking again. */
  async over(): Promise<void> {
    if (this.#state === "asleep")
      await new Promise<void>((wake) => this.#life.once("resume", wake));
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
}
