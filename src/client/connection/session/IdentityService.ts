import { isObject, parseJson } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Device, SignInWindow } from "../../device/Device.ts";
import type { Connection } from "../Connection.ts";
import type { Failure } from "../Failure.ts";
import type { Server } from "../Server.ts";
import {
  type FederatedIdentity,
  hasSignedIn,
  readFederatedIdentity,
  readSingleSignOnParams,
  type SingleSignOnParams,
  signInAddress,
} from "./SingleSignOn.ts";

/**
 * The storage key for the parameters of a sign-in during which the page of the identity service replaces the
 * client's.
 */
const PARAMS_KEY = "singleSignOn";

interface Parts {
  readonly connection: Connection;
  readonly device: Device;
  readonly server: Server;
  readonly texts: Texts;
}

/** No failure means that the user has cancelled. */
type Refusal = { readonly ok: false; readonly failure?: Failure };
export type IdentityResult = ({ readonly ok: true } & FederatedIdentity) | Refusal;

/** The company's single sign-on service, which confirms the user's identity to the dashboard server. */
export class IdentityService {
  readonly #parts: Parts;

  constructor(parts: Parts) {
    this.#parts = parts;
  }

  /** Opens the service in this window, and waits until it sends the user back. */
  async signIn(
    window: SignInWindow,
    signal: AbortSignal,
    onCancel: () => void,
  ): Promise<IdentityResult> {
    const { connection, server } = this.#parts;
    const answer = await connection.requestData(
      { resource: "authentication", isSSO: true, serverIndex: server.dataSetIndex },
      { disallowReconnect: true, signal, onCancel },
    );
    if (!answer.ok) return { ok: false, failure: answer };
    const params = readSingleSignOnParams(answer.data);
    if (!params) return { ok: false, failure: connection.invalidResponseFailure() };
    try {
      const address = signInAddress(params);
      if (window.replacesPage) this.#saveParams(params);
      const returned = await window.visit(address, signal);
      return returned === undefined ? { ok: false } : this.#readResult(returned, params);
    } catch (error) {
      log.warn("The identity service could not be asked", error);
      return { ok: false, failure: connection.invalidResponseFailure() };
    }
  }

  /**
   * Call when the page of the identity service had replaced the client's, and the client has started again at
   * this address.
   */
  finishSignIn(returned: string): IdentityResult {
    const { device, server } = this.#parts;
    const agreed = parseJson(device.tabStorage.getItem(PARAMS_KEY) ?? "");
    const isOwn = isObject(agreed) && agreed.place === server.dataSetKey;
    return this.#readResult(returned, isOwn ? readSingleSignOnParams(agreed) : undefined);
  }

  /**
   * Stores the parameters until the client's page is back. They can't be requested again, because the server
   * could then forget this sign-in.
   */
  #saveParams(singleSignOnParams: SingleSignOnParams): void {
    const { device, server } = this.#parts;
    device.tabStorage.setItem(
      PARAMS_KEY,
      JSON.stringify({ place: server.dataSetKey, singleSignOnParams }),
    );
  }

  #readResult(returned: string, agreed: SingleSignOnParams | undefined): IdentityResult {
    const { connection, device, texts } = this.#parts;
    if (!hasSignedIn(returned)) return { ok: false };
    const federation = agreed && readFederatedIdentity(returned, agreed, device.app.trustedIssuers);
    if (federation) return { ok: true, ...federation };
    const message = texts.IDENTITY_REFUSED;
    return { ok: false, failure: { ...connection.invalidResponseFailure(), status: 403, message } };
  }
}
