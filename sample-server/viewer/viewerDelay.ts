import type { ReceivedRequest } from "../requests.ts";

const VIEWER_PATH = /^(?:viewer|api\/quickactions)\//i;

/**
 * Returns for how long the answer must be delayed, in milliseconds. The page of the web viewer sets this in a
 * cookie.
 */
export function getViewerDelay({
  path,
  headers,
}: Pick<ReceivedRequest, "path" | "headers">): number {
  return VIEWER_PATH.test(path) ? readDelayCookie(headers.cookie) : 0;
}

/** The sample viewer also uses this, to delay the code of its views. */
export function readDelayCookie(cookies = ""): number {
  const [, milliseconds] = /(?:^|; *)orvane-late=(\d+)/.exec(cookies) ?? [];
  return Number(milliseconds ?? 0);
}
