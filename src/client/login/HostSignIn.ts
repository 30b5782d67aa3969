import { shareRunningCall } from "../../shared/core/shareRunningCall.ts";
import type { Entrance } from "../connection/Entrance.ts";

/**
 * Some web hosts require a sign-in of their own, without which no request reaches the dashboard server. The
 * browser loads the client's page from its cache, so the user would never see that sign-in. Therefore, the
 * client offers to open it.
 */
export class HostSignIn {
  readonly #entrance: Entrance;
  readonly #hasUnfinishedWork: () => boolean;

  constructor(entrance: Entrance, hasUnfinishedWork: () => boolean) {
    this.#entrance = entrance;
    this.#hasUnfinishedWork = hasUnfinishedWork;
  }

  /**
   * If the web host requires its own sign-in, asks the user whether to open that. Does nothing unless the
   * client's sign-in page is open.
   */
  offerIfRequired(): void {
    void this.#askToOpen();
  }

  readonly #askToOpen = shareRunningCall(async () => {
    const { device, messages, texts, mainPage } = this.#entrance;
    const openHostSignIn = await device.findHostSignInOpener();
    if (!openHostSignIn || mainPage.active !== "login") return;
    if (!(await messages.confirm("", texts.HOST_SIGN_IN_NEEDED))) return;
    if (!this.#hasUnfinishedWork() || (await messages.confirmDiscard())) openHostSignIn();
  });
}
