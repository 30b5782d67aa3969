import type { Texts } from "../../../shared/text/texts.ts";
import type { Device, SignInWindow } from "../../device/Device.ts";
import { type Failure, isRefusedSignIn } from "../Failure.ts";
import type { Server } from "../Server.ts";
import type { UserStore } from "../User.ts";
import type { CredentialStore, Credentials } from "./Credentials.ts";
import type { MaskOption, Session, SignInAttempt, SignInResult } from "./Session.ts";

/** Some browsers allow a new window only within a second after a tap. */
const MAX_WINDOW_DELAY_MS = 700;

interface Dependencies {
  readonly credentials: CredentialStore;
  readonly device: Device;
  readonly server: Server;
  readonly session: Session;
  readonly userStore: UserStore;
  readonly texts: Texts;
}

/**
 * Signs the user in without a form: with the stored password, or by single sign-on if they used that last.
 */
export class AutomaticSignIn {
  readonly #dependencies: Dependencies;
  /**
   * Returns the sign-in window for the tap that is being handled, and opens it if necessary. Undefined if
   * there is no such tap.
   */
  #claimTapWindow: (() => SignInWindow | undefined) | undefined;

  constructor(dependencies: Dependencies) {
    this.#dependencies = dependencies;
  }

  /** Whether the client signs in automatically when it starts. */
  get isEnabled(): boolean {
    const { server, userStore } = this.#dependencies;
    const { rememberMe, serverURL, userCredentialsStored } = userStore.user;
    return rememberMe && userCredentialsStored && serverURL !== "" && !server.savedSettings.isLeft;
  }

  async signIn(maskOption: MaskOption): Promise<SignInResult> {
    const { device, server, session } = this.#dependencies;
    if (this.#signInMethod === "federated") return this.#signInFederated();
    if (this.#signInMethod === undefined) return { ok: false };
    // Begin the attempt before waiting for other tabs. A logout during that time then aborts it.
    const attempt = session.beginSignInAttempt();
    // The tabs sign in one after the other. If the server refuses the password, the others don't send it
    // again.
    return device.runExclusively(`sign-in ${server.dataSetKey}`, () =>
      this.#signInByPassword(attempt, maskOption),
    );
  }

  /** How the user signed in last. Undefined if the data set no longer allows that. */
  get #signInMethod(): "classic" | "federated" | undefined {
    const { lastLoginType, loginFederationSupport = "" } = this.#dependencies.server.savedSettings;
    const support = loginFederationSupport.toLowerCase();
    if (lastLoginType === "federated") return support === "disabled" ? undefined : "federated";
    // If the data set offers single sign-on, use a stored password only if the user has signed in with one
    // before.
    const isPasswordForbidden = lastLoginType
      ? support === "federatedonly"
      : support.includes("federated");
    return isPasswordForbidden ? undefined : "classic";
  }

  async #signInByPassword(attempt: SignInAttempt, maskOption: MaskOption): Promise<SignInResult> {
    const { credentials, server, session } = this.#dependencies;
    const stored = await this.#readStoredCredentials();
    if (!stored || attempt.signal.aborted) return { ok: false };
    if (stored.isRefused) return { ok: false, failure: this.#refusedPasswordFailure };
    const signIn = await session.signIn(stored, { ...maskOption, attempt });
    // Any refusal counts, not only that of a wrong password, because further attempts could lock the account.
    if (!signIn.ok && signIn.failure && isRefusedSignIn(signIn.failure)) {
      await credentials.saveRefusal(server.dataSetKey, stored);
    }
    return signIn;
  }

  /** Whether there are stored credentials to sign in with. */
  async isPossible(): Promise<boolean> {
    if (this.#signInMethod === undefined) return false;
    if (this.#signInMethod === "federated")
      return this.#dependencies.userStore.user.userCredentialsStored;
    const stored = await this.#readStoredCredentials();
    return stored !== undefined && !stored.isRefused;
  }

  /**
   * The failure that the server returned for the stored password. Used instead of sending that password
   * again.
   */
  get #refusedPasswordFailure(): Failure {
    const message = this.#dependencies.texts.INVALID_LOGIN;
    return {
      ok: false,
      reason: "server",
      status: 401,
      message,
      data: { errorMessage: message },
    };
  }

  /**
   * Runs the action of a tap, which may lead to a single sign-on. Its window must open soon after the tap, so
   * it opens even if the server hasn't answered yet.
   */
  async runWithSignInWindow(work: () => Promise<void>): Promise<void> {
    let opened: SignInWindow | undefined;
    const isFederated = this.#signInMethod === "federated";
    const timer = setTimeout(() => {
      if (isFederated) opened = this.#openWindow();
    }, MAX_WINDOW_DELAY_MS);
    this.#claimTapWindow = () => {
      clearTimeout(timer);
      const taken = opened ?? this.#openWindow();
      opened = undefined;
      return taken;
    };
    try {
      await work();
    } finally {
      this.#claimTapWindow = undefined;
      clearTimeout(timer);
      opened?.close();
    }
  }

  /**
   * Fails if the user closes the window, or if the browser doesn't open one without a tap. The user is then
   * asked how to continue, and can still finish the sign-in.
   */
  async #signInFederated(): Promise<SignInResult> {
    const isAfterTap = this.#claimTapWindow !== undefined;
    const window = this.#claimTapWindow ? this.#claimTapWindow() : this.#openWindow();
    if (!window || (window.replacesPage && !isAfterTap)) return { ok: false };
    return Promise.race([
      this.#dependencies.session.signInFederated(window, { isAutomatic: true }),
      window.userLeft.then((): SignInResult => ({ ok: false })),
    ]);
  }

  #openWindow(): SignInWindow | undefined {
    const { device, texts } = this.#dependencies;
    return device.openSignInWindow(texts.LOADING);
  }

  /** Returns undefined if another tab has signed in another user or deleted the password. */
  async #readStoredCredentials(): Promise<Credentials | undefined> {
    const { credentials, server, userStore } = this.#dependencies;
    const { userCredentialsStored, userName } = userStore.user;
    const stored = await credentials.read(server.dataSetKey);
    return userCredentialsStored && stored?.userName === userName ? stored : undefined;
  }
}
