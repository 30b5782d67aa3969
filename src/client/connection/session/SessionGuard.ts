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

/** Nobody who comes back to the client waits longer until his or her session was looked after. */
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

/** Between two questions for the session that no user waits for. */
const PAUSE_MS = 1000;

/** An answer that has begun to come may still hang on a line that was lost. */
const ARRIVAL_PATIENCE_MS = 10_000;

/**
 * Several machines may share an address, and each know its own sessions alone. While one of them is taken out,
 * requests reach now this one, now another. After so many sessions that were each lost within this time, the next
 * one is no use.
 */
const SHORT_SESSION_MS = 5000;
const MOST_SHORT_SESSIONS = 5;

/** How the line to the server stands, and the session at its end. */
type Line =
  /** Nothing is known to be wrong. */
  | "well"
  /** The server gave no answer when it was asked last. */
  | "silent"
  /** It was signed in anew. Until the server has known that session, another sign-in is no use. */
  | "tried"
  | Renewal;

/** The session is lost, and a sign-in under way. */
interface Renewal {
  done: Promise<void>;
  /** Somebody lost work with the session and is to be told that it is back. */
  owesNotice: boolean;
}

/** Watches over the session: keeps it alive, renews it, and asks the user when both fail. */
export class SessionGuard {
  readonly #parts: GuardParts;
  readonly #keepAlive: KeepAlive;
  #line: Line = "well";
  #renewedAt = Number.NEGATIVE_INFINITY;
  /** How many in a row were lost at once. */
  #shortSessions = 0;
  readonly #retries = new Retries();
  /** Whoever comes back to the client has the session looked after. */
  #waking: Promise<void> | undefined;
  readonly events = new Events<{
    /** Fires now and then, for whoever waits until a server that has failed is back. */
    retry: [];
    /** The server has just known the session. While the client is before its user, it is often asked. */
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
      // Who looks at what is on the device doesn't wait for the server.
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
    // It was the device that had no line, and not the server that needs room.
    device.life.on("online", () => {
      this.#retries.begin();
      this.#retry();
    });
  }

  /** The user is being asked how to go on. If the connection comes back first, all goes on by itself. */
  get isAsking(): boolean {
    const { messages, texts } = this.#parts;
    return messages.box?.title === texts.LOST_CONNECTION;
  }

