import { buildViewerAddress } from "../../connection/addresses.ts";
import type { Features } from "../../connection/Features.ts";

export interface ShareLinks {
  /** Opens the dashboard in the app. */
  readonly mobile: string;
  /** Opens the dashboard on the server's web page, for users without the app. */
  readonly web: string;
}

/** Returns the links to a dashboard that the server has stored under this key. */
export function makeShareLinks(baseUrl: string, key: string, features: Features): ShareLinks {
  const isSecure = /^https:/i.test(baseUrl);
  const query = `shareddashboard=${encodeURIComponent(key)}${isSecure ? "&secure" : ""}`;
  const address = buildViewerAddress(baseUrl, query, features).replace(/^https?:\/\//i, "");
  return { mobile: `orvane://${address}`, web: `${isSecure ? "https" : "http"}://${address}` };
}
