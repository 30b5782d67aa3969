import { expect, test, vi } from "vitest";
import { runInTurn } from "./tabLocks.ts";

/** Advances the time. The tabs also need a moment of real time to get each other's messages. */
async function pass(seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second++) {
    vi.advanceTimersByTime(1000);
    await new Promise(requestAnimationFrame);
  }
}

test("a tab waits while another one is working, but not for a suspended one", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  const done: string[] = [];
  let finish = () => {};
  const first = runInTurn("test", () => new Promise<void>((resolve) => (finish = resolve)));
  await pass(1);
  const second = runInTurn("test", async () => done.push("second"));
  await pass(20);
  expect(done).toEqual([]);
  finish();
  await Promise.all([first, second]);
  expect(done).toEqual(["second"]);

  void navigator.locks.request("test", () => new Promise<void>((resolve) => (finish = resolve)));
  const third = runInTurn("test", async () => done.push("third"));
  await pass(10);
  await third;
  expect(done).toEqual(["second", "third"]);
  finish();
  vi.useRealTimers();
});
