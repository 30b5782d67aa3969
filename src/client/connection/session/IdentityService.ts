import { isObject, parseJson } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Device, SignInWindow } from "../../device/Device.ts";
import type { Connection } from "../Connection.ts";
import type { Failure } from "../Failure.ts";
import type { Server } from "../Server.ts";
import {
  buildSignInAddress,
  type FederatedIdentity,
  hasSignedIn,
  readFederatedIdentity,
  readSingleSignOnParams,
  type SingleSignOnParams,
} from "./SingleSignOn.ts";

/**
 * The storage key for the parameters of a sign-in during which the page of the identity service replaces the
 * client's.
 */
const PARAMS_KEY = "singleSignOn";

interface Dependencies {
  readonly connection: Connection;
  readonly device: Device;
  readonly server: Server;
  readonly texts: Texts;
}

/** `failure` is missing if the user has cancelled. */
type IdentityFailure = { readonly ok: false; readonly failure?: Failure };
export type IdentityResult = ({ readonly ok: true } & FederatedIdentity) | IdentityFailure;

/** The company's single sign-on service, which confirms the user's identity to the dashboard server. */
export class IdentityService {
  readonly #dependencies: Dependencies;

  constructor(dependencies: Dependencies) {
    this.#dependencies = dependencies;
  }

  /** Opens the service in this window, and waits until it sends the user back. */
  async signIn(
    window: SignInWindow,
    signal: AbortSignal,
    onCancel: () => void,
  ): Promise<IdentityResult> {
    const { connection, server } = this.#dependencies;
    const answer = await connection.requestData(
      { resource: "authentication", isSSO: true, serverIndex: server.dataSetIndex },
      { skipsSessionCheck: true, signal, onCancel },
    );
    if (!answer.ok) return { ok: false, failure: answer };
    const params = readSingleSignOnParams(answer.data);
    if (!params) return { ok: false, failure: connection.createInvalidResponseFailure() };
    try {
      const address = buildSignInAddress(params);
      if (window.replacesPage) this.#saveParams(params);
      const returnAddress = await window.visit(address, signal);
      return returnAddress === undefined ? { ok: false } : this.#readResult(returnAddress, params);
    } catch (error) {
      log.warn("The identity service could not be asked", error);
      return { ok: false, failure: connection.createInvalidResponseFailure() };
    }
  }

  /**
   * Call when the page of the identity service had replaced the client's, and the client has started again at
   * this address.
   */
  finishSignIn(returnAddress: string): IdentityResult {
    const { device, server } = this.#dependencies;
    const saved = parseJson(device.tabStorage.getItem(PARAMS_KEY) ?? "");
    const isForDataSet = isObject(saved) && saved.place === server.dataSetKey;
    return this.#readResult(
      returnAddress,
      isForDataSet ? readSingleSignOnParams(saved) : undefined,
    );
  }

  /**
   * Stores the parameters until the client's page is back. They can't be requested again, because the server
   * could then forget this sign-in.
   */
  #saveParams(singleSignOnParams: SingleSignOnParams): void {
    const { device, server } = this.#dependencies;
    device.tabStorage.setItem(
      PARAMS_KEY,
      JSON.stringify({ place: server.dataSetKey, singleSignOnParams }),
    );
  }

  #readResult(returnAddress: string, params: SingleSignOnParams | undefined): IdentityResult {
    const { connection, device, texts } = this.#dependencies;
    if (!hasSignedIn(returnAddress)) return { ok: false };
    const identity =
      params && readFederatedIdentity(returnAddress, params, device.app.trustedIssuers);
    if (identity) return { ok: true, ...identity };
    const message = texts.IDENTITY_REFUSED;
    return {
      ok: false,
      failure: { ...connection.createInvalidResponseFailure(), status: 403, message },
    };
  }
}
