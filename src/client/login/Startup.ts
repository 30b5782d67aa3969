import { log } from "../../shared/core/log.ts";
import { shareRunningCall } from "../../shared/core/shareRunningCall.ts";
import { waitAtMost } from "../../shared/core/withTimeout.ts";
import type { Entrance } from "../connection/Entrance.ts";
import {
  hasFailedTemporarily,
  type MaskOption,
  type SignInResult,
} from "../connection/session/Session.ts";
import { saveText } from "../device/saveText.ts";
import type { HostSignIn } from "./HostSignIn.ts";
import type { Login } from "./Login.ts";

/** After a reload in offline mode, the client waits no longer than this for the server. */
const OFFLINE_TIMEOUT_MS = 4000;

/** Starts the client: signs the user in automatically if possible, and opens the first page. */
export class Startup {
  readonly #entrance: Entrance;
  readonly #login: Login;
  readonly #hostSignIn: HostSignIn;
  /**
   * The automatic sign-in is repeated when the server can be reached, unless the user does something else
   * before.
   */
  isRetryPending = false;

  constructor(entrance: Entrance, login: Login, hostSignIn: HostSignIn) {
    this.#entrance = entrance;
    this.#login = login;
    this.#hostSignIn = hostSignIn;
  }

  async run(): Promise<void> {
    const { device, mask, server, texts, user } = this.#entrance;
    const isFirstStart = this.#consumeFirstStartFlag();
    const returnAddress = device.consumeReturnAddress();
    if (user.serverURL === "") return this.#showFirstPage();
    const connected = server.connect(user.serverURL);
    const work = (cancelled: AbortSignal) =>
      returnAddress ? this.#finishSignIn(returnAddress, cancelled) : this.#signIn({}, cancelled);
    // On a very slow connection, the user can cancel the sign-in and work offline.
    const signIn = isFirstStart ? undefined : await mask.runCancellable(work, texts.LOADING);
    if (signIn?.ok) return;
    this.#showFirstPage();
    this.isRetryPending = hasFailedTemporarily(signIn);
    // Don't wait for a server that is already known to have failed.
    if (!server.isUnavailable) await connected;
    // Don't leave the page while the user is typing a password or an address.
    const { page, password } = this.#login;
    const isTyping = page !== "mainLoginPage" || password !== "";
    if (!server.isUnavailable || isTyping) return;
    this.#login.showServerSettings();
    this.isRetryPending = true;
    this.#hostSignIn.offerIfRequired();
  }

  /** Call when the user does something else, so that no automatic sign-in interrupts them. */
  cancelRetry(): void {
    if (this.isRetryPending) this.#entrance.session.cancelSignIn();
    this.isRetryPending = false;
  }

  /**
   * Repeats the automatic sign-in if the server could not be reached. Otherwise, the user would have to
   * reload the page.
   */
  readonly retrySignIn = (): void => {
    const { server, mainPage } = this.#entrance;
    if (mainPage.active === "login" && (server.isUnavailable || this.isRetryPending))
      void this.#retry();
  };

  readonly #retry = shareRunningCall(async () => {
    const { server, mainPage } = this.#entrance;
    await server.retryConnect();
    if (server.isUnavailable || !this.isRetryPending || mainPage.active !== "login") return;
    // No mask, because these attempts may be frequent, and the page must stay usable.
    const signIn = await this.#signIn({ mask: false });
    if (signIn.ok || !this.isRetryPending) return;
    this.#login.showLoginPage();
    this.isRetryPending = hasFailedTemporarily(signIn);
  });

  /** After a reload in offline mode, opens that mode again. Otherwise, opens the sign-in page. */
  #showFirstPage(): void {
    const { mainPage } = this.#entrance;
    if (this.#isOfflinePage) mainPage.goOffline();
    else mainPage.show("login");
  }

  get #isOfflinePage(): boolean {
    return this.#entrance.device.page.hash.startsWith("#offline");
  }

  /**
   * Whether the client has just reloaded to apply the language that the organisation has set. This start
   * doesn't sign in automatically.
   */
  #consumeFirstStartFlag(): boolean {
    const { textStorage } = this.#entrance.device;
    const isFirst = textStorage.getItem("firstLogin") === "true";
    if (isFirst) saveText(textStorage, "firstLogin", "false");
    return isFirst;
  }

  /** Finishes a sign-in during which the page of the identity service had replaced the client's. */
  async #finishSignIn(returnAddress: string, cancelled: AbortSignal): Promise<SignInResult> {
    await this.#login.waitForSignInRules();
    if (cancelled.aborted) return { ok: false };
    return this.#login.recordSignInResult(
      await this.#entrance.session.finishFederatedSignIn(returnAddress),
    );
  }

  async #signIn(maskOption: MaskOption, cancelled?: AbortSignal): Promise<SignInResult> {
    const { automaticSignIn, server } = this.#entrance;
    if (!automaticSignIn.isEnabled) return { ok: false };
    if (this.#isOfflinePage) {
      await waitAtMost(OFFLINE_TIMEOUT_MS, server.connected);
      if (server.status === "asking") return { ok: false };
    }
    await this.#login.waitForSignInRules();
    const { canRememberUser, isDeviceRefused } = this.#login.signInRules;
    const isForbidden = server.status === "silent" || isDeviceRefused || !canRememberUser;
    // Check `isEnabled` again, because it depends on the data set, which is known only now.
    if (isForbidden || cancelled?.aborted || !automaticSignIn.isEnabled) return { ok: false };
    log.debug("Attempting reconnection from initLogin.");
    return this.#login.recordSignInResult(await automaticSignIn.signIn(maskOption));
  }
}
