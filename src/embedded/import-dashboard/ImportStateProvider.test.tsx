import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ImportStateProvider } from "./ImportStateProvider.tsx";

afterEach(() => vi.unstubAllGlobals());

test("when the page passes another dashboard id, its parts are loaded", async () => {
  const fetch = vi.fn(async (_address: string) => new Response("{}"));
  vi.stubGlobal("fetch", fetch);
  const { rerender } = await render(<ImportStateProvider dashboardId={4} />);
  await rerender(<ImportStateProvider dashboardId={5} />);
  const requestedIds = fetch.mock.calls.map(([address]) => decodeURIComponent(address).at(-1));
  expect(requestedIds).toEqual(["4", "5"]);
});
