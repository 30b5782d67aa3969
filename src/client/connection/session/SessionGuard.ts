import { Events } from "../../../shared/core/Events.ts";
import { within } from "../../../shared/core/inTime.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { LoadMask } from "../../../shared/ui/LoadMask.ts";
import type { Messages } from "../../../shared/ui/Messages.ts";
import type { Device } from "../../device/Device.ts";
import type { Connection, RefusingSession } from "../Connection.ts";
import type { Server } from "../Server.ts";
import type { Sleep } from "../Sleep.ts";
import type { Viewport } from "../Viewport.ts";
import type { AutomaticSignIn } from "./AutomaticSignIn.ts";
import type { BiometricGate } from "./BiometricGate.ts";
import { KEEP_ALIVE_INTERVAL_MS, KeepAlive, type Pulse } from "./KeepAlive.ts";
import { RETRY_INTERVAL_MS, Retries } from "./Retries.ts";
import { isForNow, type Session, type SignIn } from "./Session.ts";

/**
 * When the client comes back from the background, requests wait at most this long for the check of the
 * session.
 */
const WAKING_PATIENCE_MS = 4000;

interface GuardParts {
  readonly automaticSignIn: AutomaticSignIn;
  readonly biometrics: BiometricGate;
  readonly connection: Connection;
  readonly device: Device;
  readonly mask: LoadMask;
  readonly messages: Messages;
  readonly server: Server;
  readonly session: Session;
  readonly sleep: Sleep;
  readonly texts: Texts;
  readonly viewport: Viewport;
}

/** The pause between two attempts if no user is waiting. */
const PAUSE_MS = 1000;

/** A response that has started to arrive may be stuck on a lost connection. */
const ARRIVAL_PATIENCE_MS = 10_000;

/**
 * Behind a load balancer, each machine may know only its own sessions, and requests may reach now one, now
 * another. After this many sessions in a row that were lost within this time, the client no longer signs in
 * by itself.
 */
const SHORT_SESSION_MS = 5000;
const MOST_SHORT_SESSIONS = 5;

/** The state of the connection and of the session. */
type Line =
  | "well"
  /** The server did not answer when it was last asked. */
  | "silent"
  /**
   * The client has tried to sign in again. Another attempt is useless until the server has confirmed the
   * session.
   */
  | "tried"
  | Renewal;

/** The session is lost, and the client is signing in again. */
interface Renewal {
  done: Promise<void>;
  /** The user has lost work with the session, and is told when it is back. */
  owesNotice: boolean;
}

/** Keeps the session alive, renews it when it is lost, and asks the user how to go on if that fails. */
export class SessionGuard {
  readonly #parts: GuardParts;
  readonly #keepAlive: KeepAlive;
  #line: Line = "well";
  #renewedAt = Number.NEGATIVE_INFINITY;
  /** How many sessions in a row were lost within `SHORT_SESSION_MS`. */
  #shortSessions = 0;
  readonly #retries = new Retries();
  /** The check of the session when the client comes back from the background. */
  #waking: Promise<void> | undefined;
  readonly events = new Events<{
    /** Fires regularly, for features that wait for an unreachable server. */
    retry: [];
    /** The server has just confirmed the session. Fires often while the client is in the foreground. */
    alive: [];
  }>();

