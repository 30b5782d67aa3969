import { vi } from "vitest";
import { startClient } from "../../../tests/startClient.ts";

/** The client once its first page is filled, so that the next answers go to the test's requests. */
export async function startFilled(options: Parameters<typeof startClient>[0] = {}) {
  const started = await startClient(options);
  const { own } = started.app.catalogue;
  await vi.waitUntil(() => own.status !== "loading", { interval: 1 });
  return started;
}
