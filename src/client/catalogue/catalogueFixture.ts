import { vi } from "vitest";
import { startClient } from "../../../tests/startClient.ts";

/**
 * Starts the client and waits until the home page has loaded. `server.fail` then applies to the test's own
 * requests.
 */
export async function startWithHomePage(options: Parameters<typeof startClient>[0] = {}) {
  const started = await startClient(options);
  const { userDashboards } = started.app.catalogue;
  await vi.waitUntil(() => userDashboards.status !== "loading", { interval: 1 });
  return started;
}
