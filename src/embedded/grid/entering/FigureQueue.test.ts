import { afterEach, expect, test, vi } from "vitest";
import { figureQueueOf } from "./FigureQueue.ts";

afterEach(() => vi.unstubAllGlobals());

/** The limit of browsers for all running requests with `keepalive` together. */
const MOST_BYTES = 2 ** 16;

test("a long list of unanswered figures stays below the browsers' limit for `keepalive` requests", () => {
  let sentLength = 0;
  vi.stubGlobal("fetch", (_: string, { body, keepalive }: RequestInit) => {
    if (keepalive) sentLength += String(body).length;
    return new Promise(() => {});
  });
  const path = "Furniture".repeat(90);
  for (let value = 0; value < 100; value++) {
    const identity = { focusPath: path + value, measureName: "Target" };
    void figureQueueOf("7").send({
      value,
      identity,
      rowKey: "",
      onSaved: vi.fn(),
      onFailed: vi.fn(),
    });
  }
  expect(sentLength).toBeGreaterThan(0);
  expect(sentLength).toBeLessThan(MOST_BYTES);
});
