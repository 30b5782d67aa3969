import { EventEmitter } from "../../../shared/core/EventEmitter.ts";
import { waitAtMost } from "../../../shared/core/withTimeout.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { LoadMask } from "../../../shared/ui/LoadMask.ts";
import type { Messages } from "../../../shared/ui/Messages.ts";
import type { Device } from "../../device/Device.ts";
import type { BackgroundMonitor } from "../BackgroundMonitor.ts";
import type { Connection, RefusedRequest } from "../Connection.ts";
import type { MainPageState } from "../MainPageState.ts";
import type { Server } from "../Server.ts";
import type { AutomaticSignIn } from "./AutomaticSignIn.ts";
import type { BiometricCheck } from "./BiometricCheck.ts";
import { type HeartbeatResult, KEEP_ALIVE_INTERVAL_MS, KeepAlive } from "./KeepAlive.ts";
import { RETRY_INTERVAL_MS, RetrySchedule } from "./RetrySchedule.ts";
import { hasFailedTemporarily, type Session, type SignInResult } from "./Session.ts";

/**
 * When the client comes back from the background, requests wait at most this long for the check of the
 * session.
 */
const RESUME_TIMEOUT_MS = 4000;

interface GuardDependencies {
  readonly automaticSignIn: AutomaticSignIn;
  readonly biometrics: BiometricCheck;
  readonly connection: Connection;
  readonly device: Device;
  readonly mask: LoadMask;
  readonly messages: Messages;
  readonly server: Server;
  readonly session: Session;
  readonly background: BackgroundMonitor;
  readonly texts: Texts;
  readonly mainPage: MainPageState;
}

/** The pause between two checks of the session if no user is waiting. */
const ATTEMPT_PAUSE_MS = 1000;

/**
 * A response that is still arriving may be stuck on a lost connection, so the client waits no longer than
 * this for it.
 */
const ARRIVAL_TIMEOUT_MS = 10_000;

/**
 * Sessions that are lost within this time count as short. After several short ones in a row, the client stops
 * signing in automatically. This happens behind load balancers if each machine knows only its own sessions.
 */
const SHORT_SESSION_MS = 5000;
const MAX_SHORT_SESSIONS = 5;

type ConnectionState =
  | "connected"
  /** The server did not answer the last check. */
  | "silent"
  /**
   * The client has tried to sign in again, successfully or not. It doesn't try another time until the server
   * has confirmed a session.
   */
  | "tried"
  | Renewal;

/** The session is lost, and the client is signing in again. */
interface Renewal {
  done: Promise<void>;
  /** A request of the user has failed. When the session is renewed, a message asks them to try again. */
  shouldNotifyUser: boolean;
}

/** Keeps the session alive, renews it when it is lost, and asks the user how to continue if that fails. */
export class SessionGuard {
  readonly #dependencies: GuardDependencies;
  readonly #keepAlive: KeepAlive;
  #state: ConnectionState = "connected";
  /** When the last lost session was renewed, or confirmed by the server after all. */
  #recoveredAt = Number.NEGATIVE_INFINITY;
  /** How many sessions in a row were lost within `SHORT_SESSION_MS`. */
  #shortSessionCount = 0;
  readonly #retrySchedule = new RetrySchedule();
  /** The check of the session when the client comes back from the background. */
  #resumeCheck: Promise<void> | undefined;
  readonly events = new EventEmitter<{
    /** Fires regularly. Features that wait for an unreachable server then repeat their requests. */
    retry: [];
    /** The server has just confirmed the session. Fires often while the client is in the foreground. */
    alive: [];
  }>();

