import { Client } from "../src/client/app/Client.ts";
import type { FakeDevice } from "../src/client/device/FakeDevice.ts";

/** Starts a client without a page and signs in the sample user. Aborting `end` stops the client. */
export async function startSignedInClient(device: FakeDevice) {
  device.managed = { serverUrl: "https://server.test/server" };
  const client = await Client.create(device);
  const end = new AbortController();
  await client.start(end.signal);
  Object.assign(client.login, { userName: "demo", password: "demo" });
  await client.login.signIn();
  return { client, end };
}
