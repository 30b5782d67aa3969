import type { Texts } from "../../../shared/text/texts.ts";
import type { Device, SignInWindow } from "../../device/Device.ts";
import { type Failure, isRefusedSignIn } from "../Failure.ts";
import type { Server } from "../Server.ts";
import type { UserStore } from "../User.ts";
import type { CredentialStore, Credentials } from "./Credentials.ts";
import type { MaskOption, Session, SignInAttempt, SignInResult } from "./Session.ts";

/** Some browsers allow a new window only within a second after a tap. */
const TAP_MEMORY_MS = 700;

interface Parts {
  readonly credentials: CredentialStore;
  readonly device: Device;
  readonly server: Server;
  readonly session: Session;
  readonly userStore: UserStore;
  readonly texts: Texts;
}

/** Signs in without the user, in the way that worked last for this data set. */
export class AutomaticSignIn {
  readonly #parts: Parts;
  /**
   * Returns the sign-in window for the current tap, and opens it if necessary. Undefined while no tap is
   * being handled.
   */
  #takeWindow: (() => SignInWindow | undefined) | undefined;

  constructor(parts: Parts) {
    this.#parts = parts;
  }

  /** Whether the client signs in automatically when it starts. */
  get isWanted(): boolean {
    const { server, userStore } = this.#parts;
    const { rememberMe, serverURL, userCredentialsStored } = userStore.user;
    return rememberMe && userCredentialsStored && serverURL !== "" && !server.savedSettings.isLeft;
  }

  async signIn(waiting: MaskOption): Promise<SignInResult> {
    const { device, server, session } = this.#parts;
    if (this.#signInMethod === "federated") return this.#signInFederated();
    if (this.#signInMethod === undefined) return { ok: false };
    // Begin the attempt before waiting for other tabs. A logout during that time then aborts it.
    const attempt = session.beginAttempt();
    // The tabs sign in one after the other. If the server refuses the password, the others don't send it
    // again.
    return device.runExclusively(`sign-in ${server.dataSetKey}`, () =>
      this.#signInByPassword(attempt, waiting),
    );
  }

  /** How the user signed in last. Undefined if the data set no longer allows that. */
  get #signInMethod(): "classic" | "federated" | undefined {
    const { lastLoginType, loginFederationSupport = "" } = this.#parts.server.savedSettings;
    const support = loginFederationSupport.toLowerCase();
    if (lastLoginType === "federated") return support === "disabled" ? undefined : "federated";
    // If the data set offers single sign-on, use a stored password only if the user has signed in with one
    // before.
    const isBarred = lastLoginType ? support === "federatedonly" : support.includes("federated");
    return isBarred ? undefined : "classic";
  }

  async #signInByPassword(attempt: SignInAttempt, waiting: MaskOption): Promise<SignInResult> {
    const { credentials, server, session } = this.#parts;
    const stored = await this.#storedCredentials();
    if (!stored || attempt.signal.aborted) return { ok: false };
    if (stored.isRefused) return { ok: false, failure: this.#refusal };
    const signIn = await session.signIn(stored, { ...waiting, attempt });
    if (!signIn.ok && signIn.failure && isRefusedSignIn(signIn.failure)) {
      await credentials.markRefused(server.dataSetKey, stored);
    }
    return signIn;
  }

  /** Whether there are stored credentials to sign in with. */
  async isPossible(): Promise<boolean> {
    if (this.#signInMethod === undefined) return false;
    if (this.#signInMethod === "federated") return this.#parts.userStore.user.userCredentialsStored;
    const stored = await this.#storedCredentials();
    return stored !== undefined && !stored.isRefused;
  }

  /**
   * The failure that the server returned for the stored password. Used instead of sending that password
   * again.
   */
  get #refusal(): Failure {
    const message = this.#parts.texts.INVALID_LOGIN;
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
    }, TAP_MEMORY_MS);
    this.#takeWindow = () => {
      clearTimeout(timer);
      const taken = opened ?? this.#openWindow();
      opened = undefined;
      return taken;
    };
    try {
      await work();
    } finally {
      this.#takeWindow = undefined;
      clearTimeout(timer);
      opened?.close();
    }
  }

  /**
   * Fails if the user closes the window, or if the browser doesn't open one without a tap. The user is then
   * asked how to continue, and can still finish the sign-in.
   */
  async #signInFederated(): Promise<SignInResult> {
    const isWanted = this.#takeWindow !== undefined;
    const window = this.#takeWindow ? this.#takeWindow() : this.#openWindow();
    if (!window || (window.replacesPage && !isWanted)) return { ok: false };
    return Promise.race([
      this.#parts.session.signInFederated(window, { isAutomatic: true }),
      window.left.then((): SignInResult => ({ ok: false })),
    ]);
  }

  #openWindow(): SignInWindow | undefined {
    const { device, texts } = this.#parts;
    return device.openSignInWindow(texts.LOADING);
  }

  /** Returns undefined if another tab has signed in another user or deleted the password. */
  async #storedCredentials(): Promise<Credentials | undefined> {
    const { credentials, server, userStore } = this.#parts;
    const { userCredentialsStored, userName } = userStore.user;
    const stored = await credentials.read(server.dataSetKey);
    return userCredentialsStored && stored?.userName === userName ? stored : undefined;
  }
}