  constructor(dependencies: GuardDependencies) {
    this.#dependencies = dependencies;
    const { connection, device, session, mainPage } = dependencies;
    this.#keepAlive = new KeepAlive(connection);
    connection.hasLostSession = (refused) => this.#hasLostSession(refused);
    connection.onNoResponse = () => void this.#checkAfterNoResponse();
    connection.waitForSessionCheck = async () => {
      await this.#resumeCheck;
      // Offline mode doesn't wait for the server.
      if (typeof this.#state === "object" && !mainPage.isOfflineMode) await this.#state.done;
    };
    session.events.on("signedin", () => {
      if (this.#state === "silent") this.#state = "connected";
      this.#closeLostConnectionMessage();
      void this.checkSession();
    });
    session.events.on("renewed", () => this.#closeLostConnectionMessage());
    mainPage.events.on("loginshown", () => {
      this.#retrySchedule.reset();
      this.#closeLostConnectionMessage();
    });
    mainPage.events.on("offline", session.cancelSignIn);
    device.lifecycle.on("resume", () => {
      this.#resumeCheck = waitAtMost(RESUME_TIMEOUT_MS, this.#checkAfterResume());
    });
    // The device was offline, not the server. So there is no risk of overloading the server, and the client
    // can retry at once.
    device.lifecycle.on("online", () => {
      this.#retrySchedule.reset();
      this.#fireRetryIfDue();
    });
  }

  /**
   * Whether the message about a lost connection is open. It closes automatically when the connection is back.
   */
  get isLostConnectionShown(): boolean {
    const { messages, texts } = this.#dependencies;
    return messages.box?.title === texts.LOST_CONNECTION;
  }

  /** Checks the session regularly until the signal aborts. */
  startSessionChecks(signal?: AbortSignal): void {
    this.events.on("retry", this.#checkLostConnection, signal);
    const timers = [
      setInterval(this.#fireRetryIfDue, RETRY_INTERVAL_MS),
      setInterval(() => void this.checkSession(ATTEMPT_PAUSE_MS), KEEP_ALIVE_INTERVAL_MS),
    ];
    signal?.addEventListener("abort", () => timers.forEach(clearInterval), { once: true });
  }

  /** Checks the current session, or the lost one that the user may come back to. */
  async checkSession(pauseMs = 0): Promise<void> {
    const { mask, session, background, mainPage } = this.#dependencies;
    const canReturn = session.visit !== undefined && mainPage.active === "home";
    if (background.isSuspended || !(session.isLoggedIn || canReturn)) return;
    if (typeof this.#state === "object") return this.#state.done;
    this.#retrySchedule.recordAttempt();
    // A mask means that the user is waiting for an answer, which may still arrive although another request
    // has failed. So try several times.
    const heartbeat = mask.isBlocking
      ? await this.#checkHeartbeat(undefined, ATTEMPT_PAUSE_MS)
      : await this.#checkHeartbeat(this.#state === "silent" ? 1 : undefined, pauseMs);
    // Don't disturb a signed-out user in offline mode with messages or an automatic sign-in.
    const isSignedOutOffline = mainPage.isOfflineMode && !session.isLoggedIn;
    if (heartbeat === "alive" || !isSignedOutOffline) await this.#continueOrRenewSession(heartbeat);
  }

  /** Continues with the old session if the server still knows it. Otherwise, signs in again. */
  async reconnect(): Promise<void> {
    const { automaticSignIn, mask, session, texts } = this.#dependencies;
    this.#allowNewSignIn();
    // The user can cancel the reconnection, because it takes long on a slow connection.
    await automaticSignIn.runWithSignInWindow(() =>
      mask.runCancellable(this.#reconnectUnlessCancelled, texts.LOADING),
    );
    // The user wanted to reconnect, so ask them how to continue, even in offline mode.
    if (!session.isLoggedIn) void this.askHowToContinue();
  }

  readonly #reconnectUnlessCancelled = async (cancelled: AbortSignal): Promise<void> => {
    const { biometrics, server, mainPage } = this.#dependencies;
    const before = this.#state;
    // If the client started without a connection, it doesn't know yet how to sign in to the data set.
    if (server.isUnavailable) await server.retryConnect();
    if (cancelled.aborted) return;
    if (!(await biometrics.verifyUser())) return mainPage.show("login");
    const heartbeat = await this.#checkHeartbeat();
    if (cancelled.aborted && heartbeat !== "alive") return;
    // An earlier sign-in may be stuck on the lost connection. Allow another one.
    if (heartbeat && typeof before === "object" && this.#state === before)
      this.#state = "connected";
    await this.#continueOrRenewSession(heartbeat);
  };

  async #checkAfterResume(): Promise<void> {
    this.#retrySchedule.reset();
    this.#allowNewSignIn();
    await this.#dependencies.biometrics.refreshState();
    await this.checkSession();
  }

  /** Call when another sign-in may succeed by now. */
  #allowNewSignIn(): void {
    this.#shortSessionCount = 0;
    if (this.#state === "tried") this.#state = "connected";
  }

  /**
   * A single request may just have taken too long. The connection is lost only if the server doesn't answer
   * the check either.
   */
  async #checkAfterNoResponse(): Promise<void> {
    if (!this.#dependencies.session.isLoggedIn) return;
    if ((await this.#checkHeartbeat()) === "silent") this.#setConnectionState("silent");
  }

  /** Does nothing during a sign-in, which sets the state itself. */
  #setConnectionState(state: "connected" | "silent"): void {
    if (typeof this.#state === "object") return;
    if (this.#state !== "silent") this.#retrySchedule.reset();
    this.#state = state;
  }

  readonly #fireRetryIfDue = (): void => {
    if (this.#dependencies.background.isSuspended || !this.#retrySchedule.isDue) return;
    this.#retrySchedule.recordAttempt();
    this.events.fireEvent("retry");
  };

  readonly #checkLostConnection = (): void => {
    if (this.#state === "silent" && !this.#dependencies.mainPage.isOfflineMode)
      void this.checkSession();
  };

  /** Asks the server about the session. Returns undefined if the client has left that session meanwhile. */
  async #checkHeartbeat(attempts?: number, pauseMs?: number): Promise<HeartbeatResult | undefined> {
    const { connection, session, background, mainPage } = this.#dependencies;
    const { instanceId } = connection;
    const wasLoggedIn = session.isLoggedIn;
    const heartbeat = await this.#keepAlive.checkHeartbeat(attempts, pauseMs);
    // The connection had seemed lost, perhaps because the server was busy with a long response. If that is
    // arriving now, wait until it is complete.
    if (heartbeat !== "silent" && !session.isLoggedIn)
      await waitAtMost(ARRIVAL_TIMEOUT_MS, connection.http.waitForIncomingResponses());
    if (instanceId !== connection.instanceId || background.isSuspended) return undefined;
    // Ignore the answer if the user was signed out meanwhile, or has gone to the sign-in page.
    const isLeft = (wasLoggedIn && !session.isLoggedIn) || mainPage.active === "login";
    return isLeft ? undefined : heartbeat;
  }

  /** Continues with a session that the server knows, and renews one that it doesn't. */
  async #continueOrRenewSession(heartbeat: HeartbeatResult | undefined): Promise<void> {
    if (heartbeat === undefined) return;
    // A sign-in is already running. Wait for its result.
    if (typeof this.#state === "object") return this.#state.done;
    const { connection, session } = this.#dependencies;
    if (heartbeat === "unknown") {
      // Abort the requests from before the connection was lost. They are sent again in the next session.
      if (!session.isLoggedIn) connection.abortRequests();
      return this.#renewSession();
    }
    const before = this.#state;
    this.#setConnectionState(heartbeat === "silent" ? "silent" : "connected");
    if (heartbeat === "silent") return this.#handleLostConnection();
    if (before === "silent" || !session.isLoggedIn) {
      this.#recoveredAt = performance.now();
      session.resume();
    }
    this.#closeLostConnectionMessage();
    this.events.fireEvent("alive");
  }

  #closeLostConnectionMessage(): void {
    if (this.isLostConnectionShown) this.#dependencies.messages.closeBox();
  }

  async #hasLostSession({ instanceId, shouldNotifyUser }: RefusedRequest): Promise<boolean> {
    const { connection, session, mainPage } = this.#dependencies;
    const isSessionReplaced = () => instanceId === "" || instanceId !== connection.instanceId;
    const isKnownLost = isSessionReplaced() || typeof this.#state === "object";
    // The session is valid, so the user lacks a permission. Another sign-in wouldn't change that.
    if (!isKnownLost && (await this.#keepAlive.isSessionAlive())) return false;
    if (mainPage.active !== "home") return true;
    if (!isSessionReplaced()) void this.#renewSession({ shouldNotifyUser });
    // Another request has already renewed the session. Ask the user to repeat this one.
    else if (shouldNotifyUser && session.isLoggedIn) this.#notifyOfRenewal();
    return true;
  }

  #notifyOfRenewal(): void {
    const { messages, texts } = this.#dependencies;
    void messages.alert(texts.RESTORED_CONNECTION, texts.RESTORED_CONNECTION_NOTIFICATION);
  }

  #renewSession({ shouldNotifyUser = false } = {}): Promise<void> {
    const before = this.#state;
    if (typeof before === "object") {
      before.shouldNotifyUser ||= shouldNotifyUser;
      return before.done;
    }
    const isShort = performance.now() - this.#recoveredAt < SHORT_SESSION_MS;
    this.#shortSessionCount = isShort ? this.#shortSessionCount + 1 : 0;
    const shouldSignIn = before !== "tried" && this.#shortSessionCount < MAX_SHORT_SESSIONS;
    const renewal = { done: Promise.resolve(), shouldNotifyUser };
    this.#state = renewal;
    renewal.done = this.#runRenewal(renewal, shouldSignIn);
    return renewal.done;
  }

  async #runRenewal(renewal: Renewal, shouldSignIn: boolean): Promise<void> {
    const { messages, server, session, mainPage } = this.#dependencies;
    const { visit } = session;
    // If the user taps "Reconnect" meanwhile, another renewal replaces this one.
    const isReplaced = () => this.#state !== renewal;
    if (shouldSignIn) await server.reloadDataSets();
    if (isReplaced()) return;
    // The server no longer has the user's data set, so close everything that was open.
    if (visit ? visit.ended.aborted : server.savedSettings.isLeft) {
      this.#state = "connected";
      return mainPage.isOfflineMode ? mainPage.goOffline() : session.endVisit();
    }
    const { box } = messages;
    const signIn: SignInResult = shouldSignIn
      ? await this.#signInAutomatically(renewal)
      : { ok: false };
    if (isReplaced()) return;
    // `#notifyOfRenewal` must not replace a message that has opened during the sign-in.
    const isOtherMessageOpen = messages.box !== undefined && messages.box !== box;
    // After a temporary failure, allow another sign-in, because it may succeed.
    this.#state = hasFailedTemporarily(signIn) ? "connected" : "tried";
    if (!signIn.ok) return this.#handleLostConnection();
    this.#recoveredAt = performance.now();
    if (renewal.shouldNotifyUser && !isOtherMessageOpen) this.#notifyOfRenewal();
    // Check the new session at once. After a failed sign-in, there is no such check, because it would add to
    // the load of a restarting server.
    void this.checkSession();
  }

  /**
   * Shows a mask only if a request of the user has failed. Otherwise, the mask would interrupt the user's
   * typing.
   */
  #signInAutomatically({ shouldNotifyUser }: Renewal): Promise<SignInResult> {
    const { automaticSignIn, mainPage } = this.#dependencies;
    const isAwaited = shouldNotifyUser && !mainPage.isOfflineMode;
    return automaticSignIn.signIn(isAwaited ? {} : { mask: false });
  }

  /** Asks the user how to continue. In offline mode, this waits until they need the server. */
  #handleLostConnection(): void {
    const { session, mainPage } = this.#dependencies;
    if (!mainPage.isOfflineMode) void this.askHowToContinue();
    // Sign the user out, so that the client offers nothing that needs the server.
    else if (this.#state === "tried" && session.isLoggedIn) session.suspend();
  }

  /** Lets the user choose whether to reconnect, to sign in or to work offline. */
  async askHowToContinue(): Promise<void> {
    const { automaticSignIn, connection, messages, session, texts, mainPage } = this.#dependencies;
    if (mainPage.active === "login" || this.isLostConnectionShown) return;
    // Don't suspend the session twice, because that would abort a sign-in that is already running.
    if (session.isLoggedIn) session.suspend();
    const canReconnect = await automaticSignIn.isPossible();
    if (session.isLoggedIn || this.isLostConnectionShown) return;
    const choices = [
      ...(canReconnect ? [{ id: "reconnect", text: texts.RECONNECT }] : []),
      { id: "login", text: texts.LOGIN },
      { id: "offline", text: texts.SWITCH_TO_OFFLINE },
    ];
    // Highlight the best choice: offline mode if there is no connection, otherwise the first button.
    const primaryChoice = choices.at(this.#state === "silent" ? -1 : 0);
    const buttons = choices.map((choice) =>
      choice === primaryChoice ? { ...choice, className: "applyBtn" } : choice,
    );
    const answer = await messages.ask(
      texts.LOST_CONNECTION,
      texts.LOST_CONNECTION_INSTRUCTION,
      buttons,
      { requiresAnswer: true },
    );
    // If the user doesn't want to reconnect, abort the requests that still wait for the server.
    if (answer !== "reconnect" && !session.isLoggedIn) connection.abortRequests();
    if (answer === "reconnect") await this.reconnect();
    if (answer === "login") mainPage.show("login");
    if (answer === "offline") mainPage.goOffline();
  }
}
