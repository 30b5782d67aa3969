/** Where an identity service signs the user in, and what its address must carry. */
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
  readonly persistencePort: string | number;
  readonly requestIdKeyName: string;
  readonly id: string;
}

/** What the identity service gives back for the sign-in at the dashboard server. */
export interface Federation {
  readonly userName: string;
  readonly oneTimePassword: string;
  readonly federatedId: string;
  readonly issuerBaseUrl: string;
}

/** Throws for what is no address of a web page: any other could run as a part of the client. */
export function signInAddress(params: SingleSignOnParams): string {
  const address = new URL(decodedAddress(params.orvaneAuthenticationServiceUrl));
  if (!/^https?:$/.test(address.protocol)) throw new Error("The identity service has no web page");
  const persistence = `${params.persistenceLocation}:${params.persistencePort}`;
  address.searchParams.append(params.dataSetKeyName, params.dataSetId);
  address.searchParams.append(params.requestedUrlKeyName, params.callbackUrl);
  address.searchParams.append(params.logoutUrlKeyName, params.logoutUrl);
  address.searchParams.append(params.persistenceKeyName, persistence);
  address.searchParams.append(params.requestIdKeyName, params.id);
  return address.href;
}

/** Undefined unless the address is the agreed one and names the service that was asked. */
export function readReturnAddress(
  returned: string,
  params: SingleSignOnParams,
): Federation | undefined {
  const address = new URL(returned);
  const agreed = new URL(params.callbackUrl);
  if (address.origin !== agreed.origin || address.pathname !== agreed.pathname) return undefined;
  const query = address.searchParams;
  const federatedId = query.get("federatedId");
  const issuerBaseUrl = query.get("issuerBaseUrl") ?? "";
  const service = new URL(decodedAddress(params.orvaneAuthenticationServiceUrl));
  if (!federatedId || originOf(issuerBaseUrl) !== service.origin) return undefined;
  return {
    userName: query.get("username") ?? "",
    oneTimePassword: query.get("otp") ?? "",
    federatedId,
    issuerBaseUrl,
  };
}

/** The service's address may come encoded. */
function decodedAddress(address: string): string {
  if (/^https?:\/\//i.test(address)) return address;
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}

function originOf(address: string): string | undefined {
  return URL.canParse(address) ? new URL(address).origin : undefined;
}