  constructor(parts: GuardParts) {
    this.#parts = parts;
    const { connection, device, session, viewport } = parts;
    this.#keepAlive = new KeepAlive(connection);
    connection.hasLostSession = (refused) => this.#hasLost(refused);
    connection.onSilence = () => void this.#onSilence();
    connection.sessionCheck = async () => {
      await this.#waking;
      // Offline mode doesn't wait for the server.
      if (typeof this.#line === "object" && !viewport.isOfflineMode) await this.#line.done;
    };
    session.events.on("login", () => {
      if (this.#line === "silent") this.#line = "well";
      this.#closeBox();
      void this.check();
    });
    session.events.on("renewed", () => this.#closeBox());
    viewport.events.on("login", () => {
      this.#retries.begin();
      this.#closeBox();
    });
    viewport.events.on("offline", session.giveUp);
    device.life.on("resume", () => {
      this.#waking = within(WAKING_PATIENCE_MS, this.#onResume());
    });
    // The device was offline, not the server, so there is no need to spare the server.
    device.life.on("online", () => {
      this.#retries.begin();
      this.#retry();
    });
  }

  /**
   * The user is being asked how to go on. If the connection comes back first, the message closes by itself.
   */
  get isAsking(): boolean {
    const { messages, texts } = this.#parts;
    return messages.box?.title === texts.LOST_CONNECTION;
  }

  /** Checks the session regularly until the signal aborts. */
  start(signal?: AbortSignal): void {
    this.events.on("retry", this.#tryAgain, signal);
    const timers = [
      setInterval(this.#retry, RETRY_INTERVAL_MS),
      setInterval(() => void this.check(PAUSE_MS), KEEP_ALIVE_INTERVAL_MS),
    ];
    signal?.addEventListener("abort", () => timers.forEach(clearInterval), { once: true });
  }

  /** Checks the current session, or the lost one that the user may come back to. */
  async check(pauseMs = 0): Promise<void> {
    const { mask, session, sleep, viewport } = this.#parts;
    const isAwaited = session.visit !== undefined && viewport.active === "home";
    if (sleep.isSuspended || !(session.isLoggedIn || isAwaited)) return;
    if (typeof this.#line === "object") return this.#line.done;
    this.#retries.note();
    // The user is waiting for an answer that may still arrive, although another request has failed. So try
    // several times.
    const pulse = mask.isBlocking
      ? await this.#feelPulse(undefined, PAUSE_MS)
      : await this.#feelPulse(this.#line === "silent" ? 1 : undefined, pauseMs);
    // After a lost session, a user in offline mode is neither asked nor signed in.
    const isAway = viewport.isOfflineMode && !session.isLoggedIn;
    if (pulse === "alive" || !isAway) await this.#follow(pulse);
  }

  /** Continues with the old session if the server still knows it. Otherwise, signs in again. */
  async reconnect(): Promise<void> {
    const { automaticSignIn, mask, session, texts } = this.#parts;
    this.#forgetTry();
    // On a stalled connection, this takes long.
    await automaticSignIn.withinTap(() => mask.during(this.#reconnect, texts.LOADING));
    // Ask in offline mode, too, because the user wanted to reconnect.
    if (!session.isLoggedIn) void this.askHowToGoOn();
  }

  readonly #reconnect = async (givenUp: AbortSignal): Promise<void> => {
    const { biometrics, server, viewport } = this.#parts;
    const before = this.#line;
    // If the client started without a connection, it doesn't know yet how to sign in to the data set.
    if (server.hasFailed) await server.tryAgain();
    if (givenUp.aborted) return;
    if (!(await biometrics.pass())) return viewport.show("login");
    const pulse = await this.#feelPulse();
    if (givenUp.aborted && pulse !== "alive") return;
    // An earlier sign-in may be stuck on the lost connection.
    if (pulse && typeof before === "object" && this.#line === before) this.#line = "well";
    await this.#follow(pulse);
  };

  async #onResume(): Promise<void> {
    this.#retries.begin();
    this.#forgetTry();
    await this.#parts.biometrics.checkAgain();
    await this.check();
  }

  /** Call when another sign-in may succeed by now. */
  #forgetTry(): void {
    this.#shortSessions = 0;
    if (this.#line === "tried") this.#line = "well";
  }

  /**
   * A single request may just have taken too long. The connection is lost only if the server doesn't answer
   * the check either.
   */
  async #onSilence(): Promise<void> {
    if (!this.#parts.session.isLoggedIn) return;
    if ((await this.#feelPulse()) === "silent") this.#note("silent");
  }

  /** A running sign-in sets the state itself. */
  #note(line: "well" | "silent"): void {
    if (typeof this.#line === "object") return;
    if (this.#line !== "silent") this.#retries.begin();
    this.#line = line;
  }

  readonly #retry = (): void => {
    if (this.#parts.sleep.isSuspended || !this.#retries.isDue) return;
    this.#retries.note();
    this.events.fireEvent("retry");
  };

  readonly #tryAgain = (): void => {
    if (this.#line === "silent" && !this.#parts.viewport.isOfflineMode) void this.check();
  };

  /** Asks the server about the session. Returns undefined if the client has left that session meanwhile. */
  async #feelPulse(attempts?: number, pauseMs?: number): Promise<Pulse | undefined> {
    const { connection, session, sleep, viewport } = this.#parts;
    const { instanceId } = connection;
    const wasLoggedIn = session.isLoggedIn;
    const pulse = await this.#keepAlive.checkHeartbeat(attempts, pauseMs);
    // The long response that kept the server from answering may be arriving now. Wait until it is complete.
    if (pulse !== "silent" && !session.isLoggedIn)
      await within(ARRIVAL_PATIENCE_MS, connection.http.arrived());
    if (instanceId !== connection.instanceId || sleep.isSuspended) return undefined;
    // If the connection was given up meanwhile, or the user went to the sign-in page, an earlier answer no
    // longer counts.
    const isLeft = (wasLoggedIn && !session.isLoggedIn) || viewport.active === "login";
    return isLeft ? undefined : pulse;
  }

  /** Continues with a session that the server knows, and renews one that it doesn't. */
  async #follow(pulse: Pulse | undefined): Promise<void> {
    if (pulse === undefined) return;
    // A running sign-in decides how to go on.
    if (typeof this.#line === "object") return this.#line.done;
    const { connection, session } = this.#parts;
    if (pulse === "unknown") {
      // Requests from before the connection was lost are sent again in the next session.
      if (!session.isLoggedIn) connection.endRequests();
      return this.#renew();
    }
    const before = this.#line;
    this.#note(pulse === "silent" ? "silent" : "well");
    if (pulse === "silent") return this.#onLost();
    if (before === "silent" || !session.isLoggedIn) session.resume();
    this.#closeBox();
    this.events.fireEvent("alive");
  }

  #closeBox(): void {
    if (this.isAsking) this.#parts.messages.closeBox();
  }

  async #hasLost({ instanceId, owesNotice }: RefusingSession): Promise<boolean> {
    const { connection, session, viewport } = this.#parts;
    const isOver = () => instanceId === "" || instanceId !== connection.instanceId;
    const isKnownLost = isOver() || typeof this.#line === "object";
    // The session is valid, so the user lacks a permission. Another sign-in wouldn't change that.
    if (!isKnownLost && (await this.#keepAlive.isAlive())) return false;
    if (viewport.active !== "home") return true;
    if (!isOver()) void this.#renew({ owesNotice });
    // The session has been renewed already, but this request was not sent in it. Tell the user to try again.
    else if (owesNotice && session.isLoggedIn) this.#tellOfRenewal();
    return true;
  }

  #tellOfRenewal(): void {
    const { messages, texts } = this.#parts;
    void messages.alert(texts.RESTORED_CONNECTION, texts.RESTORED_CONNECTION_NOTIFICATION);
  }

  #renew({ owesNotice = false } = {}): Promise<void> {
    const before = this.#line;
    if (typeof before === "object") {
      before.owesNotice ||= owesNotice;
      return before.done;
    }
    const isShort = performance.now() - this.#renewedAt < SHORT_SESSION_MS;
    this.#shortSessions = isShort ? this.#shortSessions + 1 : 0;
    const isUseful = before !== "tried" && this.#shortSessions < MOST_SHORT_SESSIONS;
    const renewal = { done: Promise.resolve(), owesNotice };
    this.#line = renewal;
    renewal.done = this.#signInAnew(renewal, isUseful);
    return renewal.done;
  }

  async #signInAnew(renewal: Renewal, isUseful: boolean): Promise<void> {
    const { messages, server, session, viewport } = this.#parts;
    const { visit } = session;
    // When the user taps "Reconnect", another renewal starts.
    const isReplaced = () => this.#line !== renewal;
    if (isUseful) await server.renewDataSets();
    if (isReplaced()) return;
    // Another data set has taken the place of this one, so everything that was open is closed.
    if (visit ? visit.ended.aborted : server.entry.isLeft) {
      this.#line = "well";
      return viewport.isOfflineMode ? viewport.goOffline() : session.leave();
    }
    const { box } = messages;
    const signIn: SignIn = isUseful ? await this.#signIn(renewal) : { ok: false };
    if (isReplaced()) return;
    // A page that has just loaded may be asking the user something, which the notice must not replace.
    const isAsked = messages.box !== undefined && messages.box !== box;
    // A temporary failure says nothing about the session.
    this.#line = isForNow(signIn) ? "well" : "tried";
    if (!signIn.ok) return this.#onLost();
    this.#renewedAt = performance.now();
    if (renewal.owesNotice && !isAsked) this.#tellOfRenewal();
    // Check only a new session at once: a restarting server has enough to do.
    void this.check();
  }

  /**
   * A mask would interrupt the user's typing, so there is one only if the user has lost something. Requests
   * that are sent meanwhile show their own.
   */
  #signIn({ owesNotice }: Renewal): Promise<SignIn> {
    const { automaticSignIn, viewport } = this.#parts;
    const isAwaited = owesNotice && !viewport.isOfflineMode;
    return automaticSignIn.begin(isAwaited ? {} : { mask: false });
  }

  /** In offline mode, the user is asked only when they need the server. */
  #onLost(): void {
    const { session, viewport } = this.#parts;
    if (!viewport.isOfflineMode) void this.askHowToGoOn();
    // Until then, the client must not offer what requires a sign-in.
    else if (this.#line === "tried" && session.isLoggedIn) session.logout({ isFromUser: false });
  }

  /** Callers don't wait for the user's answer, because their own work has failed already. */
  async askHowToGoOn(): Promise<void> {
    const { automaticSignIn, connection, messages, session, texts, viewport } = this.#parts;
    if (viewport.active === "login" || this.isAsking) return;
    // A user who is signed out already may be signing in again, which another logout would abort.
    if (session.isLoggedIn) session.logout({ isFromUser: false });
    const canReconnect = await automaticSignIn.isPossible();
    if (session.isLoggedIn || this.isAsking) return;
    const choices = [
      ...(canReconnect ? [{ id: "reconnect", text: texts.RECONNECT }] : []),
      { id: "login", text: texts.LOGIN },
      { id: "offline", text: texts.SWITCH_TO_OFFLINE },
    ];
    // Without a connection, only the last choice works.
    const leading = choices.at(this.#line === "silent" ? -1 : 0);
    const buttons = choices.map((choice) =>
      choice === leading ? { ...choice, className: "applyBtn" } : choice,
    );
    const answer = await messages.ask(
      texts.LOST_CONNECTION,
      texts.LOST_CONNECTION_INSTRUCTION,
      buttons,
      { isFirm: true },
    );
    // If the user doesn't reconnect, requests stop waiting for the server.
    if (answer !== "reconnect" && !session.isLoggedIn) connection.endRequests();
    if (answer === "reconnect") await this.reconnect();
    if (answer === "login") viewport.show("login");
    if (answer === "offline") viewport.goOffline();
  }
}
