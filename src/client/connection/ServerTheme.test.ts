import { expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { startClient } from "../../../tests/startClient.ts";
import { Client } from "../app/Client.ts";
import { FakeDevice } from "../device/FakeDevice.ts";
import { HttpClient } from "./HttpClient.ts";
import { ServerTheme } from "./ServerTheme.ts";

const THEME = "https://server.test/bi/themes/own.css";

test.each([
  ["url(logo.png)", "url(https://server.test/bi/themes/logo.png)"],
  [`url( "../a b.png?x=1" )`, `url( "https://server.test/bi/a%20b.png?x=1" )`],
  ["url('/fonts/one.woff2')", "url('https://server.test/fonts/one.woff2')"],
  [`@import "more.css";`, `@import "https://server.test/bi/themes/more.css";`],
  ["url(data:image/png;base64,AA+/=)", undefined],
  ["url(https://cdn.test/a.png)", undefined],
  ["url(#gradient)", undefined],
  ["url(//)", undefined],
  ["<html><style>h1 {} * { color: red }</style>", ""],
])(
  "relative addresses in a server's style sheet become absolute: %s",
  async (given, expected = given) => {
    const http = new HttpClient(async () => new Response(given));
    const theme = new ServerTheme(http, "https://client.test/", new FakeDevice(fetch).textStorage);
    await theme.apply(THEME);
    expect(theme.css).toBe(expected);
  },
);

test("after a restart, the client has the colours of the last time until the server answers", async () => {
  const { client, device, stopClient } = await startClient({ dataSet: DATA_SET.themed });
  const { css } = client.entrance.server.theme;
  expect(css).toContain("primary-section");
  stopClient();
  const next = await Client.create(new FakeDevice(() => new Promise(() => {}), device));
  void next.start();
  await expect.poll(() => next.entrance.server.theme.css).toBe(css);
});

test("a start requests the last style sheet only once, and doesn't wait for it", async () => {
  const { device, stopClient, server } = await startClient({ dataSet: DATA_SET.themed });
  stopClient();
  let count = 0;
  const answer = (request: Request) => {
    if (!request.url.includes("/themes/")) return server.answer(request);
    count += 1;
    // The style sheet never arrives, so a start that waited for it would fail.
    return new Promise<Response>(() => {});
  };
  const next = await Client.create(new FakeDevice(answer, device));
  void next.start();
  await expect.poll(() => next.entrance.session.isLoggedIn, { timeout: 2000 }).toBe(true);
  expect(count).toBe(1);
});

test("the browser's cached style sheet is only used if the server confirms that it is current", async () => {
  const ask = vi.fn(async (_: Request) => new Response("a {}"));
  const { textStorage } = new FakeDevice(fetch);
  await new ServerTheme(new HttpClient(ask), "https://client.test/", textStorage).apply(THEME);
  expect(ask.mock.lastCall?.[0].cache).toBe("no-cache");
});

test.each([
  [503, "", "a {}"],
  [404, "", ""],
  // The host requires a sign-in of its own.
  [401, "", "a {}"],
  [200, "<!doctype html><form></form>", "a {}"],
])(
  "after the status %s with the text %j, the style sheet is %j, also at the next start",
  async (status, text, expected) => {
    const { textStorage } = new FakeDevice(fetch);
    const begin = (answer: () => Promise<Response>) =>
      new ServerTheme(new HttpClient(answer), "https://client.test/", textStorage);
    await begin(async () => new Response("a {}")).apply(THEME);
    const theme = begin(async () => new Response(text, { status }));
    await theme.apply(THEME);
    // `apply` doesn't wait for the response.
    await new Promise((resolve) => setTimeout(resolve, 10));
    const next = begin(() => new Promise(() => {}));
    void next.apply(THEME);
    expect([theme.css, next.css]).toEqual([expected, expected]);
  },
);
