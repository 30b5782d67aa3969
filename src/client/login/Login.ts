import { withoutUnseen } from "../../shared/core/fold.ts";
import { within } from "../../shared/core/inTime.ts";
import { log } from "../../shared/core/log.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readAddress } from "../connection/addresses.ts";
import type { Entrance } from "../connection/Entrance.ts";
import { isRefusedSignIn } from "../connection/Failure.ts";
import type { StyleSettings } from "../connection/StyleSettings.ts";
import type { Credentials } from "../connection/session/Credentials.ts";
import { isForNow, type SignIn, type Waiting } from "../connection/session/Session.ts";
import { describeRefusal } from "./refusal.ts";

/** Who was looking at what is on the device waits for the server's first answer no longer than this. */
const OFFLINE_PATIENCE_MS = 4000;
/** Says whether to keep somebody signed in whose sign-in takes the page along. */
const REMEMBER_KEY = "rememberMe";

const LOCKED_CREDENTIALS =
  "Issue retrieving encrypted credentials. Re-typing the username and password may work but it may not be remembered";

export type LoginPage = "mainLoginPage" | "loginSettingsPage";

/** The sign-in page, and behind it the page on which the user chooses the server. */
export class Login {
  readonly #entrance: Entrance;
  readonly #hasUnfinished: () => boolean;
  /** Whether the user gives up what waits behind the sign-in, while that is asked. */
  #question: Promise<boolean> | undefined;
  /** Settles when the data set's rules for devices are in force. */
  #policy = Promise.resolve();
  #retry: Promise<void> | undefined;
  /** The way to a sign-in of the host's own, while that is looked for and the user asked. */
  #gateOffer: Promise<void> | undefined;
  /** The start goes on as soon as the server can sign somebody in, unless the user does something. */
  #isStartHeld = false;
  page: LoginPage = "mainLoginPage";
  /** What stands in the field for the server's address. */
  address = "";
  userName = "";
  password = "";
  rememberMe = false;
  /** Whose password is stored. */
  storedName = "";
  /** Why the last try let nobody in; empty once the user goes on. */
  refusal = "";
  /** The device is rooted, and the data set admits no such device. Nothing else is shown from then on. */
  isRefused = false;

