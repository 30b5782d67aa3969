import { onTestFailed, onTestFinished } from "vitest";
import { SampleServer } from "../sample-server/SampleServer.ts";
import type { App } from "../src/client/app/App.ts";
import { Client } from "../src/client/app/Client.ts";
import { FakeDevice } from "../src/client/device/FakeDevice.ts";

export const SERVER_URL = "https://server.test/server";

interface StartedClient {
  readonly client: Client;
  readonly device: FakeDevice;
  readonly server: SampleServer;
  /** Stops the client, as a reload of the page does. */
  readonly stopClient: () => void;
}

/** Starts the client with its first page. By default, it has a new device and a new sample server. */
export async function openClient(
  options: { device?: FakeDevice; server?: SampleServer } = {},
): Promise<StartedClient> {
  const server = options.server ?? new SampleServer();
  const device = options.device ?? new FakeDevice((request) => server.answer(request));
  const stopped = new AbortController();
  const client = await Client.create(device);
  const stopClient = () => {
    stopped.abort();
    client.app?.close();
  };
  onTestFinished(async () => {
    // Otherwise, an app that is still loading would stay open during all other tests.
    await client.appOpened;
    stopClient();
  });
  onTestFailed(() => {
    const { box } = client.entrance.messages;
    // biome-ignore lint/suspicious/noConsole: otherwise, a client that waits for the user looks like a slow test.
    console.warn({ message: box?.message, refusals: server.refusals });
  });
  await client.start(stopped.signal);
  return { client, device, server, stopClient };
}

/** Starts the client, signs in the sample user, and opens the page that `hash` names. */
export async function startClient(
  options: {
    dataSet?: number;
    hash?: string;
    isPhone?: boolean;
    language?: string;
    server?: SampleServer;
  } = {},
): Promise<StartedClient & { app: App }> {
  const server = options.server ?? new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  device.isPhone = options.isPhone ?? false;
  device.managed = { serverUrl: SERVER_URL, serverIndex: options.dataSet ?? 0 };
  device.textStorage.setItem("appLanguage", options.language ?? "english");
  device.page.replace(null, options.hash ?? "");
  const { client, stopClient } = await openClient({ device, server });
  client.login.userName = "demo";
  client.login.password = "demo";
  await client.login.signIn();
  await client.appOpened;
  if (!client.app) throw new Error("The sample user could not sign in.");
  return { client, device, server, stopClient, app: client.app };
}
