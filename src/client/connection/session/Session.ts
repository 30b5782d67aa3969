import { EventEmitter } from "../../../shared/core/EventEmitter.ts";
import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readText } from "../../../shared/core/readers.ts";
import { waitAtMost } from "../../../shared/core/withTimeout.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Device, SignInWindow } from "../../device/Device.ts";
import type { Connection, RequestFields, RequestOptions } from "../Connection.ts";
import { type Failure, isTemporary } from "../Failure.ts";
import type { Features } from "../Features.ts";
import type { Server } from "../Server.ts";
import type { UserStore } from "../User.ts";
import type { CredentialStore, Credentials, SavedUser } from "./Credentials.ts";
import { type IdentityResult, IdentityService } from "./IdentityService.ts";
import { type LoginResponse, readLoginResponse } from "./LoginResponse.ts";
import { LogoutNotices } from "./LogoutNotices.ts";
import { Visit } from "./Visit.ts";

const LOGIN_TIMEOUT_MS = 180_000;
/** Some devices are slow to store a password. The sign-in doesn't wait longer than this. */
const SAVE_TIMEOUT_MS = 1000;

/** The failure is missing if the user has cancelled or left, because there is then nothing to report. */
export type SignInResult =
  | { readonly ok: true; readonly response: LoginResponse }
  | { readonly ok: false; readonly failure?: Failure };

/** The sign-in has failed for a temporary reason, and may succeed in a minute. */
export function hasFailedTemporarily(signIn: SignInResult | undefined): boolean {
  return signIn?.ok === false && signIn.failure !== undefined && isTemporary(signIn.failure);
}

/** A running sign-in. It may still be waiting for other tabs. */
export interface SignInAttempt {
  /** Aborts when the user leaves the data set for which the sign-in started. */
  readonly signal: AbortSignal;
  /** Whether this visit was logged out in another tab since the attempt began. */
  readonly hasLoggedOut: (name: string) => boolean;
}

interface SignInOptions {
  /** The client signs in without the user, with stored credentials. */
  readonly isAutomatic?: boolean;
}

/** Whether a mask is shown during the sign-in. */
export type MaskOption = Pick<RequestOptions, "mask">;

interface SessionDependencies {
  readonly connection: Connection;
  readonly credentials: CredentialStore;
  readonly device: Device;
  readonly features: Features;
  readonly server: Server;
  readonly userStore: UserStore;
  readonly texts: Texts;
}

/** The signed-in user, and all ways to sign in and out. */
export class Session {
  readonly events = new EventEmitter<{
    /** A user has signed in who was signed out before. */
    signedin: [LoginResponse];
    /** The client continues after a lost session or connection, possibly with a new session. */
    renewed: [LoginResponse, { isNew: boolean }];
    /**
     * The user is no longer signed in. `visit` is still set if they can come back, for example after a lost
     * connection.
     */
    signedout: [];
    /** The user has logged out in another tab, so this one must close as well. */
    loggedoutelsewhere: [];
  }>();
  isLoggedIn = false;
  /**
   * The user has logged out in another tab. Open pages with unfinished work stay hidden until they sign in
   * again.
   */
  isLocked = false;
  /** The server's answer to the last sign-in. */
  response: LoginResponse | undefined;
  /** Still available after a logout, for the log that users send to support. */
  versions: Pick<LoginResponse, "apiVersion" | "engineVersion"> = {};
  /** The visit of the signed-in user, or of one who may come back after a lost connection. */
  visit: Visit | undefined;
  readonly #dependencies: SessionDependencies;
  readonly #identityService: IdentityService;
  readonly #logoutNotices: LogoutNotices;
  /** The running sign-in. Aborted when the user leaves the data set for which it started. */
  readonly #latestSignIn = new LatestRequest();

