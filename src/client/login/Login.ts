import { log } from "../../shared/core/log.ts";
import { removeInvisibleCharacters } from "../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { cleanServerAddress } from "../connection/addresses.ts";
import type { DataSetSettings } from "../connection/DataSetSettings.ts";
import type { Entrance } from "../connection/Entrance.ts";
import { isRefusedSignIn } from "../connection/Failure.ts";
import type { Credentials } from "../connection/session/Credentials.ts";
import type { SignInResult } from "../connection/session/Session.ts";
import { saveText } from "../device/saveText.ts";
import { describeSignInFailure } from "./describeSignInFailure.ts";
import { HostSignIn } from "./HostSignIn.ts";
import { SignInRules } from "./SignInRules.ts";
import { Startup } from "./Startup.ts";

/** The storage key for `rememberMe` while the page of the identity service replaces the client's. */
const REMEMBER_KEY = "rememberMe";

export type LoginPage = "mainLoginPage" | "loginSettingsPage";

/** The state of the sign-in page, and of the page on which the user chooses the server. */
export class Login {
  readonly #entrance: Entrance;
  readonly #hasUnfinishedWork: () => boolean;
  /** The answer to "Discard your changes?". Undefined unless the user is being asked. */
  #discardAnswer: Promise<boolean> | undefined;
  /** Settles when the data set's rules for the sign-in have been applied. */
  #rulesApplied = Promise.resolve();
  readonly #hostSignIn: HostSignIn;
  readonly #startup: Startup;
  /** The user has typed a name, so the field is no longer filled in automatically, even if it is empty. */
  #isNameTyped = false;
  /**
   * The last password that the server has refused. It isn't sent again automatically, because too many
   * attempts would lock the account.
   */
  #refusedPassword: string | undefined;
  readonly signInRules: SignInRules;
  page: LoginPage = "mainLoginPage";
  /** The text in the field for the server's address. */
  address = "";
  userName = "";
  password = "";
  rememberMe = false;
  /** The user name for which a password is stored. Empty if the server has refused that password. */
  storedUserName = "";
  /** Why the last attempt to sign in has failed. Empty after the user's next input. */
  signInError = "";

