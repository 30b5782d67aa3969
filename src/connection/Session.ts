import { makeAutoObservable, observableRef } from "mobx";
import { Events } from "../core/Events.ts";
import { log } from "../core/log.ts";
import type { SignInWindow } from "../device/Device.ts";
import type { Answer, Connection, Failure, RequestFields } from "./Connection.ts";
import type { CredentialStore, Credentials } from "./Credentials.ts";
import type { Features } from "./Features.ts";
import { isLoginResponse, type LoginResponse } from "./LoginResponse.ts";
import type { Server } from "./Server.ts";
import {
  type Federation,
  readReturnAddress,
  type SingleSignOnParams,
  signInAddress,
} from "./SingleSignOn.ts";
import type { UserStore } from "./User.ts";

const LOGIN_TIMEOUT_MS = 180_000;

export type SignIn =
  | { readonly ok: true; readonly response: LoginResponse }
  | { readonly ok: false; readonly failure?: Failure };

interface SessionParts {
  readonly connection: Connection;
  readonly credentials: CredentialStore;
  readonly features: Features;
  readonly server: Server;
  readonly store: UserStore;
}

/** The user's session at the dashboard server: how it begins, goes on and ends. */
export class Session {
  readonly events = new Events<{
    /** Somebody signed in who was signed out before. */
    login: [LoginResponse];
    /** A lost session was replaced by a new one. */
    renewed: [LoginResponse];
    userlogout: [{ isFromUser: boolean }];
  }>();
  isLoggedIn = false;
  /** What the server told at the last sign-in. */
  response: LoginResponse | undefined;
  readonly #parts: SessionParts;

  constructor(parts: SessionParts) {
    this.#parts = parts;
    makeAutoObservable(this, { events: false, response: observableRef }, { autoBind: true });
  }

  async signIn(credentials: Credentials): Promise<SignIn> {
    const { userName, password } = credentials;
    const signIn = await this.#authenticate(userName, password);
    if (signIn.ok) await this.#begin(signIn.response, "classic", credentials);
    return signIn;
  }

  /** Lets the company's identity service sign the user in, in a window of its own. */
  async signInFederated(window: SignInWindow): Promise<SignIn> {
    const answer = await this.#parts.connection.requestData<{
      singleSignOnParams?: SingleSignOnParams;
    }>(
      { resource: "authentication", isSSO: true, serverIndex: this.#parts.server.index },
      { disallowReconnect: true },
    );
    const params = answer.ok ? answer.data?.singleSignOnParams : undefined;
    const federation = params && (await askIdentityService(window, params));
    window.close();
    if (!answer.ok) return { ok: false, failure: answer };
    if (!params) return { ok: false, failure: this.#parts.connection.noServer() };
    if (!federation) return { ok: false };
    const signIn = await this.#authenticate(federation.userName, federation.oneTimePassword, {
      federatedUserInfo: JSON.stringify({
        federatedId: federation.federatedId,
        authenticationServiceBaseUrl: federation.issuerBaseUrl,
      }),
    });
    if (signIn.ok) await this.#begin(signIn.response, "federated");
    return signIn;
  }

  /** Ends the session here; the server is told nothing. */
  logout({ isFromUser }: { isFromUser: boolean }): void {
    const { connection, store } = this.#parts;
    this.isLoggedIn = false;
    connection.forgetRequests();
    if (isFromUser) {
      connection.instanceId = "";
      store.user.rememberMe = false;
      void store.save();
    }
    this.events.fireEvent("userlogout", { isFromUser });
  }

  /** The session that was believed lost is still known to the server. */
  resume(): void {
    this.isLoggedIn = true;
  }

  async #authenticate(
    userName: string,
    password: string,
    more: RequestFields = {},
  ): Promise<SignIn> {
    const { connection, server } = this.#parts;
    // The server decodes these values once more than the form that carries them.
    const answer: Answer<unknown> = await connection.requestData(
      {
        resource: "authentication",
        username: encodeURIComponent(userName),
        password: encodeURIComponent(password),
        ...more,
        serverIndex: server.index,
      },
      { timeoutMs: LOGIN_TIMEOUT_MS, disallowReconnect: true },
    );
    if (!answer.ok) return { ok: false, failure: answer };
    if (!isLoginResponse(answer.data)) return { ok: false, failure: connection.noServer() };
    return { ok: true, response: answer.data };
  }

  async #begin(
    response: LoginResponse,
    lastLoginType: "classic" | "federated",
    credentials?: Credentials,
  ): Promise<void> {
    const { connection, features, server, store } = this.#parts;
    const { user } = store;
    const isRenewal = this.isLoggedIn;
    connection.instanceId = response.instanceId;
    user.userName = credentials?.userName ?? response.userInfo?.username ?? "";
    user.userCredentialsStored = true;
    server.remember({ lastLoginType });
    const { alwaysShowGridTotalsAndAverages } = response.serverConfig ?? {};
    const flags = { alwaysShowGridTotalsAndAverages, ...response.features };
    features.setFeatureMap(flags, response.apiVersion);
    void store.save();
    const kept = credentials
      ? this.#parts.credentials.keep(server.key, credentials)
      : this.#parts.credentials.forget();
    // Nothing is waited for before this, or a logout in between would be undone.
    this.response = response;
    this.isLoggedIn = true;
    this.events.fireEvent(isRenewal ? "renewed" : "login", response);
    await kept;
  }
}

async function askIdentityService(
  window: SignInWindow,
  params: SingleSignOnParams,
): Promise<Federation | undefined> {
  try {
    const returned = await window.visit(signInAddress(params), params.callbackUrl);
    return returned === undefined ? undefined : readReturnAddress(returned, params);
  } catch (error) {
    log.warn("The identity service could not be asked", error);
    return undefined;
  }
}
