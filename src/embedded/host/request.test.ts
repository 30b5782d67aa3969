import { afterEach, expect, test, vi } from "vitest";
import { request } from "./request.ts";

afterEach(() => vi.unstubAllGlobals());

const answerWith = (data: unknown) => vi.stubGlobal("fetch", async () => Response.json(data));

test.each([
  { errorMessage: "Not now.", id: null },
  { errorMessage: null, message: "Not now.", success: false },
])("an answer with a success status can be a refusal: %j", async (answer) => {
  answerWith(answer);
  await expect(request("api/any")).rejects.toMatchObject({ message: "Not now." });
});

test.each([
  { errorMessage: null },
  { errorMessage: "", members: [] },
  { id: 12, errorMessage: "This measure is gone." },
  { success: true, message: "It has another name now." },
  { widgets: [], errorMessage: "One widget has no figures." },
])("an empty message, or one about the answer's content, is not a refusal: %j", async (answer) => {
  answerWith(answer);
  expect(await request("api/any")).toEqual(answer);
});

test("each request gets a new answer, even if the server allows browsers to cache it", async () => {
  const cachedAnswers = new Map<string, Response>();
  let answers = 0;
  vi.stubGlobal("fetch", async (address: string, { cache }: RequestInit) => {
    const known = cache === "no-store" ? undefined : cachedAnswers.get(address);
    const answer = known ?? Response.json(++answers);
    cachedAnswers.set(address, answer.clone());
    return answer;
  });
  expect([await request("api/any"), await request("api/any")]).toEqual([1, 2]);
});

test.each([
  [new DOMException("", "AbortError"), { name: "AbortError" }],
  [new DOMException("", "TimeoutError"), { message: "The server does not answer." }],
  [new TypeError("Failed to fetch"), { message: "The server does not answer." }],
])(
  "an aborted request is distinguished from a server that doesn't answer: %s",
  async (cause, expected) => {
    vi.stubGlobal("RESOURCES", { SERVER_UNABLE_TO_RESPOND: "The server does not answer." });
    vi.stubGlobal("fetch", () => Promise.reject(cause));
    await expect(request("api/any")).rejects.toMatchObject(expected);
  },
);
