import type { Texts } from "../../../shared/text/texts.ts";
import type { LoadMask } from "../../../shared/ui/LoadMask.ts";
import type { Messages } from "../../../shared/ui/Messages.ts";
import type { Device, SignInWindow } from "../../device/Device.ts";
import { type Connection, isPassing, type LostSession } from "../Connection.ts";
import type { Server } from "../Server.ts";
import type { UserStore } from "../User.ts";
import type { Viewport } from "../Viewport.ts";
import type { BiometricGate } from "./BiometricGate.ts";
import type { CredentialStore, Credentials } from "./Credentials.ts";
import { KEEP_ALIVE_INTERVAL_MS, KeepAlive, type Pulse } from "./KeepAlive.ts";
import type { Session, SignIn, Waiting } from "./Session.ts";

/** Some browsers open a window within a second of a tap, and then no more. */
const TAP_MEMORY_MS = 700;
/** Without a line, the server is asked this often whether it is back. */
const RETRY_INTERVAL_MS = 5000;

interface GuardParts {
  readonly biometrics: BiometricGate;
  readonly connection: Connection;
  readonly credentials: CredentialStore;
  readonly device: Device;
  readonly mask: LoadMask;
  readonly messages: Messages;
  readonly server: Server;
  readonly session: Session;
  readonly store: UserStore;
  readonly texts: Texts;
  readonly viewport: Viewport;
}

/** Watches over the session: keeps it alive, renews it, and asks the user when both fail. */
export class SessionGuard {
  readonly #parts: GuardParts;
  readonly #keepAlive: KeepAlive;
  #isSuspended = false;
  #renewal: Promise<void> | undefined;
  /** Somebody lost work with the session and is to be told that it is back. */
  #owesNotice = false;
  /** Renewals since the server last knew the session. */
  #renewals = 0;
  #isBoxOpen = false;
  /** The server gave no answer when it was asked last. */
  #isSilent = false;
  /** The user has asked for a new session. */
  #isWanted = false;
  /** Opened within a tap, for a sign-in that may follow. */
  #window: SignInWindow | undefined;

