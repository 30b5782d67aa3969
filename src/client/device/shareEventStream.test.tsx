import { afterEach, expect, test, vi } from "vitest";
import { shareEventStream } from "./shareEventStream.ts";

afterEach(() => void vi.restoreAllMocks());

/** Opens a tab of the client. `write` sends it a message from the server. */
function openTab(name: string) {
  const heard: unknown[] = [];
  const closing = new AbortController();
  let write: ((message: unknown) => void) | undefined;
  async function* listen(signal: AbortSignal) {
    while (!signal.aborted) {
      const message = await new Promise((resolve) => {
        write = resolve;
        signal.addEventListener("abort", resolve);
      });
      if (!signal.aborted) yield message;
    }
    write = undefined;
  }
  const ended = shareEventStream(
    { name, listen, onMessage: (message) => heard.push(message) },
    closing.signal,
  );
  return {
    heard,
    isOnLine: () => write !== undefined,
    write: (message: unknown) => write?.(message),
    close: () => {
      closing.abort();
      return ended;
    },
  };
}

test("only one of several tabs is connected, all of them get its messages, and the next one replaces it", async () => {
  const [first, second, stranger] = [openTab("one"), openTab("one"), openTab("other")];
  await expect.poll(first.isOnLine).toBe(true);
  await expect.poll(stranger.isOnLine).toBe(true);
  expect(second.isOnLine()).toBe(false);
  first.write("news");
  await expect.poll(() => second.heard).toEqual(["news"]);
  expect([first.heard, stranger.heard]).toEqual([["news"], []]);
  await first.close();
  await expect.poll(second.isOnLine).toBe(true);
  second.write("more");
  await expect.poll(() => second.heard).toEqual(["news", "more"]);
  expect(first.heard).toEqual(["news"]);
  await Promise.all([second.close(), stranger.close()]);
});

const refuse = () => Promise.reject(new DOMException("Site data is blocked", "SecurityError"));

test.each([
  ["are missing", undefined],
  ["are refused", { query: refuse, request: refuse }],
])("if the browser's locks %s, a tab is only connected while it is visible", async (_, locks) => {
  vi.spyOn(navigator, "locks", "get").mockReturnValue(locks as unknown as LockManager);
  const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  const turn = (hidden: boolean) => {
    isHidden.mockReturnValue(hidden);
    document.dispatchEvent(new Event("visibilitychange"));
  };
  const tab = openTab("one");
  expect(tab.isOnLine()).toBe(false);
  turn(false);
  await expect.poll(tab.isOnLine).toBe(true);
  turn(true);
  await expect.poll(tab.isOnLine).toBe(false);
  await tab.close();
});
