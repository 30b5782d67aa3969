import { oneAtATime } from "../../shared/core/oneAtATime.ts";
import type { Entrance } from "../connection/Entrance.ts";

/**
 * The host of the client may require a sign-in of its own, without which no request reaches the server.
 * Browsers show the client's page from their cache. Therefore, the user would never see that sign-in if the
 * client didn't offer it.
 */
export class HostGate {
  readonly #entrance: Entrance;
  readonly #hasUnfinished: () => boolean;

  constructor(entrance: Entrance, hasUnfinished: () => boolean) {
    this.#entrance = entrance;
    this.#hasUnfinished = hasUnfinished;
  }

  /**
   * If the host requires a sign-in, asks the user whether to go there. Does nothing unless the sign-in page
   * is open.
   */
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
