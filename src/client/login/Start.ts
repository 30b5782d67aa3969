import { within } from "../../shared/core/inTime.ts";
import { log } from "../../shared/core/log.ts";
import { oneAtATime } from "../../shared/core/oneAtATime.ts";
import type { Entrance } from "../connection/Entrance.ts";
import { isForNow, type SignIn, type Waiting } from "../connection/session/Session.ts";
import { keepText } from "../device/keepText.ts";
import type { HostGate } from "./HostGate.ts";
import type { Login } from "./Login.ts";

/** Who was looking at what is on the device waits for the server's first answer no longer than this. */
const OFFLINE_PATIENCE_MS = 4000;

/** The way to the first page for the user, past the sign-in if that of last time still serves. */
export class Start {
  readonly #entrance: Entrance;
  readonly #login: Login;
  readonly #gate: HostGate;
  /** It goes on as soon as the server can sign somebody in, unless the user does something. */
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
    // On a line that has stalled, there may still be what is on the device.
    const signIn = isFirst ? undefined : await mask.during(work, texts.LOADING);
    if (signIn?.ok) return;
    this.#showFirstPage();
    this.isHeld = isForNow(signIn);
    // What is known to have failed shows at once, without a glimpse of the sign-in.
    if (!server.hasFailed) await connected;
    // Nobody is taken from the password or the address that he or she is typing meanwhile.
    const { page, password } = this.#login;
    const isTyping = page !== "mainLoginPage" || password !== "";
    if (!server.hasFailed || isTyping) return;
    this.#login.showSettingsDialog();
    this.isHeld = true;
    this.#gate.offer();
  }

  /** The user has begun to do something else, and is not to be taken from it. */
  drop(): void {
    if (this.isHeld) this.#entrance.session.giveUp();
    this.isHeld = false;
  }

  /** Nobody has to start the client anew because the server could not be reached. */
  readonly tryAgain = (): void => {
    const { server, viewport } = this.#entrance;
    if (viewport.active === "login" && (server.hasFailed || this.isHeld)) void this.#retry();
  };

  readonly #retry = oneAtATime(async () => {
    const { server, viewport } = this.#entrance;
    await server.tryAgain();
    if (server.hasFailed || !this.isHeld || viewport.active !== "login") return;
    // The page stays usable meanwhile, however often this is tried.
    const signIn = await this.#signIn({ mask: false });
    if (signIn.ok || !this.isHeld) return;
    this.#login.showLoginPage();
    this.isHeld = isForNow(signIn);
  });

  /** Who was looking at what is on the device goes on with that: a reload needs no line either. */
  #showFirstPage(): void {
    const { viewport } = this.#entrance;
    if (this.#wasOffline) viewport.goOffline();
    else viewport.show("login");
  }

  get #wasOffline(): boolean {
    return this.#entrance.device.page.hash.startsWith("#offline");
  }

  /** The start after a change of language counts as a first one, once. */
  #takeFirst(): boolean {
    const { texts } = this.#entrance.device;
    const isFirst = texts.getItem("firstLogin") === "true";
    if (isFirst) keepText(texts, "firstLogin", "false");
    return isFirst;
  }

  /** Goes on with the sign-in for which the client's own page had left. */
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
    // Which data set it is has turned out only now.
    if (isBarred || givenUp?.aborted || !automaticSignIn.isWanted) return { ok: false };
    log.debug("Attempting reconnection from initLogin.");
    return this.#login.conclude(await automaticSignIn.begin(waiting));
  }
}
