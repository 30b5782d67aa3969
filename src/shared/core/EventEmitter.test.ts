import { expect, test, vi } from "vitest";
import { EventEmitter } from "./EventEmitter.ts";

test("all listeners run in their order, none after its end, and each may veto", () => {
  const events = new EventEmitter<{ told: [number] }>();
  const heard: string[] = [];
  const ended = new AbortController();
  const remove = events.on("told", (count) => heard.push(`first ${count}`));
  events.once("told", (count) => heard.push(`once ${count}`));
  events.on("told", (count) => count < 3);
  events.on("told", (count) => heard.push(`last ${count}`), ended.signal);

  expect(events.fireEvent("told", 1)).toBe(true);
  expect(events.fireEvent("told", 3)).toBe(false);
  remove();
  ended.abort();
  events.fireEvent("told", 2);
  expect(heard).toEqual(["first 1", "once 1", "last 1", "first 3", "last 3"]);
});

test("a listener that is taken away meanwhile hears no more, and one that fails stops no other", () => {
  const reported = vi.spyOn(console, "error").mockReturnValue();
  const events = new EventEmitter<{ told: [] }>();
  const heard: string[] = [];
  const late = () => heard.push("late");
  const view = new AbortController();
  events.on("told", () => view.abort());
  events.on("told", late, view.signal);
  events.on("told", () => {
    throw new Error("Broken");
  });
  events.on("told", () => events.on("told", late));
  events.on("told", () => heard.push("last"));

  expect(events.fireEvent("told")).toBe(true);
  expect(heard).toEqual(["last"]);
  expect(reported).toHaveBeenCalledOnce();
  reported.mockRestore();
});
