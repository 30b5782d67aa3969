import { Events } from "../../../shared/core/Events.ts";
import { within } from "../../../shared/core/inTime.ts";
import { Latest } from "../../../shared/core/Latest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readText } from "../../../shared/core/readers.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Device, SignInWindow } from "../../device/Device.ts";
import type { Connection, RequestFields, RequestOptions } from "../Connection.ts";
import { type Failure, isPassing } from "../Failure.ts";
import type { Features } from "../Features.ts";
import type { Server } from "../Server.ts";
import type { UserStore } from "../User.ts";
import type { CredentialStore, Credentials, KnownUser } from "./Credentials.ts";
import { IdentityService, type Vouched } from "./IdentityService.ts";
import { type LoginResponse, readLoginResponse } from "./LoginResponse.ts";
import { Logouts } from "./Logouts.ts";
import { Visit } from "./Visit.ts";

const LOGIN_TIMEOUT_MS = 180_000;
/** Nobody waits longer for a device that is slow to keep a password. */
const KEEPING_PATIENCE_MS = 1000;

/** Without a failure there is nothing to tell: the user gave up, or went elsewhere meanwhile. */
export type SignIn =
  | { readonly ok: true; readonly response: LoginResponse }
  | { readonly ok: false; readonly failure?: Failure };

/** The server has refused nobody: the same sign-in may succeed in a minute. */
export function isForNow(signIn: SignIn | undefined): boolean {
  return signIn?.ok === false && signIn.failure !== undefined && isPassing(signIn.failure);
}

/** A sign-in that has begun, though its turn may still be to come. */
export interface Attempt {
  /** Aborts once its user has left the place for which it began. */
  readonly signal: AbortSignal;
  /** Tells whether this person has logged out in another tab since. */
  readonly hasLoggedOut: (name: string) => boolean;
}

interface SignInOptions {
  /** The client signs in by itself, with what is stored already. */
  readonly isAutomatic?: boolean;
}

/** How the user waits for a sign-in. */
export type Waiting = Pick<RequestOptions, "mask">;

interface SessionParts {
  readonly connection: Connection;
  readonly credentials: CredentialStore;
  readonly device: Device;
  readonly features: Features;
  readonly server: Server;
  readonly store: UserStore;
  readonly texts: Texts;
}

/** Who is signed in, and the ways in and out. */
export class Session {
  readonly events = new Events<{
    /** Somebody signed in who was signed out before. */
    login: [LoginResponse];
    /** After a lost session or line all goes on, maybe with a new session. */
    renewed: [LoginResponse, { isNew: boolean }];
    userlogout: [{ isFromUser: boolean }];
    /** Who is signed in here has logged out in another tab, and is not to be found signed in. */
    loggedoutelsewhere: [];
  }>();
  isLoggedIn = false;
  /** Who was here has logged out in another tab: only a sign-in leads back to what is open. */
  isLocked = false;
  /** What the server told at the last sign-in. */
  response: LoginResponse | undefined;
  /** Support asks for these also after a logout. */
  versions: Pick<LoginResponse, "apiVersion" | "engineVersion"> = {};
  /** Of who is signed in, or may come back after a lost connection. */
  visit: Visit | undefined;
  readonly #parts: SessionParts;
  readonly #identityService: IdentityService;
  readonly #logouts: Logouts;
  /** The sign-in under way. It is dropped when the user leaves the place for which it began. */
  readonly #signingIn = new Latest();

  constructor(parts: SessionParts) {
    this.#parts = parts;
    this.#identityService = new IdentityService(parts);
    this.#logouts = new Logouts(parts.device, () => this.#followLogout());
    observeFields(this);
    parts.server.events.on("left", () => {
      this.#end();
      this.versions = {};
    });
    parts.server.events.on("moved", ({ from, to }) => {
      parts.credentials.move(from, to);
      parts.store.moveChoices(from, to);
      this.visit?.move(from, to);
      const { page } = parts.device;
      const { owner } = page.state ?? {};
      // A page that is loaded anew is still that of its user.
      if (owner?.endsWith(` ${from}`)) {
        page.replace({ ...page.state, owner: owner.replace(from, to) }, page.hash);
      }
    });
  }

