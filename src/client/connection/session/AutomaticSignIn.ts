import type { Texts } from "../../../shared/text/texts.ts";
import type { Device, SignInWindow } from "../../device/Device.ts";
import { type Failure, isRefusedSignIn } from "../Failure.ts";
import type { Server } from "../Server.ts";
import type { UserStore } from "../User.ts";
import type { CredentialStore, Credentials } from "./Credentials.ts";
import type { Attempt, Session, SignIn, Waiting } from "./Session.ts";

/** Some browsers open a window within a second of a tap, and then no more. */
const TAP_MEMORY_MS = 700;

interface Parts {
  readonly credentials: CredentialStore;
  readonly device: Device;
  readonly server: Server;
  readonly session: Session;
  readonly store: UserStore;
  readonly texts: Texts;
}

/** Signs in again in the way that worked last for this server and data set, with nothing to type. */
export class AutomaticSignIn {
  readonly #parts: Parts;
  /** Gives the window that a tap has opened. None while the user has asked for no session. */
  #takeWindow: (() => SignInWindow | undefined) | undefined;

  constructor(parts: Parts) {
    this.#parts = parts;
  }

  /** At the start, nobody need type anything: the sign-in of last time still serves. */
  get isWanted(): boolean {
    const { server, store } = this.#parts;
    const { rememberMe, serverURL, userCredentialsStored } = store.user;
    return rememberMe && userCredentialsStored && serverURL !== "" && !server.entry.isLeft;
  }

  async begin(waiting: Waiting): Promise<SignIn> {
    const { device, server, session } = this.#parts;
    if (this.#way === "federated") return this.#signInFederated();
    if (this.#way === undefined) return { ok: false };
    // Whoever logs out before its turn has come is not to be signed in again.
    const attempt = session.beginAttempt();
    // One that is refused is known to the others before they would send it.
    return device.inTurn(`sign-in ${server.key}`, () => this.#signInByPassword(attempt, waiting));
  }

  /** Undefined where the data set no longer lets people in as it did last time. */
  get #way(): "classic" | "federated" | undefined {
    const { lastLoginType, loginFederationSupport = "" } = this.#parts.server.entry;
    const support = loginFederationSupport.toLowerCase();
    if (lastLoginType === "federated") return support === "disabled" ? undefined : "federated";
    // Where both ways exist and neither was taken yet, a stored password is not to be tried.
    const isBarred = lastLoginType ? support === "federatedonly" : support.includes("federated");
    return isBarred ? undefined : "classic";
  }

  async #signInByPassword(attempt: Attempt, waiting: Waiting): Promise<SignIn> {
    const { credentials, server, session } = this.#parts;
    const stored = await this.#storedCredentials();
    if (!stored || attempt.signal.aborted) return { ok: false };
    if (stored.isRefused) return { ok: false, failure: this.#refusal };
    const signIn = await session.signIn(stored, { ...waiting, attempt });
    if (!signIn.ok && signIn.failure && isRefusedSignIn(signIn.failure)) {
      await credentials.markRefused(server.key, stored);
    }
    return signIn;
  }

  /** There is something to sign in with. */
  async isPossible(): Promise<boolean> {
    if (this.#way === undefined) return false;
    if (this.#way === "federated") return this.#parts.store.user.userCredentialsStored;
    const stored = await this.#storedCredentials();
    return stored !== undefined && !stored.isRefused;
  }

  /** What the server has said of the stored password already. */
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
   * Does what a tap has asked for. A window is opened in time for a sign-in that may follow, in case
   * the server's word on the session comes too late to open one.
   */
  async withinTap(work: () => Promise<void>): Promise<void> {
    let opened: SignInWindow | undefined;
    const isFederated = this.#way === "federated";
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
   * Whoever closes the window is asked how to go on, and may still come back from it. So is the user
   * without whose tap no window opens.
   */
  async #signInFederated(): Promise<SignIn> {
    const isWanted = this.#takeWindow !== undefined;
    const window = this.#takeWindow ? this.#takeWindow() : this.#openWindow();
    if (!window || (window.takesPage && !isWanted)) return { ok: false };
    return Promise.race([
      this.#parts.session.signInFederated(window, { isAutomatic: true }),
      window.left.then((): SignIn => ({ ok: false })),
    ]);
  }

  #openWindow(): SignInWindow | undefined {
    const { device, texts } = this.#parts;
    return device.openSignInWindow(texts.LOADING);
  }

  /** In another tab, somebody else may have signed in or had the password forgotten. */
  async #storedCredentials(): Promise<Credentials | undefined> {
    const { credentials, server, store } = this.#parts;
    const { userCredentialsStored, userName } = store.user;
    const stored = await credentials.read(server.key);
    return userCredentialsStored && stored?.userName === userName ? stored : undefined;
  }
}