  /** `hasUnfinished` tells whether who has lost the session had begun something. */
  constructor(entrance: Entrance, hasUnfinished: () => boolean) {
    this.#entrance = entrance;
    this.#hasUnfinished = hasUnfinished;
    observeFields(this);
    entrance.server.events.on("settingsloaded", (settings) => {
      this.#policy = this.#applyPolicy(settings);
    });
    entrance.server.events.on("left", ({ isOtherServer }) => {
      // What was typed for one server is no business of another.
      if (isOtherServer) this.password = "";
      // It may not answer, and then nothing else would tell that no password is kept for it.
      void this.#readStored();
    });
    entrance.viewport.events.on("login", this.showLoginPage);
    entrance.viewport.events.on("login", this.#tryAgain);
    entrance.viewport.events.on("login", () => {
      void this.#recall();
      if (!entrance.session.visit && !entrance.server.hasFailed) return;
      // Who has lost the session may have lost the host's with it, and find other ways in than before.
      this.#offerGate();
      void entrance.server.findAgain();
    });
    entrance.guard.events.on("retry", this.#tryAgain);
    entrance.device.life.on("resume", this.#tryAgain);
    entrance.device.page.moved.on("moved", this.#forgetPage);
    entrance.device.life.on("resume", () => {
      // In another tab, somebody else may have signed in meanwhile.
      void this.#recall();
      if (entrance.viewport.active === "login") void entrance.server.findAgain();
    });
    entrance.session.events.on("userlogout", () => {
      this.rememberMe = entrance.user.rememberMe;
      void this.#recall();
    });
  }

  /** From the start of the client to the first page for the user. */
  async start(): Promise<void> {
    const { device, mask, server, texts, user } = this.#entrance;
    const isFirstLogin = this.#takeFirstLogin();
    const returned = device.takeReturn();
    this.rememberMe = this.#takeChoice() ?? user.rememberMe;
    this.address = user.serverURL;
    if (user.serverURL === "") return this.#showFirstPage();
    const connected = server.connect(user.serverURL);
    const work = (givenUp: AbortSignal) =>
      returned ? this.#finishSignIn(returned, givenUp) : this.#signInAutomatically({}, givenUp);
    // On a line that has stalled, there may still be what is on the device.
    const signIn = isFirstLogin ? undefined : await mask.during(work, texts.LOADING);
    if (signIn?.ok) return;
    this.#showFirstPage();
    this.#isStartHeld = isForNow(signIn);
    // What is known to have failed shows at once, without a glimpse of the sign-in.
    if (!server.hasFailed) await connected;
    // Nobody is taken from the password or the address that he or she is typing meanwhile.
    const isTyping = this.page !== "mainLoginPage" || this.password !== "";
    if (!server.hasFailed || isTyping) return;
    this.showSettingsDialog();
    this.#isStartHeld = true;
    this.#offerGate();
  }

  /** The server has let somebody in before and fails now: all that works is what the device keeps. */
  get offersOfflineFirst(): boolean {
    const { server } = this.#entrance;
    return server.hasFailed && server.entry.lastLoginType !== undefined;
  }

  /** There is a password from last time, which an empty field stands for. */
  get hasStoredPassword(): boolean {
    return this.storedName !== "" && this.storedName === this.userName.trim();
  }

  /** At the start, nobody need type anything: the sign-in of last time still serves. */
  get canBeAutomatic(): boolean {
    const { server, user } = this.#entrance;
    const { rememberMe, serverURL, userCredentialsStored } = user;
    return rememberMe && userCredentialsStored && serverURL !== "" && !server.entry.isLeft;
  }

  /** What was typed is wrong, not the way to the server. A single sign-on may have nothing to type. */
  get isPasswordRefused(): boolean {
    const { INVALID_LOGIN, USERNAME_AND_PASSWORD_REQUIRED } = this.#entrance.texts;
    const refusals = [INVALID_LOGIN, USERNAME_AND_PASSWORD_REQUIRED];
    return this.offersPassword && refusals.includes(this.refusal);
  }

  /** The data set lets people in by name and password. */
  get offersPassword(): boolean {
    return ["", "disabled", "federatedandclassic"].includes(this.#federation);
  }

  /** The data set lets people in through the company's identity service. */
  get offersSingleSignOn(): boolean {
    return ["federatedonly", "federatedandclassic"].includes(this.#federation);
  }

  /** A fingerprint or face that is asked for each time allows no automatic sign-in. */
  get canRemember(): boolean {
    return this.#entrance.biometrics.state === "open";
  }

  get #federation(): string {
    const { settings } = this.#entrance.server;
    // Where nobody knows the ways in, each may be the only one.
    const known = settings && (settings.loginFederationSupport ?? "federatedandclassic");
    return known?.toLowerCase() ?? "";
  }

  type(typed: { readonly userName: string } | { readonly password: string }): void {
    Object.assign(this, typed);
    this.refusal = "";
    this.#dropStart();
  }

  showSettingsDialog(): void {
    this.#dropStart();
    this.refusal = "";
    this.address = this.#entrance.server.address;
    this.page = "loginSettingsPage";
  }

  /** Without a server there is nothing to sign in to. */
  showLoginPage(): void {
    this.#isStartHeld = false;
    if (this.#entrance.server.address === "") this.showSettingsDialog();
    else this.page = "mainLoginPage";
  }

  /**
   * Goes to the server whose address was typed, unless the client is there already. `wait` puts up a mask,
   * under which nothing could be asked.
   */
  async serverUrlEntered(wait = (work: Promise<void>) => work): Promise<void> {
    const { server } = this.#entrance;
    this.#cleanAddress();
    if (this.#losesWork(this.address)) await this.#askToLeave();
    if (this.address === server.address) return wait(server.connected);
    this.#dropStart();
    await wait(server.connect(this.address));
  }

  /** Goes on to the sign-in, unless the typed address turns out to lead nowhere. */
  async locationOkButtonTapped(): Promise<void> {
    await this.serverUrlEntered((work) => this.#wait(work));
    if (this.#entrance.server.status === "ready") this.showLoginPage();
  }

  async onServerRefreshTapped(): Promise<void> {
    this.#cleanAddress();
    if (this.#losesWork(this.address) && !(await this.#askToLeave())) return;
    this.#dropStart();
    const { server } = this.#entrance;
    await this.#wait(server.connect(this.address));
    if (server.hasFailed) this.#offerGate();
  }

  async onDatasetSelected(index: number): Promise<void> {
    const { address } = this.#entrance.server;
    if (this.#losesWork(address, index) && !(await this.#askToLeave())) return;
    this.#dropStart();
    await this.#wait(this.#entrance.server.choose(index));
  }

  async loginButtonTapped(): Promise<void> {
    const { biometrics, server, session, texts } = this.#entrance;
    this.#dropStart();
    this.refusal = "";
    await this.#wait(server.connected.then(() => this.#policy));
    if (this.isRefused) return;
    if (server.address === "" || (server.index ?? -1) < 0) return this.showSettingsDialog();
    this.userName = withoutUnseen(this.userName).trim();
    const credentials = await this.#credentials();
    if (!credentials) {
      const isLocked = this.password === "" && this.#entrance.credentials.isLocked;
      if (isLocked) this.userName = "";
      this.refusal = isLocked ? LOCKED_CREDENTIALS : texts.USERNAME_AND_PASSWORD_REQUIRED;
      return;
    }
    if (!(await biometrics.pass())) return;
    this.#answer(await this.#wait(session.signIn(credentials)));
  }

  async sSOLoginButtonTapped(): Promise<void> {
    this.#dropStart();
    this.refusal = "";
    const { device, session, texts } = this.#entrance;
    const window = device.openSignInWindow(texts.LOADING);
    if (window?.takesPage) this.#write(REMEMBER_KEY, String(this.rememberMe), device.pageTexts);
    if (window) this.#answer(await session.signInFederated(window));
    else this.refusal = texts.SIGN_IN_WINDOW_BLOCKED;
  }

  offlineButtonTapped(): void {
    const { session, viewport } = this.#entrance;
    if (session.isLocked) void this.#discardAndGoOffline();
    else viewport.goOffline();
  }

  /** Whether to stay signed in, as the user chose before a sign-in that has taken the page along. */
  #takeChoice(): boolean | undefined {
    const { pageTexts } = this.#entrance.device;
    const chosen = pageTexts.getItem(REMEMBER_KEY);
    if (!chosen) return undefined;
    this.#write(REMEMBER_KEY, "", pageTexts);
    return chosen === "true";
  }

  /** Everything is drawn anew in the chosen language. */
  onLanguageChanged(language: string): void {
    const { device, messages, texts } = this.#entrance;
    if (language === this.#entrance.language) return;
    if (this.#write("appLanguage", language)) device.page.reload();
    else void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
  }

  async clearLocalCache(): Promise<void> {
    const { credentials, messages, store, texts, user } = this.#entrance;
    if (!(await messages.confirm("", texts.CLEAR_CACHED_CREDENTIALS))) return;
    this.userName = "";
    this.password = "";
    this.storedName = "";
    await credentials.forget();
    user.userName = "";
    user.userCredentialsStored = false;
    await store.save();
  }

  /** Nobody has to start the client anew because the server could not be reached. */
  readonly #tryAgain = (): void => {
    const { server, viewport } = this.#entrance;
    if (viewport.active !== "login" || !(server.hasFailed || this.#isStartHeld)) return;
    this.#retry ??= server
      .tryAgain()
      .then(() => this.#goOn())
      .finally(() => {
        this.#retry = undefined;
      });
  };

  /** The user has begun to do something else, and is not to be taken from it. */
  #dropStart(): void {
    if (this.#isStartHeld) this.#entrance.session.giveUp();
    this.#isStartHeld = false;
  }

  async #goOn(): Promise<void> {
    const { server, viewport } = this.#entrance;
    // Who types another address meanwhile is not disturbed.
    const isWaiting = viewport.active === "login" && this.address === server.address;
    if (server.hasFailed || !this.#isStartHeld || !isWaiting) return;
    // The page stays usable meanwhile, however often this is tried.
    const signIn = await this.#signInAutomatically({ mask: false });
    if (signIn.ok || !this.#isStartHeld) return;
    this.showLoginPage();
    this.#isStartHeld = isForNow(signIn);
  }

  #cleanAddress(): void {
    this.address = readAddress(this.address) || this.#entrance.server.address;
  }

  /** What was begun at one server and data set waits behind the sign-in to no other. */
  #losesWork(address: string, index = this.#entrance.server.index): boolean {
    const { server } = this.#entrance;
    return this.#hasUnfinished() && server.keyOf(address, index) !== server.key;
  }

  /** Who taps a button right from the field for the address is asked once. */
  async #askToLeave(): Promise<boolean> {
    const { messages, server } = this.#entrance;
    this.#question ??= messages.askToDiscard();
    const isGivenUp = await this.#question;
    this.#question = undefined;
    if (!isGivenUp) this.address = server.address;
    return isGivenUp;
  }

  async #discardAndGoOffline(): Promise<void> {
    const { messages, session, viewport } = this.#entrance;
    if (!(await messages.askToDiscard())) return;
    session.leave();
    viewport.goOffline();
  }

  /** Who was looking at what is on the device goes on with that: a reload needs no line either. */
  #showFirstPage(): void {
    const { viewport } = this.#entrance;
    if (this.#wasOffline) viewport.goOffline();
    else viewport.show("login");
  }

  get #wasOffline(): boolean {
    return this.#entrance.device.page.hash.startsWith("#offline");
  }

  /** Behind a sign-in of the host's own, the server can't be reached, and a kept page never leads there. */
  #offerGate(): void {
    this.#gateOffer ??= this.#findGate().finally(() => {
      this.#gateOffer = undefined;
    });
  }

  async #findGate(): Promise<void> {
    const { device, messages, texts, viewport } = this.#entrance;
    const pass = await device.findGate();
    if (!pass || viewport.active !== "login") return;
    if (!(await messages.confirm("", texts.HOST_SIGN_IN_NEEDED))) return;
    if (!this.#hasUnfinished() || (await messages.askToDiscard())) pass();
  }

  /** Lets the user wait for what has to be there first. */
  async #wait<Result>(work: Promise<Result>): Promise<Result> {
    const release = this.#entrance.mask.show(this.#entrance.texts.LOADING);
    try {
      return await work;
    } finally {
      release();
    }
  }

  /** Goes on with the sign-in for which the client's own page had left. */
  async #finishSignIn(returned: string, givenUp: AbortSignal): Promise<SignIn> {
    await this.#entrance.server.connected;
    await this.#policy;
    if (givenUp.aborted) return { ok: false };
    return this.#conclude(await this.#entrance.session.finishFederated(returned));
  }

  async #signInAutomatically(waiting: Waiting, givenUp?: AbortSignal): Promise<SignIn> {
    if (!this.canBeAutomatic) return { ok: false };
    const { automaticSignIn, server } = this.#entrance;
    if (this.#wasOffline) {
      await within(OFFLINE_PATIENCE_MS, server.connected);
      if (server.status === "asking") return { ok: false };
    }
    await server.connected;
    await this.#policy;
    const isBarred = server.status === "silent" || this.isRefused || !this.canRemember;
    // Which data set it is has turned out only now.
    if (isBarred || givenUp?.aborted || !this.canBeAutomatic) return { ok: false };
    log.debug("Attempting reconnection from initLogin.");
    return this.#conclude(await automaticSignIn.begin(waiting));
  }

  /** Ends a sign-in by hand. */
  #answer(signIn: SignIn): void {
    this.#conclude(signIn);
    if (!signIn.ok && signIn.failure && !isRefusedSignIn(signIn.failure)) this.#offerGate();
  }

  #conclude(signIn: SignIn): SignIn {
    const { store, texts } = this.#entrance;
    if (signIn.ok) this.#keepChoices();
    else if (signIn.failure) {
      log.warn("Failed login", store.describe());
      this.refusal = describeRefusal(signIn.failure, texts);
    }
    return signIn;
  }

  #keepChoices(): void {
    const { store, user } = this.#entrance;
    this.password = "";
    user.rememberMe = this.rememberMe && this.canRemember;
    void store.save();
  }

  async #credentials(): Promise<Credentials | undefined> {
    const { userName, password } = this;
    if (password !== "") return userName === "" ? undefined : { userName, password };
    const stored = await this.#readStored();
    return stored?.userName === userName ? stored : undefined;
  }