  beginAttempt(): Attempt {
    return { signal: this.#signingIn.next(), hasLoggedOut: this.#logouts.watch() };
  }

  /** With an attempt, the client signs in by itself, with what is stored already. */
  async signIn(
    credentials: Credentials,
    { attempt, ...waiting }: Waiting & { readonly attempt?: Attempt } = {},
  ): Promise<SignIn> {
    const { userName, password } = credentials;
    const { signal, hasLoggedOut } = attempt ?? this.beginAttempt();
    const signIn = await this.#authenticate(credentials, signal, waiting);
    if (!signIn.ok) return signIn;
    // Meanwhile, in another tab.
    if (attempt && hasLoggedOut(this.nameOf(signIn.response, userName))) {
      this.leave();
      return { ok: false };
    }
    if (!attempt) await this.#keep({ userName, password });
    if (signal.aborted) return { ok: false };
    this.#begin(signIn.response, "classic", userName);
    return signIn;
  }

  /** Lets the company's identity service sign the user in, in a window of its own. */
  async signInFederated(window: SignInWindow, options: SignInOptions = {}): Promise<SignIn> {
    const signal = this.#signingIn.next();
    signal.addEventListener("abort", () => window.close(), { once: true });
    const vouched = await this.#identityService.visit(window, signal, this.giveUp);
    window.close();
    return this.#signInVouched(vouched, signal, options);
  }

  /** Goes on with a sign-in for which the client's own page had left: it is back at this address. */
  async finishFederated(returned: string): Promise<SignIn> {
    return this.#signInVouched(this.#identityService.comeBack(returned), this.#signingIn.next());
  }

  /** The user no longer wants to be signed in by what has begun. */
  giveUp(): void {
    this.#signingIn.end();
  }

  /**
   * Ends the session here; the server is told nothing. From the user it is for good. Otherwise the
   * connection was lost, and he or she may come back to what is open.
   */
  logout({ isFromUser }: { isFromUser: boolean }): void {
    if (isFromUser) {
      this.#forbidAutomaticSignIn();
      this.leave();
      return;
    }
    this.isLoggedIn = false;
    this.#signingIn.end();
    this.#parts.connection.loseRequests();
    this.events.fireEvent("userlogout", { isFromUser });
  }

  /** Keeps what is open for who has logged out elsewhere, and from everybody else. */
  lock(): void {
    this.isLocked = true;
    this.#parts.connection.endRequests();
    this.logout({ isFromUser: false });
  }

  /** Ends the visit without a word on the next one: the user only goes elsewhere. */
  leave(): void {
    this.#end();
    this.events.fireEvent("userlogout", { isFromUser: true });
  }

  /** The server answers again, and still knows the session. */
  resume(): void {
    if (!this.response) return;
    if (!this.isLoggedIn) this.#parts.connection.resumeRequests();
    this.isLoggedIn = true;
    this.events.fireEvent("renewed", this.response, { isNew: false });
  }

  /**
   * Names a visit. Without `userInfo`, the answer does not tell who has signed in. Most servers let people in
   * with any capitals, and may repeat those that were typed.
   */
  nameOf({ userInfo }: LoginResponse, givenName: string): string {
    const { server, store } = this.#parts;
    const name = `${userInfo?.username ?? givenName} ${server.key}`;
    const { choices } = store.user;
    // Earlier clients kept other choices for each way to type a name.
    const known = name in choices ? [name] : Object.keys(choices);
    const isSame = (each: string) => each.toLowerCase() === name.toLowerCase();
    return [this.visit?.name ?? "", ...known].find(isSame) ?? name;
  }

  #end(): void {
    const { connection, features, store } = this.#parts;
    this.#signingIn.end();
    this.isLoggedIn = false;
    this.isLocked = false;
    this.response = undefined;
    connection.instanceId = "";
    connection.endRequests();
    this.visit?.end();
    this.visit = undefined;
    // Whoever goes on without a sign-in has neither the rights nor the choices of the one before.
    features.forget();
    store.changeOwner(undefined);
  }

