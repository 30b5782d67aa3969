import { expect, test } from "vitest";
import { DATA_SET, makeDataSets } from "../../../../sample-server/dataSets.ts";
import { startClient } from "../../../../tests/startClient.ts";

test("after an automatic sign-in, the client asks for a new password if the old one has expired", async () => {
  const { app, client, server } = await startClient();
  const users = makeDataSets()[DATA_SET.expiredPassword]?.users ?? [];
  server.changeDataSet(0, { users });
  // Wait for the check that follows each sign-in. Otherwise, the next call would share its result.
  await client.entrance.guard.checkSession();
  server.expireSessions();
  await client.entrance.guard.checkSession();
  expect(client.entrance.session.isLoggedIn).toBe(true);
  expect(app.home.settings.passwordExpiration).toBeDefined();
});