  /** `hasUnfinishedWork` tells whether a dashboard behind the sign-in page contains unfinished work. */
  constructor(entrance: Entrance, hasUnfinishedWork: () => boolean) {
    this.#entrance = entrance;
    this.#hasUnfinishedWork = hasUnfinishedWork;
    this.#hostSignIn = new HostSignIn(entrance, hasUnfinishedWork);
    this.#startup = new Startup(entrance, this, this.#hostSignIn);
    this.signInRules = new SignInRules(entrance);
    observeFields(this);
    entrance.server.events.on("settingsloaded", (settings) => {
      this.#rulesApplied = this.#applySignInRules(settings);
    });
    entrance.server.events.on("left", ({ isOtherServer }) => {
      // Another server must not get a password that was typed for this one.
      if (isOtherServer) this.password = "";
      // The password may be valid for another data set.
      this.#refusedPassword = undefined;
      // Update `storedUserName` now, because nothing else does so if the next server doesn't answer.
      void this.#readStoredCredentials();
    });
    entrance.mainPage.events.on("loginshown", () => {
      this.#isNameTyped = false;
      this.showLoginPage();
      this.#startup.retrySignIn();
      void this.#prefillStoredUser();
      if (!entrance.session.visit && !entrance.server.isUnavailable) return;
      // If the session was lost, the web host may also require its own sign-in again.
      this.#hostSignIn.offerIfRequired();
      void entrance.server.reloadDataSets();
    });
    entrance.guard.events.on("retry", this.#startup.retrySignIn);
    entrance.device.page.moved.on("moved", this.#hidePreviousUserPage);
    entrance.device.lifecycle.on("resume", () => {
      // The account may have been unlocked, so the stored password may be sent again. Users can't type it
      // themselves if the organisation has set it.
      this.#refusedPassword = undefined;
      this.#startup.retrySignIn();
      // Fill in the name again, because another user may have signed in in another tab.
      void this.#prefillStoredUser();
      if (entrance.mainPage.active === "login") void entrance.server.reloadDataSets();
    });
    entrance.session.events.on("signedout", () => {
      this.rememberMe = entrance.user.rememberMe;
      void this.#prefillStoredUser();
    });
  }

  /** Starts the client: signs the user in automatically if possible, and opens the first page. */
  async runStartup(): Promise<void> {
    const { user } = this.#entrance;
    this.rememberMe = this.#restoreRememberMe() ?? user.rememberMe;
    this.address = user.serverURL;
    await this.#startup.run();
  }

  /** Settles when the ways to sign in are known, or could not be loaded. */
  waitForSignInRules(): Promise<void> {
    return this.#entrance.server.connected.then(() => this.#rulesApplied);
  }

  /**
   * Whether to suggest offline mode: the user has signed in to this server before, but it doesn't work now.
   */
  get isOfflineRecommended(): boolean {
    const { server } = this.#entrance;
    return server.isUnavailable && server.savedSettings.lastLoginType !== undefined;
  }

  /**
   * Whether the password for the name in the form is stored. The user may then leave the password field
   * empty.
   */
  get hasStoredPassword(): boolean {
    return this.storedUserName !== "" && this.storedUserName === this.userName.trim();
  }

  /** The name or password is wrong or missing. False if the data set doesn't use passwords. */
  get isPasswordRefused(): boolean {
    const { INVALID_LOGIN, USERNAME_AND_PASSWORD_REQUIRED } = this.#entrance.texts;
    const refusals = [INVALID_LOGIN, USERNAME_AND_PASSWORD_REQUIRED];
    return this.signInRules.offersPassword && refusals.includes(this.signInError);
  }

  enterCredentials(typed: { readonly userName: string } | { readonly password: string }): void {
    Object.assign(this, typed);
    this.#isNameTyped ||= "userName" in typed;
    this.signInError = "";
    this.#startup.cancelRetry();
  }

  enterAddress(text: string): void {
    this.address = text;
    this.#startup.cancelRetry();
  }

  showServerSettings(): void {
    this.#startup.cancelRetry();
    this.signInError = "";
    this.address = this.#entrance.server.address;
    this.page = "loginSettingsPage";
  }

  /** Shows the sign-in page. If no server is set, shows the page to choose one instead. */
  showLoginPage(): void {
    this.#startup.isRetryPending = false;
    if (this.#entrance.server.address === "") this.showServerSettings();
    else this.page = "mainLoginPage";
  }

  /**
   * Connects to the server whose address the user has typed, unless it is the current one. `withMask` can
   * show a mask while connecting. Don't show one earlier, because it would cover the question about
   * unfinished work.
   */
  async connectToEnteredAddress(withMask = (work: Promise<void>) => work): Promise<void> {
    const { server } = this.#entrance;
    this.#normalizeAddress();
    if (this.#wouldLoseWork(this.address)) await this.#confirmDiscard();
    if (this.address === server.address) return withMask(server.connected);
    this.#startup.cancelRetry();
    await withMask(server.connect(this.address));
  }

  /** Connects to the typed address. If the server answers, continues to the sign-in page. */
  async confirmServerSettings(): Promise<void> {
    await this.connectToEnteredAddress((work) => this.#withLoadingMask(work));
    if (this.#entrance.server.status === "ready") this.showLoginPage();
  }

  async reconnectToServer(): Promise<void> {
    this.#normalizeAddress();
    if (this.#wouldLoseWork(this.address) && !(await this.#confirmDiscard())) return;
    this.#startup.cancelRetry();
    const { server } = this.#entrance;
    await this.#withLoadingMask(server.connect(this.address));
    if (server.isUnavailable) this.#hostSignIn.offerIfRequired();
  }

  async selectDataSet(index: number): Promise<void> {
    const { address } = this.#entrance.server;
    if (this.#wouldLoseWork(address, index) && !(await this.#confirmDiscard())) return;
    this.#startup.cancelRetry();
    await this.#withLoadingMask(this.#entrance.server.chooseDataSet(index));
  }

  async signIn(): Promise<void> {
    const { biometrics, server, session, texts } = this.#entrance;
    this.#startup.cancelRetry();
    this.signInError = "";
    await this.#withLoadingMask(this.waitForSignInRules());
    if (this.signInRules.isDeviceRefused) return;
    if (server.address === "" || (server.dataSetIndex ?? -1) < 0) return this.showServerSettings();
    this.userName = removeInvisibleCharacters(this.userName).trim();
    const credentials = await this.#findCredentials();
    if (!credentials) {
      const isLocked = this.password === "" && this.#entrance.credentials.isUnreadable;
      if (isLocked) this.userName = "";
      this.signInError = isLocked
        ? texts.CREDENTIALS_UNREADABLE
        : texts.USERNAME_AND_PASSWORD_REQUIRED;
      return;
    }
    if (!(await biometrics.verifyUser())) return;
    this.#recordManualSignIn(await this.#withLoadingMask(session.signIn(credentials)));
    if (!this.isPasswordRefused) return;
    this.#refusedPassword = credentials.password;
    await this.#readStoredCredentials();
  }

  async signInFederated(): Promise<void> {
    this.#startup.cancelRetry();
    this.signInError = "";
    const { device, session, texts } = this.#entrance;
    const window = device.openSignInWindow(texts.LOADING);
    if (window?.replacesPage) saveText(device.tabStorage, REMEMBER_KEY, String(this.rememberMe));
    if (window) this.#recordManualSignIn(await session.signInFederated(window));
    else this.signInError = texts.SIGN_IN_WINDOW_BLOCKED;
  }

  openOfflineMode(): void {
    const { session, mainPage } = this.#entrance;
    if (session.isLocked) void this.#discardAndGoOffline();
    else mainPage.goOffline();
  }

  /**
   * Returns the choice that was stored before the identity service replaced the page. Undefined if there is
   * none.
   */
  #restoreRememberMe(): boolean | undefined {
    const { tabStorage } = this.#entrance.device;
    const chosen = tabStorage.getItem(REMEMBER_KEY);
    if (!chosen) return undefined;
    saveText(tabStorage, REMEMBER_KEY, "");
    return chosen === "true";
  }

  changeLanguage(language: string): void {
    const { device, messages, texts } = this.#entrance;
    if (language === this.#entrance.language) return;
    if (saveText(device.textStorage, "appLanguage", language)) device.page.reload();
    else void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
  }

  async clearStoredCredentials(): Promise<void> {
    const { credentials, messages, userStore, texts } = this.#entrance;
    if (!(await messages.confirm("", texts.CLEAR_CACHED_CREDENTIALS))) return;
    // The user may want to give the device away, so they must know that the password is still stored.
    if (!(await credentials.clear())) {
      void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
      return;
    }
    this.userName = "";
    this.password = "";
    this.storedUserName = "";
    await userStore.update({ userName: "", userCredentialsStored: false });
  }

  #normalizeAddress(): void {
    this.address = cleanServerAddress(this.address) || this.#entrance.server.address;
  }

  /**
   * Whether the user would lose unfinished work by going to this data set, because the work belongs to
   * another one.
   */
  #wouldLoseWork(address: string, index = this.#entrance.server.dataSetIndex): boolean {
    const { server } = this.#entrance;
    return this.#hasUnfinishedWork() && server.dataSetKeyOf(address, index) !== server.dataSetKey;
  }

  /**
   * A tap on a button while the address field has the focus calls this twice: when the field loses the focus,
   * and for the button. Both calls share one question to the user.
   */
  async #confirmDiscard(): Promise<boolean> {
    const { messages, server } = this.#entrance;
    this.#discardAnswer ??= messages.confirmDiscard();
    const isDiscarded = await this.#discardAnswer;
    this.#discardAnswer = undefined;
    if (!isDiscarded) this.address = server.address;
    return isDiscarded;
  }

  async #discardAndGoOffline(): Promise<void> {
    const { messages, session, mainPage } = this.#entrance;
    if (!(await messages.confirmDiscard())) return;
    session.endVisit();
    mainPage.goOffline();
  }

  #withLoadingMask<Result>(work: Promise<Result>): Promise<Result> {
    return this.#entrance.mask.showUntil(work, this.#entrance.texts.LOADING);
  }

  /**
   * Call after a sign-in that the user has started. If it failed, the web host may require its own sign-in.
   */
  #recordManualSignIn(signIn: SignInResult): void {
    this.recordSignInResult(signIn);
    if (!signIn.ok && signIn.failure && !isRefusedSignIn(signIn.failure))
      this.#hostSignIn.offerIfRequired();
  }

  /** After a successful sign-in, stores `rememberMe`. After a failed one, shows the reason. */
  recordSignInResult(signIn: SignInResult): SignInResult {
    const { userStore, texts } = this.#entrance;
    if (signIn.ok) this.#saveRememberMe();
    else if (signIn.failure) {
      log.warn("Failed login", userStore.describeForLog());
      this.signInError = describeSignInFailure(signIn.failure, texts);
    }
    return signIn;
  }

  #saveRememberMe(): void {
    this.password = "";
    const rememberMe = this.rememberMe && this.signInRules.canRememberUser;
    void this.#entrance.userStore.update({ rememberMe });
  }

  async #findCredentials(): Promise<Credentials | undefined> {
    const { userName, password } = this;
    if (password !== "") return userName === "" ? undefined : { userName, password };
    const stored = await this.#readStoredCredentials();
    return this.hasStoredPassword ? stored : undefined;
  }