  /** Checks the session now and then until the signal ends it. */
  start(signal?: AbortSignal): void {
    this.events.on("retry", this.#tryAgain, signal);
    const timers = [
      setInterval(this.#retry, RETRY_INTERVAL_MS),
      setInterval(() => void this.check(PAUSE_MS), KEEP_ALIVE_INTERVAL_MS),
    ];
    signal?.addEventListener("abort", () => timers.forEach(clearInterval), { once: true });
  }

  /** Looks after the session, or after the one that was lost and that the user may come back to. */
  async check(pauseMs = 0): Promise<void> {
    const { mask, session, sleep, viewport } = this.#parts;
    const isAwaited = session.visit !== undefined && viewport.active === "home";
    if (sleep.isSuspended || !(session.isLoggedIn || isAwaited)) return;
    if (typeof this.#line === "object") return this.#line.done;
    this.#retries.note();
    // What somebody waits for may still come, though something else has had no answer.
    const pulse = mask.isBlocking
      ? await this.#feelPulse(undefined, PAUSE_MS)
      : await this.#feelPulse(this.#line === "silent" ? 1 : undefined, pauseMs);
    // Who works offline is neither asked nor signed in by this.
    const isAway = viewport.isOfflineMode && !session.isLoggedIn;
    if (pulse === "alive" || !isAway) await this.#follow(pulse);
  }

  /** Goes on with the old session if the server still knows it, else signs in again. */
  async reconnect(): Promise<void> {
    const { automaticSignIn, mask, session, texts } = this.#parts;
    this.#forgetTry();
    // On a line that has stalled, it takes long to learn that.
    await automaticSignIn.withinTap(() => mask.during(this.#reconnect, texts.LOADING));
    // Who works offline is asked too, having wanted to come back.
    if (!session.isLoggedIn) void this.askHowToGoOn();
  }

  readonly #reconnect = async (givenUp: AbortSignal): Promise<void> => {
    const { biometrics, server, viewport } = this.#parts;
    const before = this.#line;
    // Who started without a line is yet to hear what the data set asks for.
    if (server.hasFailed) await server.tryAgain();
    if (givenUp.aborted) return;
    if (!(await biometrics.pass())) return viewport.show("login");
    const pulse = await this.#feelPulse();
    if (givenUp.aborted && pulse !== "alive") return;
    // A sign-in from before may hang on the line that was lost.
    if (pulse && typeof before === "object" && this.#line === before) this.#line = "well";
    await this.#follow(pulse);
  };

  async #onResume(): Promise<void> {
    this.#retries.begin();
    this.#forgetTry();
    await this.#parts.biometrics.checkAgain();
    await this.check();
  }

  /** Things may stand otherwise by now. */
  #forgetTry(): void {
    this.#shortSessions = 0;
    if (this.#line === "tried") this.#line = "well";
  }

  /** A single question may have taken too long. Only when nothing else is answered, the line is gone. */
  async #onSilence(): Promise<void> {
    if (!this.#parts.session.isLoggedIn) return;
    if ((await this.#feelPulse()) === "silent") this.#note("silent");
  }

  /** A sign-in that is under way will tell more. */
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

  /** Asks the server for the session. Gives nothing if meanwhile that is nobody's any more. */
  async #feelPulse(attempts?: number, pauseMs?: number): Promise<Pulse | undefined> {
    const { connection, session, sleep, viewport } = this.#parts;
    const { instanceId } = connection;
    const wasLoggedIn = session.isLoggedIn;
    const pulse = await this.#keepAlive.checkHeartbeat(attempts, pauseMs);
    // What has kept the server from saying so may just be coming in, and takes longer.
    if (pulse !== "silent" && !session.isLoggedIn)
      await within(ARRIVAL_PATIENCE_MS, connection.http.arrived());
    if (instanceId !== connection.instanceId || sleep.isSuspended) return undefined;
    // The connection was given up meanwhile, or the user has turned to the sign-in page: what the
    // server said before brings nobody back.
    const isLeft = (wasLoggedIn && !session.isLoggedIn) || viewport.active === "login";
    return isLeft ? undefined : pulse;
  }

  /** Goes on with a session that lives, and renews one that the server no longer knows. */
  async #follow(pulse: Pulse | undefined): Promise<void> {
    if (pulse === undefined) return;
    // A sign-in that is under way will tell more.
    if (typeof this.#line === "object") return this.#line.done;
    const { connection, session } = this.#parts;
    if (pulse === "unknown") {
      // What was asked before the line was lost is asked again in the next session.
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
    // Another sign-in would bring no right that the user lacks.
    if (!isKnownLost && (await this.#keepAlive.isAlive())) return false;
    if (viewport.active !== "home") return true;
    if (!isOver()) void this.#renew({ owesNotice });
    // In the session that has taken its place, nobody has asked for this yet.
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
    // Whoever taps on Reconnect has another one begin.
    const isReplaced = () => this.#line !== renewal;
    if (isUseful) await server.renewDataSets();
    if (isReplaced()) return;
    // Another data set has taken the place of this one, and all that was open is closed.
    if (visit ? visit.ended.aborted : server.entry.isLeft) {
      this.#line = "well";
      return viewport.isOfflineMode ? viewport.goOffline() : session.leave();
    }
    const { box } = messages;
    const signIn: SignIn = isUseful ? await this.#signIn(renewal) : { ok: false };
    if (isReplaced()) return;
    // A page that comes only now may ask something first. The notice must not take its place.
    const isAsked = messages.box !== undefined && messages.box !== box;
    // That says nothing of the session.
    this.#line = isForNow(signIn) ? "well" : "tried";
    if (!signIn.ok) return this.#onLost();
    this.#renewedAt = performance.now();
    if (renewal.owesNotice && !isAsked) this.#tellOfRenewal();
    // Only a new session is looked after at once: a server that starts anew has enough to do.
    void this.check();
  }

  /**
   * Who has lost nothing doesn't wait for it, and a mask would take the letters of who types. What is asked
   * meanwhile waits under its own.
   */
  #signIn({ owesNotice }: Renewal): Promise<SignIn> {
    const { automaticSignIn, viewport } = this.#parts;
    const isAwaited = owesNotice && !viewport.isOfflineMode;
    return automaticSignIn.begin(isAwaited ? {} : { mask: false });
  }

  /** Who works offline is asked only once he or she wants something of the server. */
  #onLost(): void {
    const { session, viewport } = this.#parts;
    if (!viewport.isOfflineMode) void this.askHowToGoOn();
    // Until then, nothing is offered for which the server wants a sign-in.
    else if (this.#line === "tried" && session.isLoggedIn) session.logout({ isFromUser: false });
  }

  /** Nobody waits for the answer: what lost the connection is over, and a new try is its own. */
  async askHowToGoOn(): Promise<void> {
    const { automaticSignIn, connection, messages, session, texts, viewport } = this.#parts;
    if (viewport.active === "login" || this.isAsking) return;
    // Who was signed out before may still be on the way back.
    if (session.isLoggedIn) session.logout({ isFromUser: false });
    const canReconnect = await automaticSignIn.isPossible();
    if (session.isLoggedIn || this.isAsking) return;
    const choices = [
      ...(canReconnect ? [{ id: "reconnect", text: texts.RECONNECT }] : []),
      { id: "login", text: texts.LOGIN },
      { id: "offline", text: texts.SWITCH_TO_OFFLINE },
    ];
    // Without a line, only the last one works.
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
    // Who goes elsewhere waits for nothing any more.
    if (answer !== "reconnect" && !session.isLoggedIn) connection.endRequests();
    if (answer === "reconnect") await this.reconnect();
    if (answer === "login") viewport.show("login");
    if (answer === "offline") viewport.goOffline();
  }
}
