import type { ReceivedRequest } from "../requests.ts";

const OF_VIEWER = /^(?:viewer|api\/quickactions)\//i;

/** How many milliseconds a page for large screens wants to wait for an answer longer than it must. */
export function latenessOf({ path, headers }: Pick<ReceivedRequest, "path" | "headers">): number {
  return OF_VIEWER.test(path) ? readLateness(headers.cookie) : 0;
}

/** It wants to wait as long for the code of each view. */
export function readLateness(cookies = ""): number {
  const [, milliseconds] = /(?:^|; *)orvane-late=(\d+)/.exec(cookies) ?? [];
  return Number(milliseconds ?? 0);
}
