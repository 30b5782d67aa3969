import { within } from "../../shared/core/inTime.ts";
import { log } from "../../shared/core/log.ts";
import { oneAtATime } from "../../shared/core/oneAtATime.ts";
import type { Entrance } from "../connection/Entrance.ts";
import { isForNow, type SignIn, type Waiting } from "../connection/session/Session.ts";
import { keepText } from "../device/keepText.ts";
import type { HostGate } from "./HostGate.ts";
import type { Login } from "./Login.ts";

/**
 * If the user was on an offline page before a reload, the client waits no longer than this for the server.
 */
const OFFLINE_PATIENCE_MS = 4000;

/** Starts the client: signs the user in automatically if possible, and opens the first page. */
export class Start {
  readonly #entrance: Entrance;
  readonly #login: Login;
  readonly #gate: HostGate;
  /**
   * The automatic sign-in is repeated when the server can be reached, unless the user does something else
   * before.
   */
  isHeld = false;

  constructor(entrance: Entrance, login: Login, gate: HostGate) {
    this.#entrance = entrance;
    this.#login = login;
    this.#gate = gate;
  }

  async begin(): Promise<void> {
    const { device, mask, server, texts, user } = this.#entrance;
    const isFirst = this.#takeFirst();
    const returned = device.takeReturn();
    if (user.serverURL === "") return this.#showFirstPage();
    const connected = server.connect(user.serverURL);
    const work = (givenUp: AbortSignal) =>
      returned ? this.#finishSignIn(returned, givenUp) : this.#signIn({}, givenUp);
    // On a very slow connection, the user can cancel this and open the copies on the device.
    const signIn = isFirst ? undefined : await mask.during(work, texts.LOADING);
    if (signIn?.ok) return;
    this.#showFirstPage();
    this.isHeld = isForNow(signIn);
    // If the server is known to have failed, show that at once instead of the sign-in page.
    if (!server.hasFailed) await connected;
    // Don't leave the page while the user is typing a password or an address.
    const { page, password } = this.#login;
    const isTyping = page !== "mainLoginPage" || password !== "";
    if (!server.hasFailed || isTyping) return;
    this.#login.showSettingsDialog();
    this.isHeld = true;
    this.#gate.offer();
  }

  /** Call when the user does something else, so that no automatic sign-in interrupts them. */
  drop(): void {
    if (this.isHeld) this.#entrance.session.giveUp();
    this.isHeld = false;
  }

  /**
   * Repeats the automatic sign-in if the server could not be reached. Otherwise, the user would have to
   * reload the page.
   */
  readonly tryAgain = (): void => {
    const { server, viewport } = this.#entrance;
    if (viewport.active === "login" && (server.hasFailed || this.isHeld)) void this.#retry();
  };

  readonly #retry = oneAtATime(async () => {
    const { server, viewport } = this.#entrance;
    await server.tryAgain();
    if (server.hasFailed || !this.isHeld || viewport.active !== "login") return;
    // No mask, because this may happen often, and the page must stay usable.
    const signIn = await this.#signIn({ mask: false });
    if (signIn.ok || !this.isHeld) return;
    this.#login.showLoginPage();
    this.isHeld = isForNow(signIn);
  });

  /** After a reload of an offline page, the user stays offline, even without a connection. */
  #showFirstPage(): void {
    const { viewport } = this.#entrance;
    if (this.#wasOffline) viewport.goOffline();
    else viewport.show("login");
  }

  get #wasOffline(): boolean {
    return this.#entrance.device.page.hash.startsWith("#offline");
  }

  /**
   * Whether the client has just been reloaded in a prescribed language. That counts as a first start, without
   * an automatic sign-in.
   */
  #takeFirst(): boolean {
    const { texts } = this.#entrance.device;
    const isFirst = texts.getItem("firstLogin") === "true";
    if (isFirst) keepText(texts, "firstLogin", "false");
    return isFirst;
  }

  /** Continues the sign-in for which the identity service had replaced the client's page. */
  async #finishSignIn(returned: string, givenUp: AbortSignal): Promise<SignIn> {
    await this.#login.ready();
    if (givenUp.aborted) return { ok: false };
    return this.#login.conclude(await this.#entrance.session.finishFederated(returned));
  }

  async #signIn(waiting: Waiting, givenUp?: AbortSignal): Promise<SignIn> {
    const { automaticSignIn, server } = this.#entrance;
    if (!automaticSignIn.isWanted) return { ok: false };
    if (this.#wasOffline) {
      await within(OFFLINE_PATIENCE_MS, server.connected);
      if (server.status === "asking") return { ok: false };
    }
    await this.#login.ready();
    const { canRemember, isRefused } = this.#login.admission;
    const isBarred = server.status === "silent" || isRefused || !canRemember;
    // Check `isWanted` again, because the data set was not known before.
    if (isBarred || givenUp?.aborted || !automaticSignIn.isWanted) return { ok: false };
    log.debug("Attempting reconnection from initLogin.");
    return this.#login.conclude(await automaticSignIn.begin(waiting));
  }
}