  constructor(parts: GuardParts) {
    this.#parts = parts;
    const { connection, device, session, viewport } = parts;
    this.#keepAlive = new KeepAlive(connection);
    connection.onSessionLost = (lost) => this.#onSessionLost(lost);
    connection.onSilence = () => void this.#onSilence();
    session.events.on("login", () => {
      this.#isSilent = false;
      this.#closeBox();
      void this.check();
    });
    session.events.on("renewed", () => this.#closeBox());
    viewport.events.on("login", () => this.#closeBox());
    viewport.events.on("offline", session.giveUp);
    device.life.on("pause", () => {
      this.#isSuspended = true;
    });
    device.life.on("resume", () => void this.#onResume());
  }

  /** The user is being asked how to go on. If the connection comes back first, all goes on by itself. */
  get isAsking(): boolean {
    return this.#isBoxOpen;
  }

  /** Checks the session now and then until the signal ends it. */
  start(signal?: AbortSignal): void {
    const timers = [
      setInterval(() => void this.#tryAgain(), RETRY_INTERVAL_MS),
      setInterval(() => void this.check(), KEEP_ALIVE_INTERVAL_MS),
    ];
    signal?.addEventListener("abort", () => timers.forEach(clearInterval), { once: true });
  }

  /** Looks after the session, or after the one that was lost and that the user may come back to. */
  async check(): Promise<void> {
    const { session, viewport } = this.#parts;
    const isAwaited = session.visit !== undefined && viewport.active === "home";
    if (this.#isSuspended || !(session.isLoggedIn || isAwaited)) return;
    if (this.#renewal !== undefined) return this.#renewal;
    const pulse = await this.#feelPulse();
    // Who works offline is neither asked nor signed in by this.
    const isAway = viewport.isOfflineMode && !session.isLoggedIn;
    if (pulse === "alive" || !isAway) await this.#follow(pulse);
  }

  /** Goes on with the old session if the server still knows it, else signs in again. */
  async reconnect(): Promise<void> {
    const { biometrics, mask, server, session, texts, viewport } = this.#parts;
    this.#renewals = 0;
    const release = mask.show(texts.LOADING);
    const closeUnused = this.#openInTime();
    this.#isWanted = true;
    try {
      // Who started without a line is yet to hear what the data set asks for.
      if (server.hasFailed) await server.tryAgain();
      if (!(await biometrics.pass())) return viewport.show("login");
      await this.#follow(await this.#feelPulse());
    } finally {
      this.#isWanted = false;
      closeUnused();
      release();
    }
    // Who works offline is asked too, having wanted to come back.
    if (!session.isLoggedIn) void this.#ask();
  }

  /** Signs in again in the way that worked last for this server and data set. */
  async signInAgain(waiting: Waiting = {}): Promise<SignIn> {
    const { credentials, server, session } = this.#parts;
    const { lastLoginType, loginFederationSupport = "" } = server.entry;
    if (lastLoginType === "federated") {
      return this.#signInFederated();
    }
    // Where both ways exist and neither was taken yet, a stored password is not to be tried.
    if (!lastLoginType && /federated/i.test(loginFederationSupport)) return { ok: false };
    const stored = await this.#storedCredentials();
    if (!stored) return { ok: false };
    const signIn = await session.signIn(stored, { ...waiting, isAutomatic: true });
    if (!signIn.ok && signIn.failure?.status === 401) {
      await credentials.markRefused(server.key, stored);
    }
    return signIn;
  }

  /**
   * Whoever closes the window is asked how to go on, and may still come back from it. So is the user
   * without whose tap no window opens.
   */
  async #signInFederated(): Promise<SignIn> {
    const { device, session, texts } = this.#parts;
    const window = this.#window ?? device.openSignInWindow(texts.LOADING);
    this.#window = undefined;
    if (!window || (window.takesPage && !this.#isWanted)) return { ok: false };
    return Promise.race([
      session.signInFederated(window, { isAutomatic: true }),
      window.left.then((): SignIn => ({ ok: false })),
    ]);
  }

  /**
   * Has a window ready in case the server's word on the session comes too late to open one. Gives what
   * closes it if it was not needed.
   */
  #openInTime(): () => void {
    const { device, server, texts } = this.#parts;
    if (server.entry.lastLoginType !== "federated") return () => {};
    const timer = setTimeout(() => {
      // A renewal has opened its own.
      if (!this.#renewal) this.#window = device.openSignInWindow(texts.LOADING);
    }, TAP_MEMORY_MS);
    return () => {
      clearTimeout(timer);
      this.#window?.close();
      this.#window = undefined;
    };
  }

  /** In another tab, somebody else may have signed in or had the password forgotten. */
  async #storedCredentials(): Promise<Credentials | undefined> {
    const { credentials, server, store } = this.#parts;
    const { userCredentialsStored, userName } = store.user;
    const stored = await credentials.read(server.key);
    const isOther = stored?.userName !== userName;
    const isUsable = userCredentialsStored && !isOther;
    return isUsable && !stored?.isRefused ? stored : undefined;
  }

  async #onResume(): Promise<void> {
    this.#isSuspended = false;
    this.#renewals = 0;
    await this.#parts.biometrics.checkAgain();
    await this.check();
  }

  /** A single question may have taken too long. Only when nothing else is answered, the line is gone. */
  async #onSilence(): Promise<void> {
    if (!this.#parts.session.isLoggedIn) return;
    if ((await this.#keepAlive.checkHeartbeat()) === "silent") this.#isSilent = true;
  }

  async #tryAgain(): Promise<void> {
    if (this.#isSilent && !this.#parts.viewport.isOfflineMode) await this.check();
  }

  /** Asks the server for the session. Gives nothing if meanwhile that is nobody's any more. */
  async #feelPulse(): Promise<Pulse | undefined> {
    const { connection, session, viewport } = this.#parts;
    const { instanceId } = connection;
    const wasLoggedIn = session.isLoggedIn;
    const pulse = await this.#keepAlive.checkHeartbeat();
    if (instanceId !== connection.instanceId || this.#isSuspended) return undefined;
    // The connection was given up meanwhile, or the user has turned to the sign-in page: what the
    // server said before brings nobody back.
    const isLeft = (wasLoggedIn && !session.isLoggedIn) || viewport.active === "login";
    return isLeft ? undefined : pulse;
  }

  /** Goes on with a session that lives, and renews one that the server no longer knows. */
  async #follow(pulse: Pulse | undefined): Promise<void> {
    if (pulse === undefined) return;
    const wasSilent = this.#isSilent;
    this.#isSilent = pulse === "silent";
    if (pulse === "unknown") return this.#renew();
    if (pulse === "silent") return void this.#askHowToGoOn();
    this.#renewals = 0;
    const { session } = this.#parts;
    if (wasSilent || !session.isLoggedIn) session.resume();
    this.#closeBox();
  }

  #closeBox(): void {
    if (this.#isBoxOpen) this.#parts.messages.closeBox();
  }

  #onSessionLost({ instanceId, isQuiet }: LostSession): void {
    const { connection, viewport } = this.#parts;
    // Requests of a session that has been replaced meanwhile tell nothing new.
    if (instanceId === "" || instanceId !== connection.instanceId) return;
    if (viewport.active !== "home") return;
    this.#owesNotice ||= !isQuiet;
    void this.#renew();
  }

  #renew(): Promise<void> {
    this.#renewal ??= this.#signInAnew()
      .finally(() => {
        this.#renewal = undefined;
      })
      // Only a new session is looked after at once: a server that starts anew has enough to do.
      .then((isRenewed) => void (isRenewed && this.check()));
    return this.#renewal;
  }

  async #signInAnew(): Promise<boolean> {
    const { messages, texts, viewport } = this.#parts;
    const { box } = messages;
    this.#renewals += 1;
    // Who looks at what is on the device doesn't wait for the server.
    const waiting: Waiting = viewport.isOfflineMode ? { mask: false } : {};
    const signIn: SignIn = this.#renewals > 1 ? { ok: false } : await this.signInAgain(waiting);
    const owesNotice = this.#owesNotice;
    this.#owesNotice = false;
    // A page that comes only now may ask something first. The notice must not take its place.
    const isAsked = messages.box !== undefined && messages.box !== box;
    // That says nothing of the session.
    if (!signIn.ok && signIn.failure && isPassing(signIn.failure)) this.#renewals = 0;
    if (!signIn.ok) {
      void this.#askHowToGoOn();
    } else if (owesNotice && !isAsked) {
      void messages.alert(texts.RESTORED_CONNECTION, texts.RESTORED_CONNECTION_NOTIFICATION);
    }
    return signIn.ok;
  }

  async #canReconnect(): Promise<boolean> {
    const { server, store } = this.#parts;
    const isFederated = server.entry.lastLoginType === "federated";
    if (isFederated) return store.user.userCredentialsStored;
    return (await this.#storedCredentials()) !== undefined;
  }

  /** Who works offline knows that there is no connection. */
  async #askHowToGoOn(): Promise<void> {
    if (!this.#parts.viewport.isOfflineMode) await this.#ask();
  }

  /** Nobody waits for the answer: what lost the connection is over, and a new try is its own. */
  async #ask(): Promise<void> {
    const { messages, session, texts, viewport } = this.#parts;
    if (viewport.active === "login" || this.#isBoxOpen) return;
    // Who was signed out before may still be on the way back.
    if (session.isLoggedIn) session.logout({ isFromUser: false });
    const canReconnect = await this.#canReconnect();
    if (session.isLoggedIn || this.#isBoxOpen) return;
    const choices = [
      ...(canReconnect ? [{ id: "reconnect", text: texts.RECONNECT }] : []),
      { id: "login", text: texts.LOGIN },
      { id: "offline", text: texts.SWITCH_TO_OFFLINE },
    ];
    // Without a line, only the last one works.
    const leading = choices.at(this.#isSilent ? -1 : 0);
    const buttons = choices.map((choice) =>
      choice === leading ? { ...choice, className: "applyBtn" } : choice,
    );
    this.#isBoxOpen = true;
    const answer = await messages.ask(
      texts.LOST_CONNECTION,
      texts.LOST_CONNECTION_INSTRUCTION,
      buttons,
      { isFirm: true },
    );
    this.#isBoxOpen = false;
    if (answer === "reconnect") await this.reconnect();
    if (answer === "login") viewport.show("login");
    if (answer === "offline") viewport.goOffline();
  }
}