  constructor(dependencies: SessionDependencies) {
    this.#dependencies = dependencies;
    this.#identityService = new IdentityService(dependencies);
    this.#logoutNotices = new LogoutNotices(dependencies.device, () =>
      this.#reportLogoutInOtherTab(),
    );
    observeFields(this);
    dependencies.server.events.on("left", () => {
      this.#clearSession();
      this.versions = {};
    });
    dependencies.server.events.on("moved", ({ from, to }) => {
      dependencies.credentials.changeDataSetKey(from, to);
      dependencies.userStore.changeDataSetKey(from, to);
      this.visit?.changeDataSetKey(from, to);
      const { page } = dependencies.device;
      const { owner } = page.state ?? {};
      // The name of a visit contains the key of its data set. Also change it in the history entry. Otherwise,
      // the page would seem to be another user's, and a reload would close it.
      if (owner?.endsWith(` ${from}`)) {
        page.replace({ ...page.state, owner: owner.replace(from, to) }, page.hash);
      }
    });
  }

  beginSignInAttempt(): SignInAttempt {
    return {
      signal: this.#latestSignIn.nextSignal(),
      hasLoggedOut: this.#logoutNotices.createLogoutCheck(),
    };
  }

  /** Pass an `attempt` if the client signs in automatically, with stored credentials. */
  async signIn(
    credentials: Credentials,
    { attempt, ...maskOption }: MaskOption & { readonly attempt?: SignInAttempt } = {},
  ): Promise<SignInResult> {
    const { userName, password } = credentials;
    const { signal, hasLoggedOut } = attempt ?? this.beginSignInAttempt();
    const signIn = await this.#authenticate(credentials, signal, maskOption);
    if (!signIn.ok) return signIn;
    // The user has logged out in another tab meanwhile.
    if (attempt && hasLoggedOut(this.visitNameOf(signIn.response, userName))) {
      this.endVisit();
      return { ok: false };
    }
    if (!attempt) await this.#saveCredentials({ userName, password });
    if (signal.aborted) return { ok: false };
    this.#startSession(signIn.response, "classic", userName);
    return signIn;
  }

  /** Signs in through the company's identity service, which opens in this window. */
  async signInFederated(window: SignInWindow, options: SignInOptions = {}): Promise<SignInResult> {
    const signal = this.#latestSignIn.nextSignal();
    signal.addEventListener("abort", () => window.close(), { once: true });
    const identity = await this.#identityService.signIn(window, signal, this.cancelSignIn);
    window.close();
    return this.#signInWithIdentity(identity, signal, options);
  }

  /**
   * Call if the client has started again at this address, because the page of the identity service had
   * replaced it. Finishes the single sign-on.
   */
  async finishFederatedSignIn(returnAddress: string): Promise<SignInResult> {
    return this.#signInWithIdentity(
      this.#identityService.finishSignIn(returnAddress),
      this.#latestSignIn.nextSignal(),
    );
  }

  cancelSignIn(): void {
    this.#latestSignIn.abort();
  }

  /** Call when the user logs out. The server isn't informed. */
  logOut(): void {
    this.#disableAutomaticSignIn();
    this.endVisit();
  }

  /** Call when the session or the connection is lost. Everything stays open for the same user. */
  suspend(): void {
    this.isLoggedIn = false;
    this.#latestSignIn.abort();
    this.#dependencies.connection.abortShortRequests();
    this.events.fireEvent("signedout");
  }

  /**
   * Call when the user has logged out in another tab. What is open here stays hidden until the same user
   * signs in.
   */
  lockForOtherUsers(): void {
    this.isLocked = true;
    this.#dependencies.connection.abortRequests();
    this.suspend();
  }

  /** Ends the visit. Unlike `logOut`, this still allows an automatic sign-in at the next start. */
  endVisit(): void {
    this.#clearSession();
    this.events.fireEvent("signedout");
  }

  /** Call when the server answers again and still knows the session. */
  resume(): void {
    if (!this.response) return;
    if (!this.isLoggedIn) this.#dependencies.connection.finishLongRequests();
    this.isLoggedIn = true;
    this.events.fireEvent("renewed", this.response, { isNew: false });
  }

  /**
   * Returns the name of the visit that starts with this answer. If it doesn't contain the user's name,
   * `fallbackName` is used. Case is ignored, because most servers ignore it, too.
   */
  visitNameOf({ userInfo }: LoginResponse, fallbackName: string): string {
    const { server, userStore } = this.#dependencies;
    const name = `${userInfo?.username ?? fallbackName} ${server.dataSetKey}`;
    const { choices } = userStore.user;
    // Older versions stored separate choices for each spelling of a user's name, such as "Ann" and "ann".
    const known = name in choices ? [name] : Object.keys(choices);
    const isSame = (each: string) => each.toLowerCase() === name.toLowerCase();
    return [this.visit?.name ?? "", ...known].find(isSame) ?? name;
  }

  #clearSession(): void {
    const { connection, features, userStore } = this.#dependencies;
    this.#latestSignIn.abort();
    this.isLoggedIn = false;
    this.isLocked = false;
    this.response = undefined;
    connection.instanceId = "";
    connection.abortRequests();
    this.visit?.end();
    this.visit = undefined;
    // Without a sign-in, the rights and choices of the previous user no longer apply.
    features.clear();
    userStore.applyChoicesOfVisit(undefined);
  }

  #disableAutomaticSignIn(): void {
    const { credentials, server, userStore } = this.#dependencies;
    server.updateSavedSettings({ isLeft: true });
    // If the device can't store that the user has logged out, delete the password. Otherwise, the next start
    // would sign them in again.
    void userStore
      .update({ rememberMe: false })
      .then((isSaved) => (isSaved ? undefined : credentials.clear()));
    if (this.visit) this.#logoutNotices.announceLogout(this.visit.name);
  }

  #reportLogoutInOtherTab(): void {
    if (this.visit && this.#logoutNotices.wasLastLoggedOut(this.visit.name)) {
      this.events.fireEvent("loggedoutelsewhere");
    }
  }

  async #signInWithIdentity(
    identity: IdentityResult,
    signal: AbortSignal,
    options: SignInOptions = {},
  ): Promise<SignInResult> {
    if (signal.aborted) return { ok: false };
    if (!identity.ok) return identity;
    const { userName, oneTimePassword, federatedId, issuerBaseUrl } = identity;
    const credentials = { userName, password: oneTimePassword };
    const signIn = await this.#authenticate(credentials, signal, undefined, {
      federatedUserInfo: JSON.stringify({
        federatedId,
        authenticationServiceBaseUrl: issuerBaseUrl,
      }),
    });
    if (!signIn.ok) return signIn;
    const name = signIn.response.userInfo?.username ?? userName;
    if (!options.isAutomatic) await this.#saveCredentials({ userName: name });
    if (signal.aborted) return { ok: false };
    this.#startSession(signIn.response, "federated", userName || federatedId);
    return signIn;
  }

  async #authenticate(
    { userName, password }: Credentials,
    signal: AbortSignal,
    maskOption: MaskOption = {},
    extraFields: RequestFields = {},
  ): Promise<SignInResult> {
    const { connection, server } = this.#dependencies;
    // Encode the values once more, because the server decodes them twice.
    const answer = await connection.requestData(
      {
        resource: "authentication",
        username: encodeURIComponent(userName),
        password: encodeURIComponent(password),
        ...extraFields,
        serverIndex: server.dataSetIndex,
      },
      {
        timeoutMs: LOGIN_TIMEOUT_MS,
        skipsSessionCheck: true,
        signal,
        onCancel: this.cancelSignIn,
        ...maskOption,
      },
    );
    if (signal.aborted) return { ok: false };
    if (!answer.ok) return { ok: false, failure: answer };
    const response = readLoginResponse(answer.data);
    return response
      ? { ok: true, response }
      : { ok: false, failure: connection.createInvalidResponseFailure() };
  }

  /**
   * Stores the credentials for the next automatic sign-in. The first page waits for this, because the user
   * may reload it at once.
   */
  async #saveCredentials(user: SavedUser): Promise<void> {
    const { credentials, server, userStore } = this.#dependencies;
    userStore.user.userCredentialsStored = true;
    userStore.makeCurrentDataSetDefault();
    await waitAtMost(SAVE_TIMEOUT_MS, credentials.save(server.dataSetKey, user));
  }

  #startSession(
    response: LoginResponse,
    lastLoginType: "classic" | "federated",
    fallbackName: string,
  ): void {
    const { connection, features, server, userStore } = this.#dependencies;
    const name = this.visitNameOf(response, fallbackName);
    const isRenewal = this.isLoggedIn && this.visit?.name === name;
    if (this.visit && this.visit.name !== name) this.#clearSession();
    this.visit ??= new Visit(name);
    userStore.applyChoicesOfVisit(name);
    connection.instanceId = response.instanceId;
    // After a sign-in by password, store the name as the user typed it, because the stored password belongs
    // to that name.
    const isPasswordSignIn = lastLoginType === "classic";
    userStore.user.userName = isPasswordSignIn
      ? fallbackName
      : (response.userInfo?.username ?? fallbackName);
    server.updateSavedSettings({ lastLoginType, isLeft: false });
    const { alwaysShowGridTotalsAndAverages } = response.serverConfig ?? {};
    const flags = { alwaysShowGridTotalsAndAverages, ...response.features };
    // A version sent as a number can't be compared: 8.2 may be 8.20.
    features.setFlags(flags, readText(response.apiVersion));
    void userStore.save();
    this.response = response;
    const { apiVersion, engineVersion } = response;
    this.versions = {
      ...(apiVersion !== undefined && { apiVersion }),
      ...(engineVersion !== undefined && { engineVersion }),
    };
    if (!isRenewal) connection.finishLongRequests();
    this.isLoggedIn = true;
    this.isLocked = false;
    if (isRenewal) this.events.fireEvent("renewed", response, { isNew: true });
    else this.events.fireEvent("signedin", response);
  }
}
