import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { loadTexts } from "../text/texts.ts";
import { Messages } from "./Messages.ts";

const english = await loadTexts("english");
// Any object, because `Messages` only passes it to the view.
const target = {} as Element;

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test("an alert shows OK first and returns the id of the tapped button", async () => {
  const messages = new Messages(() => english);
  const buttons = [
    { id: "retry", text: "Retry" },
    { id: "logout", text: "Log Out" },
  ];
  const answer = messages.alert("", "No answer", { buttons });
  expect(messages.box?.buttons.map((button) => button.text)).toEqual(["OK", "Retry", "Log Out"]);

  messages.closeBox("logout");
  expect(await answer).toBe("logout");
  expect(messages.box).toBeUndefined();
});

test.each([
  ["yes", true],
  ["no", false],
  [undefined, false],
])("with the answer %s, `confirm` returns %s", async (answer, expected) => {
  const messages = new Messages(() => english);
  const answered = messages.confirm("", "Sure?");
  messages.closeBox(answer);
  expect(await answered).toBe(expected);
});

test("a new message box replaces the open one, which returns undefined", async () => {
  const messages = new Messages(() => english);
  const first = messages.alert("", "first");
  const second = messages.alert("", "second");
  expect(await first).toBeUndefined();
  expect(messages.box?.message).toBe("second");
  messages.closeBox("ok");
  expect(await second).toBe("ok");
});

test("other messages can't replace a question that must be answered", async () => {
  const messages = new Messages(() => english);
  const answer = messages.ask("", "Keep?", [{ id: "keep", text: "Keep" }], {
    requiresAnswer: true,
  });
  expect(await messages.alert("", "By the way")).toBeUndefined();
  expect(messages.box?.message).toBe("Keep?");
  messages.closeBox("keep");
  expect(await answer).toBe("keep");
});

test("the buttons of a message box have the current language", async () => {
  let texts = english;
  const messages = new Messages(() => texts);
  texts = { ...english, IDS_YES: "Ja" };
  void messages.confirm("", "Sicher?");
  expect(messages.box?.buttons[1]?.text).toBe("Ja");
});

test("a new toast replaces the previous one and stays for its full time", () => {
  const messages = new Messages(() => english);
  messages.showToastBeside("first", 3000, target);
  vi.advanceTimersByTime(1500);
  messages.showToastBeside("second", 0, target);
  vi.advanceTimersByTime(1999);
  expect(messages.currentToast?.message).toBe("second");
  vi.advanceTimersByTime(1);
  expect(messages.currentToast).toBeUndefined();
});

test("a toast without a target isn't shown, and the current toast stays", () => {
  const messages = new Messages(() => english);
  messages.showToastBeside("first", 2000, target);
  messages.showToastBeside("lost", 2000);
  expect(messages.currentToast?.message).toBe("first");
});
