import { setTimeout as wait } from "node:timers/promises";
import { expect, test } from "vitest";
import { HttpClient } from "./HttpClient.ts";

const TIMEOUT_MS = 400;

/** Returns a client whose responses contain one letter after each of these pauses. */
function clientOn(pausesMs: readonly number[]): HttpClient {
  return new HttpClient(async (request) => {
    const body = new ReadableStream({
      async start(line) {
        request.signal.addEventListener("abort", () => line.error(request.signal.reason));
        for (const pauseMs of pausesMs) {
          await wait(pauseMs);
          if (!request.signal.aborted) line.enqueue(new TextEncoder().encode("a"));
        }
        if (!request.signal.aborted) line.close();
      },
    });
    return new Response(body, { headers: { "content-type": "image/png" } });
  });
}

test.each([
  ["arrives, however slow the connection is", Array(6).fill(100), "aaaaaa"],
  ["fails when no more data arrives", [0, 2 * TIMEOUT_MS], undefined],
])("a file or an answer %s", async (_, pausesMs, content) => {
  const address = "https://dashboards.example.com/photo.png";
  const file = content && `data:image/png;base64,${btoa(content)}`;
  expect(await clientOn(pausesMs).fetchAsDataUrl(address, TIMEOUT_MS)).toBe(file);
  const { isOk, text } = await clientOn(pausesMs).send({ address, timeoutMs: TIMEOUT_MS });
  expect(isOk ? text : undefined).toBe(content);
});

test("an empty answer with the status 204 is a success, although its body is not null in browsers", async () => {
  const answer = Object.defineProperty(new Response(""), "status", { value: 204 });
  const client = new HttpClient(async () => answer);
  const address = "https://dashboards.example.com/";
  expect(await client.send({ address })).toEqual({ status: 204, isOk: true, text: "" });
});

test("only the dashboard server gets cookies", async () => {
  const sent: Request["credentials"][] = [];
  const client = new HttpClient(async ({ credentials }) => {
    sent.push(credentials);
    return new Response("a");
  });
  client.cookieOrigin = "https://dashboards.example.com";
  for (const host of [
    "dashboards.example.com",
    "maps.example.com",
    "dashboards.example.com:8443",
  ]) {
    await client.send({ address: `https://${host}/` });
    await client.fetchAsDataUrl(`https://${host}/photo.png`, TIMEOUT_MS);
  }
  const others = Array(4).fill("same-origin");
  expect(sent).toEqual(["include", "include", ...others]);
});

test("a file whose signal is already aborted isn't loaded", async () => {
  const client = new HttpClient(async ({ signal }) => {
    signal.throwIfAborted();
    return new Response("a");
  });
  const address = "https://dashboards.example.com/photo.png";
  expect(await client.fetchAsDataUrl(address, TIMEOUT_MS, AbortSignal.abort())).toBeUndefined();
});

test("the current version of a file is loaded, not the copy in the browser's cache", async () => {
  const client = new HttpClient(
    async ({ cache }) => new Response(cache === "default" ? "old" : "new"),
  );
  const file = await client.fetchAsDataUrl("https://dashboards.example.com/plan.png", TIMEOUT_MS);
  expect(file).toContain(btoa("new"));
});
