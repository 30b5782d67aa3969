import { oneAtATime } from "../../shared/core/oneAtATime.ts";
import type { Entrance } from "../connection/Entrance.ts";

/**
 * A sign-in of the host's own. Behind it, the server can't be reached, and a page that the browser has kept
 * never leads there.
 */
export class HostGate {
  readonly #entrance: Entrance;
  readonly #hasUnfinished: () => boolean;

  constructor(entrance: Entrance, hasUnfinished: () => boolean) {
    this.#entrance = entrance;
    this.#hasUnfinished = hasUnfinished;
  }

  /** Asks who stands at the sign-in whether to go there, if there is one. */
  offer(): void {
    void this.#askToPass();
  }

  readonly #askToPass = oneAtATime(async () => {
    const { device, messages, texts, viewport } = this.#entrance;
    const pass = await device.findGate();
    if (!pass || viewport.active !== "login") return;
    if (!(await messages.confirm("", texts.HOST_SIGN_IN_NEEDED))) return;
    if (!this.#hasUnfinished() || (await messages.askToDiscard())) pass();
  });
}
