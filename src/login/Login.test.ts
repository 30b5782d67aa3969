import { expect, test } from "vitest";
import { startClient } from "../../tests/startClient.ts";

test("the sample user signs in", async () => {
  const { client, server } = await startClient();
  expect(client.entrance.session.isLoggedIn).toBe(true);
  expect(client.entrance.viewport.active).toBe("home");
  expect(server.requestsFor("authentication/login")[0]?.fields.username).toBe("demo");
});