  async #readStored(): Promise<Credentials | undefined> {
    const { credentials, server } = this.#entrance;
    const stored = await credentials.read(server.key);
    this.storedName = stored?.userName ?? "";
    return stored;
  }

  async #applyPolicy(settings: StyleSettings): Promise<void> {
    const { biometrics, device } = this.#entrance;
    if (settings.preventRootedDevices && device.rootDetector) {
      this.isRefused = await device.rootDetector.isRooted().catch(() => true);
    }
    await biometrics.setUp(settings.biometricLogin);
    this.rememberMe &&= this.canRemember;
    await this.#recall();
  }

  /** Offers the name of last time and, unseen, its password. */
  async #recall(): Promise<void> {
    const { session, texts, user } = this.#entrance;
    if (session.isLoggedIn) return;
    // At once: where the field is still empty as it shows, a browser may fill in somebody else's password.
    this.userName ||= user.userName;
    const stored = await this.#readStored();
    // A lost session that could not be renewed with it leads here, too.
    if (stored?.isRefused && this.password === "") this.refusal = texts.INVALID_LOGIN;
    this.userName ||= stored?.userName ?? "";
  }

  /** Back leads to pages of who has logged out, and their addresses tell what he or she chose there. */
  readonly #forgetPage = (): void => {
    const { device, session, viewport } = this.#entrance;
    const { page } = device;
    const isOwned = page.state?.owner !== undefined;
    if (isOwned && !session.visit && viewport.active === "login") page.replace({ page: 0 }, "");
  };

  /** The start after a change of language counts as a first one, once. */
  #takeFirstLogin(): boolean {
    const { texts } = this.#entrance.device;
    const isFirst = texts.getItem("firstLogin") === "true";
    if (isFirst) this.#write("firstLogin", "false");
    return isFirst;
  }

  #write(key: string, text: string, texts = this.#entrance.device.texts): boolean {
    try {
      texts.setItem(key, text);
      return true;
    } catch (error) {
      log.warn("The device keeps no texts", error);
      return false;
    }
  }
}
