import type { ReceivedRequest } from "../requests.ts";

const OF_VIEWER = /^(?:viewer|api\/quickactions)\//i;

/**
 * Returns for how long the answer must be delayed, in milliseconds. The page of the web viewer sets this in a
 * cookie.
 */
export function latenessOf({ path, headers }: Pick<ReceivedRequest, "path" | "headers">): number {
  return OF_VIEWER.test(path) ? readLateness(headers.cookie) : 0;
}

/** The sample viewer also uses this, to delay the code of its views. */
export function readLateness(cookies = ""): number {
  const [, milliseconds] = /(?:^|; *)orvane-late=(\d+)/.exec(cookies) ?? [];
  return Number(milliseconds ?? 0);
}