  #forbidAutomaticSignIn(): void {
    const { credentials, server, store } = this.#parts;
    server.remember({ isLeft: true });
    // Where that can't be kept, the next start would sign the user in again.
    void store
      .keep({ rememberMe: false })
      .then((isKept) => (isKept ? undefined : credentials.forget()));
    if (this.visit) this.#logouts.tell(this.visit.name);
  }

  #followLogout(): void {
    if (this.visit && this.#logouts.isLast(this.visit.name)) {
      this.events.fireEvent("loggedoutelsewhere");
    }
  }

  async #signInVouched(
    vouched: Vouched,
    signal: AbortSignal,
    options: SignInOptions = {},
  ): Promise<SignIn> {
    if (signal.aborted) return { ok: false };
    if (!vouched.ok) return vouched;
    const { userName, oneTimePassword, federatedId, issuerBaseUrl } = vouched;
    const credentials = { userName, password: oneTimePassword };
    const signIn = await this.#authenticate(credentials, signal, undefined, {
      federatedUserInfo: JSON.stringify({
        federatedId,
        authenticationServiceBaseUrl: issuerBaseUrl,
      }),
    });
    if (!signIn.ok) return signIn;
    const name = signIn.response.userInfo?.username ?? userName;
    if (!options.isAutomatic) await this.#keep({ userName: name });
    if (signal.aborted) return { ok: false };
    this.#begin(signIn.response, "federated", userName || federatedId);
    return signIn;
  }

  async #authenticate(
    { userName, password }: Credentials,
    signal: AbortSignal,
    waiting: Waiting = {},
    more: RequestFields = {},
  ): Promise<SignIn> {
    const { connection, server } = this.#parts;
    // The server decodes these values once more than the form that carries them.
    const answer = await connection.requestData(
      {
        resource: "authentication",
        username: encodeURIComponent(userName),
        password: encodeURIComponent(password),
        ...more,
        serverIndex: server.dataSetIndex,
      },
      {
        timeoutMs: LOGIN_TIMEOUT_MS,
        disallowReconnect: true,
        signal,
        onCancel: this.giveUp,
        ...waiting,
      },
    );
    if (signal.aborted) return { ok: false };
    if (!answer.ok) return { ok: false, failure: answer };
    const response = readLoginResponse(answer.data);
    return response ? { ok: true, response } : { ok: false, failure: connection.noServer() };
  }

  /**
   * What the next automatic sign-in here is to use. It is kept before the user sees anything, as a
   * reload may come right then.
   */
  async #keep(given: KnownUser): Promise<void> {
    const { credentials, server, store } = this.#parts;
    store.user.userCredentialsStored = true;
    store.stayHere();
    await within(KEEPING_PATIENCE_MS, credentials.keep(server.key, given));
  }

  #begin(response: LoginResponse, lastLoginType: "classic" | "federated", givenName: string): void {
    const { connection, features, server, store } = this.#parts;
    const name = this.nameOf(response, givenName);
    const isRenewal = this.isLoggedIn && this.visit?.name === name;
    if (this.visit && this.visit.name !== name) this.#end();
    this.visit ??= new Visit(name);
    store.changeOwner(name);
    connection.instanceId = response.instanceId;
    // By the name that was typed, the stored password is found again.
    const isTyped = lastLoginType === "classic";
    store.user.userName = isTyped ? givenName : (response.userInfo?.username ?? givenName);
    server.remember({ lastLoginType, isLeft: false });
    const { alwaysShowGridTotalsAndAverages } = response.serverConfig ?? {};
    const flags = { alwaysShowGridTotalsAndAverages, ...response.features };
    // A number can't tell 8.2 from 8.20, so it is not to be compared.
    features.setFeatureMap(flags, readText(response.apiVersion));
    void store.save();
    this.response = response;
    const { apiVersion, engineVersion } = response;
    this.versions = {
      ...(apiVersion !== undefined && { apiVersion }),
      ...(engineVersion !== undefined && { engineVersion }),
    };
    if (!isRenewal) connection.resumeRequests();
    this.isLoggedIn = true;
    this.isLocked = false;
    if (isRenewal) this.events.fireEvent("renewed", response, { isNew: true });
    else this.events.fireEvent("login", response);
  }
}
