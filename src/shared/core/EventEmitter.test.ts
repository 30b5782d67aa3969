import { expect, test, vi } from "vitest";
import { EventEmitter } from "./EventEmitter.ts";

test("listeners are called in order until they are removed, and each of them can veto the event", () => {
  const events = new EventEmitter<{ told: [number] }>();
  const calls: string[] = [];
  const ended = new AbortController();
  const remove = events.on("told", (count) => calls.push(`first ${count}`));
  events.once("told", (count) => calls.push(`once ${count}`));
  events.on("told", (count) => count < 3);
  events.on("told", (count) => calls.push(`last ${count}`), ended.signal);

  expect(events.fireEvent("told", 1)).toBe(true);
  expect(events.fireEvent("told", 3)).toBe(false);
  remove();
  ended.abort();
  events.fireEvent("told", 2);
  expect(calls).toEqual(["first 1", "once 1", "last 1", "first 3", "last 3"]);
});

test("a listener that is removed during an event isn't called, and a failing one doesn't stop the others", () => {
  const reported = vi.spyOn(console, "error").mockReturnValue();
  const events = new EventEmitter<{ told: [] }>();
  const calls: string[] = [];
  const late = () => calls.push("late");
  const view = new AbortController();
  events.on("told", () => view.abort());
  events.on("told", late, view.signal);
  events.on("told", () => {
    throw new Error("Broken");
  });
  events.on("told", () => events.on("told", late));
  events.on("told", () => calls.push("last"));

  expect(events.fireEvent("told")).toBe(true);
  expect(calls).toEqual(["last"]);
  expect(reported).toHaveBeenCalledOnce();
  reported.mockRestore();
});
