import { decodeUri, toUrl } from "../../../shared/core/links.ts";
import { type Reader, readObject, readTextOrNumber } from "../../../shared/core/readers.ts";
import { originOf } from "../addresses.ts";

/** The parameters with which the client opens the page of the identity service. */
export interface SingleSignOnParams {
  readonly orvaneAuthenticationServiceUrl: string;
  readonly dataSetKeyName: string;
  readonly dataSetId: string;
  readonly requestedUrlKeyName: string;
  readonly callbackUrl: string;
  readonly logoutUrlKeyName: string;
  readonly logoutUrl: string;
  readonly persistenceKeyName: string;
  readonly persistenceLocation: string;
  readonly persistencePort: string;
  readonly requestIdKeyName: string;
  readonly id: string;
}

/** Parameters that the service doesn't need may be missing. */
const readParam: Reader<string> = (value) => readTextOrNumber(value) ?? "";
const readAnswer = readObject<{ readonly singleSignOnParams: SingleSignOnParams }>({
  singleSignOnParams: readObject<SingleSignOnParams>({
    orvaneAuthenticationServiceUrl: readParam,
    dataSetKeyName: readParam,
    dataSetId: readParam,
    requestedUrlKeyName: readParam,
    callbackUrl: readParam,
    logoutUrlKeyName: readParam,
    logoutUrl: readParam,
    persistenceKeyName: readParam,
    persistenceLocation: readParam,
    persistencePort: readParam,
    requestIdKeyName: readParam,
    id: readParam,
  }),
});

export function readSingleSignOnParams(data: unknown): SingleSignOnParams | undefined {
  return readAnswer(data)?.singleSignOnParams;
}

/** What the identity service returns. The client signs in to the dashboard server with it. */
export interface FederatedIdentity {
  readonly userName: string;
  readonly oneTimePassword: string;
  readonly federatedId: string;
  readonly issuerBaseUrl: string;
}

/** Throws unless the address is http or https, because any other could run a script in the client. */
export function buildSignInAddress(params: SingleSignOnParams): string {
  const address = new URL(decodeServiceAddress(params.orvaneAuthenticationServiceUrl));
  if (!/^https?:$/.test(address.protocol)) throw new Error("The identity service has no web page");
  const persistence = `${params.persistenceLocation}:${params.persistencePort}`;
  const fields = [
    [params.dataSetKeyName, params.dataSetId],
    [params.requestedUrlKeyName, params.callbackUrl],
    [params.logoutUrlKeyName, params.logoutUrl],
    [params.persistenceKeyName, persistence],
    [params.requestIdKeyName, params.id],
  ] as const;
  for (const [name, value] of fields) if (name !== "") address.searchParams.append(name, value);
  return address.href;
}

/** False if the user has cancelled at the identity service. */
export function hasSignedIn(returnAddress: string): boolean {
  return new URL(returnAddress).searchParams.has("federatedId");
}

/**
 * Returns undefined unless the user has returned to the expected address, from the expected service or
 * another trusted one.
 */
export function readFederatedIdentity(
  returnAddress: string,
  params: SingleSignOnParams,
  trustedIssuers: readonly string[],
): FederatedIdentity | undefined {
  const address = new URL(returnAddress);
  const callback = toUrl(params.callbackUrl);
  if (address.origin !== callback?.origin || address.pathname !== callback.pathname)
    return undefined;
  const query = address.searchParams;
  const federatedId = query.get("federatedId");
  const issuerBaseUrl = query.get("issuerBaseUrl") ?? "";
  const service = originOf(decodeServiceAddress(params.orvaneAuthenticationServiceUrl));
  const isTrusted = [service, ...trustedIssuers.map(originOf)].includes(
    originOf(issuerBaseUrl) ?? "",
  );
  if (!federatedId || !isTrusted) return undefined;
  return {
    userName: query.get("username") ?? "",
    oneTimePassword: query.get("otp") ?? "",
    federatedId,
    issuerBaseUrl,
  };
}

/** Servers send the address encoded or plain (strict: `decodeSignInAddress`). */
function decodeServiceAddress(address: string): string {
  return /^https?:\/\//i.test(address) ? address : (decodeUri(address) ?? address);
}
