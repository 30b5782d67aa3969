import { shareRunningCall } from "../../shared/core/shareRunningCall.ts";
import type { Entrance } from "../connection/Entrance.ts";

/**
 * The host of the client may require a sign-in of its own, without which no request reaches the server.
 * Browsers show the client's page from their cache. Therefore, the user would never see that sign-in if the
 * client didn't offer it.
 */
export class HostSignIn {
  readonly #entrance: Entrance;
  readonly #hasUnfinishedWork: () => boolean;

  constructor(entrance: Entrance, hasUnfinished: () => boolean) {
    this.#entrance = entrance;
    this.#hasUnfinishedWork = hasUnfinished;
  }

  /**
   * If the host requires a sign-in, asks the user whether to go there. Does nothing unless the sign-in page
   * is open.
   */
  offerIfRequired(): void {
    void this.#askToOpen();
  }

  readonly #askToOpen = shareRunningCall(async () => {
    const { device, messages, texts, mainPage } = this.#entrance;
    const pass = await device.findHostSignIn();
    if (!pass || mainPage.active !== "login") return;
    if (!(await messages.confirm("", texts.HOST_SIGN_IN_NEEDED))) return;
    if (!this.#hasUnfinishedWork() || (await messages.askToDiscard())) pass();
  });
}
