export interface ShareLinks {
  /** Opens the app. */
  readonly mobile: string;
  /** Opens the server's page for people without it. */
  readonly web: string;
}

/** The links to a dashboard that the server keeps under a key. */
export function makeShareLinks(baseUrl: string, page: string, key: string): ShareLinks {
  const scheme = /^https?:\/\//i.exec(baseUrl)?.[0].toLowerCase() ?? "http://";
  const address = baseUrl.replace(/^https?:\/\//i, "");
  const secure = scheme === "https://" ? "&secure" : "";
  const link = `${address}/${page}?shareddashboard=${encodeURIComponent(key)}${secure}`;
  return { mobile: `orvane://${link}`, web: `${scheme}${link}` };
}
