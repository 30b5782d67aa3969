import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WidgetRequestQueue } from "./WidgetRequestQueue.ts";

const busy: boolean[] = [];
const messages: string[] = [];
const sent: { body: string; answer: (response: Response | Error) => void }[] = [];

beforeEach(() => {
  for (const list of [busy, messages, sent]) list.length = 0;
  vi.stubGlobal("fetch", (_: string, { body }: { body: string }) => {
    return new Promise<Response>((resolve, reject) => {
      const answer = (result: Response | Error) =>
        result instanceof Error ? reject(result) : resolve(result);
      sent.push({ body, answer });
    });
  });
  vi.stubGlobal("RuntimeConfig", { getSID: () => "7" });
  vi.stubGlobal("GlobalEvents", {
    fireEvent: (_: string, { msg }: { msg: string }) => messages.push(msg),
  });
  vi.stubGlobal("RESOURCES", {
    UNEXPECTED_UNKNOWN_ERROR: "Unexpected",
    SERVER_UNABLE_TO_RESPOND: "No server",
  });
});
afterEach(() => vi.unstubAllGlobals());

const makeQueue = () => new WidgetRequestQueue("./DataHandler.ashx", (isBusy) => busy.push(isBusy));

test("requests are sent one after the other, and the widget is busy until the last answer", async () => {
  const queue = makeQueue();
  const sort = [{ property: "a b" }];
  const first = queue.sendRequest({ action: "update", widgetId: 12, sort, text: "1 + 1" });
  const second = queue.sendRequest({ action: "second", SID: "old" });
  expect(sent.map(({ body }) => body)).toEqual([
    "action=update&widgetId=12&sort=%5B%7B%22property%22%3A%22a+b%22%7D%5D&text=1+%2B+1&SID=7",
  ]);
  sent[0]?.answer(Response.json({ id: 12 }));
  expect(await first).toEqual({ id: 12 });
  expect(sent[1]?.body).toBe("action=second&SID=7");
  expect(busy).toEqual([true]);
  sent[1]?.answer(Response.json({}));
  await second;
  expect(busy).toEqual([true, false]);
});

test("quiet requests don't make the widget busy", async () => {
  const queue = makeQueue();
  const tick = queue.sendRequest({ action: "tick" }, { isQuiet: true });
  expect(busy).toEqual([]);
  const sort = queue.sendRequest({ action: "sort" });
  const block = queue.sendRequest({ action: "block" }, { isQuiet: true });
  for (const [index, settled] of [tick, sort, block].entries()) {
    expect(sent).toHaveLength(index + 1);
    expect(busy).toEqual([[true], [true], [true, false]][index]);
    sent[index]?.answer(Response.json({}));
    await settled;
  }
  expect(busy).toEqual([true, false]);
});

test.each([
  ["a refusal", Response.json({ errorMessage: "No <b>" }, { status: 500 }), "No <b>"],
  ["a refusal with a success status", Response.json({ message: "No", id: null }), "No"],
  ["an empty answer", new Response(""), "Unexpected"],
  ["the sign-in page of a public Wi-Fi", new Response("<html>"), "Unexpected"],
  ["a proxy's timeout", new Response("<html>", { status: 504 }), "Unexpected"],
  ["a lost connection", new TypeError("Failed to fetch"), "No server"],
])("%s shows one message, and the next request is sent", async (_, result, message) => {
  const queue = makeQueue();
  const first = queue.sendRequest({ action: "first" });
  const second = queue.sendRequest({ action: "second" });
  sent[0]?.answer(result);
  expect(await first).toBeUndefined();
  expect(messages).toEqual([message]);
  sent[1]?.answer(Response.json({ done: true }));
  expect(await second).toEqual({ done: true });
  expect(busy).toEqual([true, false]);
});

test("a window that shows failures itself gets the reason instead of the page", async () => {
  const explain = vi.fn();
  const refused = makeQueue().sendRequest({ action: "header" }, { explain });
  sent[0]?.answer(Response.json({ message: "Too long." }));
  await refused;
  expect([explain.mock.calls, messages]).toEqual([[["Too long."]], []]);
});

test("a request that only stores a display setting accepts any answer, but no failure", async () => {
  const queue = makeQueue();
  const resize = () => queue.sendRequest({ action: "resize" }, { acceptsAnyAnswer: true });
  const answers = [new Response("true"), new Response("")];
  for (const [index, result] of answers.entries()) {
    const settled = resize();
    sent[index]?.answer(result);
    expect(await settled).toEqual({});
  }
  expect(messages).toEqual([]);
  const refused = resize();
  sent[2]?.answer(new Response("true", { status: 500 }));
  expect(await refused).toBeUndefined();
  expect(messages).toEqual(["Unexpected"]);
});

test.each([
  Response.json({}),
  new Response("", { status: 500 }),
  new Response("", { status: 444 }),
])(
  "after another dashboard has opened, old requests are dropped without a message or a sign-in",
  async (result) => {
    const assign = vi.fn();
    vi.stubGlobal("location", { assign });
    const queue = makeQueue();
    const first = queue.sendRequest({ action: "first" });
    const second = queue.sendRequest({ action: "second" });
    vi.stubGlobal("RuntimeConfig", { getSID: () => "8", getAPIUrl: String });
    sent[0]?.answer(result);
    expect(await first).toBeUndefined();
    expect(await second).toBeUndefined();
    expect(sent).toHaveLength(1);
    expect(messages).toEqual([]);
    expect(assign).not.toHaveBeenCalled();
    expect(busy).toEqual([true, false]);
  },
);

test("requests of the next dashboard don't wait for those of the previous one", async () => {
  const queue = makeQueue();
  const old = ["first", "second"].map((action) => queue.sendRequest({ action }));
  vi.stubGlobal("RuntimeConfig", { getSID: () => "8" });
  const next = queue.sendRequest({ action: "next" });
  const last = queue.sendRequest({ action: "last" });
  expect(await Promise.all(old)).toEqual([undefined, undefined]);
  sent[0]?.answer(Response.json({ id: 1 }));
  await new Promise((resolve) => setTimeout(resolve));
  expect(sent.map(({ body }) => body)).toEqual(["action=first&SID=7", "action=next&SID=8"]);
  sent[1]?.answer(Response.json({ id: 2 }));
  expect(await next).toEqual({ id: 2 });
  sent[2]?.answer(Response.json({ id: 3 }));
  expect(await last).toEqual({ id: 3 });
  expect(busy).toEqual([true, false, true, false]);
});
