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

/** Stores the choice to stay signed in while the identity service replaces the client's page. */
const REMEMBER_KEY = "rememberMe";

const LOCKED_CREDENTIALS =
  "Issue retrieving encrypted credentials. Re-typing the username and password may work but it may not be remembered";

export type LoginPage = "mainLoginPage" | "loginSettingsPage";

/** The sign-in page, and the page on which the user chooses the server. */
export class Login {
  readonly #entrance: Entrance;
  readonly #hasUnfinished: () => boolean;
  /** The user's answer to whether unfinished work may be lost. Undefined if they aren't being asked. */
  #question: Promise<boolean> | undefined;
  /** Settles when the rules of the data set have been applied. */
  #rules = Promise.resolve();
  readonly #gate: HostGate;
  readonly #start: Start;
  /** The user has changed the name. It is no longer filled in automatically, even if the field is empty. */
  #isNameTyped = false;
  /**
   * The last password that the server has refused. If it is stored, it isn't sent again, because too many
   * attempts would lock the account.
   */
  #refusedPassword: string | undefined;
  readonly admission: Admission;
  page: LoginPage = "mainLoginPage";
  /** The text in the field for the server's address. */
  address = "";
  userName = "";
  password = "";
  rememberMe = false;
  /** The user name whose password is stored and has not been refused. */
  storedName = "";
  /** Why the last attempt to sign in has failed. Empty after the user's next input. */
  refusal = "";

  /** `hasUnfinished` returns whether unfinished work is waiting behind the sign-in page. */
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
      // The other server must not get a password that was typed for this one.
      if (isOtherServer) this.password = "";
      // Another data set may accept the same password.
      this.#refusedPassword = undefined;
      // Update `storedName` now. If the next server doesn't answer, nothing else updates it.
      void this.#readStored();
    });
    entrance.viewport.events.on("login", () => {
      this.#isNameTyped = false;
      this.showLoginPage();
      this.#start.tryAgain();
      void this.#recall();
      if (!entrance.session.visit && !entrance.server.hasFailed) return;
      // When the session is lost, the host's sign-in may have expired, too. The data sets may also have other
      // ways to sign in by now.
      this.#gate.offer();
      void entrance.server.renewDataSets();
    });
    entrance.guard.events.on("retry", this.#start.tryAgain);
    entrance.device.page.moved.on("moved", this.#forgetPage);
    entrance.device.life.on("resume", () => {
      // The account may have been unlocked by now, so the stored password may be sent again. If the
      // organisation prescribes it, the user can't type it.
      this.#refusedPassword = undefined;
      this.#start.tryAgain();
      // Another user may have signed in in another tab.
      void this.#recall();
      if (entrance.viewport.active === "login") void entrance.server.renewDataSets();
    });
    entrance.session.events.on("userlogout", () => {
      this.rememberMe = entrance.user.rememberMe;
      void this.#recall();
    });
  }

  /** Starts the client: signs the user in automatically if possible, and opens the first page. */
  async start(): Promise<void> {
    const { user } = this.#entrance;
    this.rememberMe = this.#takeChoice() ?? user.rememberMe;
    this.address = user.serverURL;
    await this.#start.begin();
  }

  /** Settles when the ways to sign in are known, or could not be loaded. */
  ready(): Promise<void> {
    return this.#entrance.server.connected.then(() => this.#rules);
  }

  /**
   * The user has signed in to this server before, but it doesn't work now. Only the copies on the device can
   * be opened.
   */
  get offersOfflineFirst(): boolean {
    const { server } = this.#entrance;
    return server.hasFailed && server.entry.lastLoginType !== undefined;
  }

  /** The password for this name is stored, so the user may leave the field empty. */
  get hasStoredPassword(): boolean {
    return this.storedName !== "" && this.storedName === this.userName.trim();
  }

  /** The name or password is wrong or missing. False if there is no password field. */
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

  /** Without a server, the page to choose one appears instead. */
  showLoginPage(): void {
    this.#start.isHeld = false;
    if (this.#entrance.server.address === "") this.showSettingsDialog();
    else this.page = "mainLoginPage";
  }

  /**
   * Connects to the server whose address was typed, unless it is the current one. `wait` may show a mask. It
   * starts only after the user has been asked about unfinished work, because a mask would cover the message.
   */
  async serverUrlEntered(wait = (work: Promise<void>) => work): Promise<void> {
    const { server } = this.#entrance;
    this.#cleanAddress();
    if (this.#losesWork(this.address)) await this.#askToLeave();
    if (this.address === server.address) return wait(server.connected);
    this.#start.drop();
    await wait(server.connect(this.address));
  }

  /** Continues to the sign-in page if the server answers at the typed address. */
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

  /**
   * Returns whether the user has chosen to stay signed in, before the identity service replaced the page.
   * Undefined if it didn't.
   */
  #takeChoice(): boolean | undefined {
    const { pageTexts } = this.#entrance.device;
    const chosen = pageTexts.getItem(REMEMBER_KEY);
    if (!chosen) return undefined;
    keepText(pageTexts, REMEMBER_KEY, "");
    return chosen === "true";
  }

  onLanguageChanged(language: string): void {
    const { device, messages, texts } = this.#entrance;
    if (language === this.#entrance.language) return;
    if (keepText(device.texts, "appLanguage", language)) device.page.reload();
    else void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
  }

  async clearLocalCache(): Promise<void> {
    const { credentials, messages, store, texts } = this.#entrance;
    if (!(await messages.confirm("", texts.CLEAR_CACHED_CREDENTIALS))) return;
    // The user may want to pass the device on, so they must know that the password is still there.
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

  /** Whether unfinished work would be lost, because it belongs to another server or data set. */
  #losesWork(address: string, index = this.#entrance.server.dataSetIndex): boolean {
    const { server } = this.#entrance;
    return this.#hasUnfinished() && server.keyOf(address, index) !== server.key;
  }

  /**
   * If the user taps a button while the address field has the focus, this is called twice: when the focus
   * leaves the field, and by the button. The user is asked only once.
   */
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

  #wait<Result>(work: Promise<Result>): Promise<Result> {
    return this.#entrance.mask.until(work, this.#entrance.texts.LOADING);
  }

  /** Handles the result of a sign-in that the user has started. */
  #answer(signIn: SignIn): void {
    this.conclude(signIn);
    if (!signIn.ok && signIn.failure && !isRefusedSignIn(signIn.failure)) this.#gate.offer();
  }

  /** Stores the user's choices after a sign-in. If it has failed, shows the reason. */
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

  /** Fills in the last user name. Its stored password is used, but never shown. */
  async #recall(): Promise<void> {
    const { session, texts, user } = this.#entrance;
    if (session.isLoggedIn) return;
    // Fill in the name at once. If the field were empty when the page appears, the browser could fill in
    // another user's password.
    this.#offerName(user.userName);
    const stored = await this.#readStored();
    // The stored password may also have been refused when a lost session was renewed.
    if (stored?.isRefused && this.password === "") this.refusal = texts.INVALID_LOGIN;
    this.#offerName(stored?.userName ?? "");
  }

  #offerName(name: string): void {
    if (!this.#isNameTyped) this.userName ||= name;
  }

  /**
   * After a logout, the back button still leads to the user's pages. Their addresses would show the next user
   * what was opened there.
   */
  readonly #forgetPage = (): void => {
    const { device, session, viewport } = this.#entrance;
    const { page } = device;
    const isOwned = page.state?.owner !== undefined;
    if (isOwned && !session.visit && viewport.active === "login") page.replace({ page: 0 }, "");
  };
}