  async #readStoredCredentials(): Promise<Credentials | undefined> {
    const { credentials, server } = this.#entrance;
    const stored = await credentials.read(server.dataSetKey);
    this.storedUserName =
      stored && stored.password !== this.#refusedPassword ? stored.userName : "";
    return stored;
  }

  async #applySignInRules(settings: DataSetSettings): Promise<void> {
    await this.signInRules.applySettings(settings);
    this.rememberMe &&= this.signInRules.canRememberUser;
    await this.#prefillStoredUser();
  }

  /** Fills in the last user name. The stored password is used, but never shown. */
  async #prefillStoredUser(): Promise<void> {
    const { session, texts, user } = this.#entrance;
    if (session.isLoggedIn) return;
    // Fill in the name at once. If the field were empty when the page appears, the browser could fill in
    // another user's password.
    this.#prefillName(user.userName);
    const stored = await this.#readStoredCredentials();
    // The server may have refused the stored password when a lost session was renewed.
    if (stored?.isRefused && this.password === "") this.signInError = texts.INVALID_LOGIN;
    this.#prefillName(stored?.userName ?? "");
  }

  #prefillName(name: string): void {
    if (!this.#isNameTyped) this.userName ||= name;
  }

  /**
   * Called when the user goes to another history entry. After a logout, this may be a page of the previous
   * user. Removes its address, because it shows the next user what was open there.
   */
  readonly #hidePreviousUserPage = (): void => {
    const { device, session, mainPage } = this.#entrance;
    const { page } = device;
    const isOwned = page.state?.owner !== undefined;
    if (isOwned && !session.visit && mainPage.active === "login") page.replace({ page: 0 }, "");
  };
}
