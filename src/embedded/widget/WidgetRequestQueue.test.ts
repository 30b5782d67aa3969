import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WidgetRequestQueue } from "./WidgetRequestQueue.ts";

const busy: boolean[] = [];
const messages: string[] = [];
const sent: { body: string; answer: (response: Response | Error) => void }[] = [];

beforeEach(() => {
  for (const list of [busy, messages, sent]) list.length = 0;
  vi.stubGlobal("fetch", (_: string, { body }: { body: string }) => {
    return new Promise<Response>((resolve, reject) => {
      const answer = (given: Response | Error) =>
        given instanceof Error ? reject(given) : resolve(given);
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

test("requests leave one by one, and the widget is busy once", async () => {
  const queue = makeQueue();
  const sort = [{ property: "a b" }];
  const first = queue.addRequestToQueue({ action: "update", widgetId: 12, sort, text: "1 + 1" });
  const second = queue.addRequestToQueue({ action: "second", SID: "old" });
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

test("a widget is only busy with what it can't be used during", async () => {
  const queue = makeQueue();
  const tick = queue.addRequestToQueue({ action: "tick" }, { isQuiet: true });
  expect(busy).toEqual([]);
  const sort = queue.addRequestToQueue({ action: "sort" });
  const block = queue.addRequestToQueue({ action: "block" }, { isQuiet: true });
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
  ["a refusal that looks like a success", Response.json({ message: "No", id: null }), "No"],
  ["an empty answer", new Response(""), "Unexpected"],
  ["a hotspot's page", new Response("<html>"), "Unexpected"],
  ["a host that gives up", new Response("<html>", { status: 504 }), "Unexpected"],
  ["a lost line", new TypeError("Failed to fetch"), "No server"],
])("%s is told once, and the next request goes out", async (_, given, message) => {
  const queue = makeQueue();
  const first = queue.addRequestToQueue({ action: "first" });
  const second = queue.addRequestToQueue({ action: "second" });
  sent[0]?.answer(given);
  expect(await first).toBeUndefined();
  expect(messages).toEqual([message]);
  sent[1]?.answer(Response.json({ done: true }));
  expect(await second).toEqual({ done: true });
  expect(busy).toEqual([true, false]);
});

test("a window that explains a refusal itself does so in place of the page", async () => {
  const explain = vi.fn();
  const refused = makeQueue().addRequestToQueue({ action: "header" }, { explain });
  sent[0]?.answer(Response.json({ message: "Too long." }));
  await refused;
  expect([explain.mock.calls, messages]).toEqual([[["Too long."]], []]);
});

test.each([
  { action: "userColumnResized" },
  { action: "resetUserColumnSize" },
  { action: "collapserow", pathsToUpdateTrackingOn: [[]] },
  { action: "expandrow", pathsToUpdateTrackingOn: [[]] },
])("a server may answer anything to what it only keeps: $action", async (request) => {
  const queue = makeQueue();
  const answers = [new Response("true"), new Response("")];
  for (const [index, given] of answers.entries()) {
    const settled = queue.addRequestToQueue(request);
    sent[index]?.answer(given);
    await settled;
  }
  expect(messages).toEqual([]);
  const refused = queue.addRequestToQueue(request);
  sent[2]?.answer(new Response("true", { status: 500 }));
  await refused;
  expect(messages).toEqual(["Unexpected"]);
});

test.each([
  Response.json({}),
  new Response("", { status: 500 }),
  new Response("", { status: 444 }),
])(
  "a dashboard that has opened since gets no request, answer or message, and stays on the page",
  async (given) => {
    const assign = vi.fn();
    vi.stubGlobal("location", { assign });
    const queue = makeQueue();
    const first = queue.addRequestToQueue({ action: "first" });
    const second = queue.addRequestToQueue({ action: "second" });
    vi.stubGlobal("RuntimeConfig", { getSID: () => "8", getAPIUrl: String });
    sent[0]?.answer(given);
    expect(await first).toBeUndefined();
    expect(await second).toBeUndefined();
    expect(sent).toHaveLength(1);
    expect(messages).toEqual([]);
    expect(assign).not.toHaveBeenCalled();
    expect(busy).toEqual([true, false]);
  },
);

test("a dashboard that has opened since waits for nothing that the last one has asked for", async () => {
  const queue = makeQueue();
  const old = ["first", "second"].map((action) => queue.addRequestToQueue({ action }));
  vi.stubGlobal("RuntimeConfig", { getSID: () => "8" });
  const next = queue.addRequestToQueue({ action: "next" });
  const last = queue.addRequestToQueue({ action: "last" });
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
