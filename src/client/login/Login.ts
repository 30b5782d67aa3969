import { withoutUnseen } from "../../shared/core/fold.ts";
import { log } from "../../shared/core/log.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readAddress } from "../connection/addresses.ts";
import type { Entrance } from "../connection/Entrance.ts";
import { isRefusedSignIn } from "../connection/Failure.ts";
import type { StyleSettings } from "../connection/StyleSettings.ts";
import type { Credentials } from "../connection/session/Credentials.ts";
import type { SignIn } from "../connection/session/Session.ts";
import { keepText } from "../device/keepText.ts";
import { Admission } from "./Admission.ts";
import { HostGate } from "./HostGate.ts";
import { describeRefusal } from "./refusal.ts";
import { Start } from "./Start.ts";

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
  /** Settles when the rules of the data set are in force. */
  #rules = Promise.resolve();
  readonly #gate: HostGate;
  readonly #start: Start;
  /** Who empties the field may look the name up elsewhere, and is to find it so. */
  #isNameTyped = false;
  /** Each tap would send a stored password once more that was refused, until its user is locked out. */
  #refusedPassword: string | undefined;
  readonly admission: Admission;
  page: LoginPage = "mainLoginPage";
  /** What stands in the field for the server's address. */
  address = "";
  userName = "";
  password = "";
  rememberMe = false;
  /** Whose password is stored, and may still be right. */
  storedName = "";
  /** Why the last try let nobody in; empty once the user goes on. */
  refusal = "";

  /** `hasUnfinished` tells whether who has lost the session had begun something. */
  constructor(entrance: Entrance, hasUnfinished: () => boolean) {
    this.#entrance = entrance;
    this.#hasUnfinished = hasUnfinished;
    this.#gate = new HostGate(entrance, hasUnfinished);
    this.#start = new Start(entrance, this, this.#gate);
    this.admission = new Admission(entrance);
    observeFields(this);
    entrance.server.events.on("settingsloaded", (settings) => {
      this.#rules = this.#applyRules(settings);
    });
    entrance.server.events.on("left", ({ isOtherServer }) => {
      // What was typed for one server is no business of another.
      if (isOtherServer) this.password = "";
      // Another data set may take the same password.
      this.#refusedPassword = undefined;
      // It may not answer, and then nothing else would tell that no password is kept for it.
      void this.#readStored();
    });
    entrance.viewport.events.on("login", () => {
      this.#isNameTyped = false;
      this.showLoginPage();
      this.#start.tryAgain();
      void this.#recall();
      if (!entrance.session.visit && !entrance.server.hasFailed) return;
      // Who has lost the session may have lost the host's with it, and find other ways in than before.
      this.#gate.offer();
      void entrance.server.renewDataSets();
    });
    entrance.guard.events.on("retry", this.#start.tryAgain);
    entrance.device.page.moved.on("moved", this.#forgetPage);
    entrance.device.life.on("resume", () => {
      // By now, the account may be open again. A password that the organisation prescribes, nobody can type.
      this.#refusedPassword = undefined;
      this.#start.tryAgain();
      // In another tab, somebody else may have signed in meanwhile.
      void this.#recall();
      if (entrance.viewport.active === "login") void entrance.server.renewDataSets();
    });
    entrance.session.events.on("userlogout", () => {
      this.rememberMe = entrance.user.rememberMe;
      void this.#recall();
    });
  }

  /** From the start of the client to the first page for the user. */
  async start(): Promise<void> {
    const { user } = this.#entrance;
    this.rememberMe = this.#takeChoice() ?? user.rememberMe;
    this.address = user.serverURL;
    await this.#start.begin();
  }

  /** Settles when the server and its data set have told how to sign in, or can't. */
  ready(): Promise<void> {
    return this.#entrance.server.connected.then(() => this.#rules);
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

  /** What was typed is wrong, not the way to the server. A single sign-on may have nothing to type. */
  get isPasswordRefused(): boolean {
    const { INVALID_LOGIN, USERNAME_AND_PASSWORD_REQUIRED } = this.#entrance.texts;
    const refusals = [INVALID_LOGIN, USERNAME_AND_PASSWORD_REQUIRED];
    return this.admission.offersPassword && refusals.includes(this.refusal);
  }

  type(typed: { readonly userName: string } | { readonly password: string }): void {
    Object.assign(this, typed);
    this.#isNameTyped ||= "userName" in typed;
    this.refusal = "";
    this.#start.drop();
  }

  typeAddress(text: string): void {
    this.address = text;
    this.#start.drop();
  }

  showSettingsDialog(): void {
    this.#start.drop();
    this.refusal = "";
    this.address = this.#entrance.server.address;
    this.page = "loginSettingsPage";
  }

  /** Without a server there is nothing to sign in to. */
  showLoginPage(): void {
    this.#start.isHeld = false;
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
    this.#start.drop();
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
    this.#start.drop();
    const { server } = this.#entrance;
    await this.#wait(server.connect(this.address));
    if (server.hasFailed) this.#gate.offer();
  }

  async onDatasetSelected(index: number): Promise<void> {
    const { address } = this.#entrance.server;
    if (this.#losesWork(address, index) && !(await this.#askToLeave())) return;
    this.#start.drop();
    await this.#wait(this.#entrance.server.choose(index));
  }

  async loginButtonTapped(): Promise<void> {
    const { biometrics, server, session, texts } = this.#entrance;
    this.#start.drop();
    this.refusal = "";
    await this.#wait(this.ready());
    if (this.admission.isRefused) return;
    if (server.address === "" || (server.dataSetIndex ?? -1) < 0) return this.showSettingsDialog();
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
    if (this.refusal !== texts.INVALID_LOGIN) return;
    this.#refusedPassword = credentials.password;
    await this.#readStored();
  }

  async sSOLoginButtonTapped(): Promise<void> {
    this.#start.drop();
    this.refusal = "";
    const { device, session, texts } = this.#entrance;
    const window = device.openSignInWindow(texts.LOADING);
    if (window?.takesPage) keepText(device.pageTexts, REMEMBER_KEY, String(this.rememberMe));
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
    keepText(pageTexts, REMEMBER_KEY, "");
    return chosen === "true";
  }

  /** Everything is drawn anew in the chosen language. */
  onLanguageChanged(language: string): void {
    const { device, messages, texts } = this.#entrance;
    if (language === this.#entrance.language) return;
    if (keepText(device.texts, "appLanguage", language)) device.page.reload();
    else void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
  }

  async clearLocalCache(): Promise<void> {
    const { credentials, messages, store, texts } = this.#entrance;
    if (!(await messages.confirm("", texts.CLEAR_CACHED_CREDENTIALS))) return;
    // Whoever passes the device on has to know that the password is still there.
    if (!(await credentials.forget())) {
      void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
      return;
    }
    this.userName = "";
    this.password = "";
    this.storedName = "";
    await store.keep({ userName: "", userCredentialsStored: false });
  }

  #cleanAddress(): void {
    this.address = readAddress(this.address) || this.#entrance.server.address;
  }

  /** What was begun at one server and data set waits behind the sign-in to no other. */
  #losesWork(address: string, index = this.#entrance.server.dataSetIndex): boolean {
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

  /** Lets the user wait for what has to be there first. */
  #wait<Result>(work: Promise<Result>): Promise<Result> {
    return this.#entrance.mask.until(work, this.#entrance.texts.LOADING);
  }

  /** Ends a sign-in by hand. */
  #answer(signIn: SignIn): void {
    this.conclude(signIn);
    if (!signIn.ok && signIn.failure && !isRefusedSignIn(signIn.failure)) this.#gate.offer();
  }

  /** Keeps what was chosen for a sign-in, or tells why it let nobody in. */
  conclude(signIn: SignIn): SignIn {
    const { store, texts } = this.#entrance;
    if (signIn.ok) this.#keepChoices();
    else if (signIn.failure) {
      log.warn("Failed login", store.describe());
      this.refusal = describeRefusal(signIn.failure, texts);
    }
    return signIn;
  }

  #keepChoices(): void {
    this.password = "";
    const rememberMe = this.rememberMe && this.admission.canRemember;
    void this.#entrance.store.keep({ rememberMe });
  }

  async #credentials(): Promise<Credentials | undefined> {
    const { userName, password } = this;
    if (password !== "") return userName === "" ? undefined : { userName, password };
    const stored = await this.#readStored();
    return this.hasStoredPassword ? stored : undefined;
  }

  async #readStored(): Promise<Credentials | undefined> {
    const { credentials, server } = this.#entrance;
    const stored = await credentials.read(server.key);
    this.storedName = stored && stored.password !== this.#refusedPassword ? stored.userName : "";
    return stored;
  }

  async #applyRules(settings: StyleSettings): Promise<void> {
    await this.admission.apply(settings);
    this.rememberMe &&= this.admission.canRemember;
    await this.#recall();
  }

  /** Offers the name of last time and, unseen, its password. */
  async #recall(): Promise<void> {
    const { session, texts, user } = this.#entrance;
    if (session.isLoggedIn) return;
    // At once: where the field is still empty as it shows, a browser may fill in somebody else's password.
    this.#offerName(user.userName);
    const stored = await this.#readStored();
    // A lost session that could not be renewed with it leads here, too.
    if (stored?.isRefused && this.password === "") this.refusal = texts.INVALID_LOGIN;
    this.#offerName(stored?.userName ?? "");
  }

  #offerName(name: string): void {
    if (!this.#isNameTyped) this.userName ||= name;
  }

  /** Back leads to pages of who has logged out, and their addresses tell what he or she chose there. */
  readonly #forgetPage = (): void => {
    const { device, session, viewport } = this.#entrance;
    const { page } = device;
    const isOwned = page.state?.owner !== undefined;
    if (isOwned && !session.visit && viewport.active === "login") page.replace({ page: 0 }, "");
  };
}
