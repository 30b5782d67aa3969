import { expect, test } from "vitest";
import { DATA_SET } from "./dataSets.ts";
import { SampleServer } from "./SampleServer.ts";

const BASE = "http://shop.test/server";

/** Sends a form in the same way as the client. */
async function post(server: SampleServer, fields: Record<string, string>, instanceId = "") {
  const request = new Request(`${BASE}/mobile.ashx`, {
    method: "POST",
    headers: { instanceId },
    body: new URLSearchParams(fields),
  });
  const response = await server.answer(request);
  return { status: response.status, body: await response.json() };
}

function signIn(
  server: SampleServer,
  { password = "demo", serverIndex = 0, ...more }: Record<string, string | number> = {},
) {
  return post(server, {
    resource: "authentication",
    username: encodeURIComponent("demo"),
    password: encodeURIComponent(password),
    serverIndex: String(serverIndex),
    ...more,
  });
}

const chooseCurrency = {
  resource: "user",
  action: "updateCurrencySetting",
  selectedCurrencyTableId: "gbp",
};

test("a session is valid until the server expires it, and only at the server that created it", async () => {
  const server = new SampleServer();
  expect(await post(server, chooseCurrency)).toMatchObject({ status: 403 });

  const { instanceId } = (await signIn(server)).body;
  expect(await post(server, chooseCurrency, instanceId)).toMatchObject({ status: 200 });
  expect(await post(server, { testSession: "true" }, instanceId)).toMatchObject({ status: 200 });
  expect((await signIn(server)).body.selectedCurrencyId).toBe("gbp");

  const other = new SampleServer();
  expect(await post(other, chooseCurrency, instanceId)).toMatchObject({ status: 403 });

  server.expireSessions();
  expect(await post(server, { testSession: "true" }, instanceId)).toMatchObject({ status: 403 });
});

test("a password with special characters is only accepted if it was encoded twice", async () => {
  const server = new SampleServer();
  const { instanceId } = (await signIn(server, { serverIndex: DATA_SET.expiredPassword })).body;
  const newPassword = "50% & a+b";
  const change = { resource: "user", action: "changePassword", password: "demo" };
  await post(server, { ...change, newPassword: encodeURIComponent(newPassword) }, instanceId);

  const again = { serverIndex: DATA_SET.expiredPassword, password: newPassword };
  const answer = await signIn(server, again);
  expect(answer.status).toBe(200);
  expect(answer.body).not.toHaveProperty("passwordResetMsg");
  expect(server.requestsFor("authentication/login").at(-1)).toMatchObject({
    fields: { password: newPassword },
    rawFields: { password: "50%2525%2520%2526%2520a%252Bb" },
  });

  const encodedOnce = { resource: "authentication", serverIndex: "3", username: "demo" };
  expect(await post(server, { ...encodedOnce, password: newPassword })).toMatchObject({
    status: 401,
  });
});

test("ignores upper and lower case in paths", async () => {
  const server = new SampleServer();
  for (const path of ["/server/MobileConfig.json", "/SERVER/mobileconfig.JSON"]) {
    const answer = await server.answer(new Request(`http://shop.test${path}`));
    expect(await answer.json()).toHaveProperty("cssPath");
  }
  const unknown = await server.answer(new Request(`${BASE}/nothing/here`));
  expect(unknown.status).toBe(404);
});

test("after single sign-on, the browser returns to the client with a password that works once", async () => {
  const server = new SampleServer();
  const serverIndex = DATA_SET.singleSignOn;
  expect(await signIn(server, { serverIndex })).toMatchObject({ status: 401 });

  const start = await signIn(server, { serverIndex, isSSO: "true" });
  const { singleSignOnParams } = start.body;
  const page = new URL(decodeURIComponent(singleSignOnParams.orvaneAuthenticationServiceUrl));
  page.searchParams.set(singleSignOnParams.dataSetKeyName, singleSignOnParams.dataSetId);
  page.searchParams.set(singleSignOnParams.requestedUrlKeyName, "http://client.test/back?a=1");
  const form = new URLSearchParams({ person: "demo", secret: "demo" });
  const answer = await server.answer(new Request(page, { method: "POST", body: form }));
  const back = new URL(answer.headers.get("location") ?? "");
  expect(back.href).toMatch(/^http:\/\/client\.test\/back\?a=1&/);

  const completion = {
    serverIndex,
    password: back.searchParams.get("otp") ?? "",
    federatedUserInfo: JSON.stringify({
      federatedId: back.searchParams.get("federatedId"),
      authenticationServiceBaseUrl: back.searchParams.get("issuerBaseUrl"),
    }),
  };
  expect(await signIn(server, completion)).toMatchObject({ status: 200 });
  expect(await signIn(server, completion)).toMatchObject({ status: 401 });
});

test("simulated failures affect only the specified requests, as often as specified", async () => {
  const server = new SampleServer();
  const servers = { resource: "authentication", action: "servers" };
  server.fail("authentication/servers", { status: 500, body: { errorMessage: "No" }, times: 2 });
  expect(await signIn(server)).toMatchObject({ status: 200 });
  expect(await post(server, servers)).toEqual({ status: 500, body: { errorMessage: "No" } });
  expect(await post(server, servers)).toMatchObject({ status: 500 });
  expect(await post(server, servers)).toMatchObject({ status: 200 });

  server.fail("authentication", { status: 200, body: "<html>Proxy</html>" });
  await expect(post(server, servers)).rejects.toThrow(SyntaxError);

  server.disconnect();
  await expect(post(server, servers)).rejects.toThrow(TypeError);
  await expect(post(server, servers)).rejects.toThrow(TypeError);
  server.reconnect();
  expect(await post(server, servers)).toMatchObject({ status: 200 });
  expect(server.requestsFor("authentication/servers")).toHaveLength(7);
});

test("a delayed answer doesn't delay others, and its request can be aborted", async () => {
  const server = new SampleServer();
  const finished: string[] = [];
  server.delay("authentication/servers", 20);
  const slow = post(server, { resource: "authentication", action: "servers" });
  const both = [
    slow.then(() => finished.push("slow")),
    signIn(server).then(() => finished.push("fast")),
  ];
  await Promise.all(both);
  expect(finished).toEqual(["fast", "slow"]);

  server.delay("*", 60_000);
  const signal = AbortSignal.timeout(5);
  const request = new Request(`${BASE}/mobileconfig.json`, { signal });
  await expect(server.answer(request)).rejects.toThrow("timeout");
});
