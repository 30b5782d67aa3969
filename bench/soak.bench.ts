import { SampleServer } from "../sample-server/SampleServer.ts";
import { FakeDevice } from "../src/client/device/FakeDevice.ts";
import { startSignedInClient } from "./startSignedInClient.ts";

const REQUESTS = 2000;
const DURATION_MS = 60_000;

/**
 * Sends two thousand requests over a bad connection, with sessions that expire. Afterwards, the client must
 * work as before, and must not use more memory.
 */
export async function run(print: (line: string) => void): Promise<void> {
  Object.assign(console, { debug: () => undefined, warn: () => undefined });
  const server = new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  const { client, end } = await startSignedInClient(device);
  const { connection, mask, messages, session } = client.entrance;

  const counts: Record<string, number> = {};
  let pending = 0;
  const sendRequest = async () => {
    pending += 1;
    disturbServer(server);
    const answer = await connection.requestData(
      { resource: "user", action: "updateCurrencySetting", selectedCurrencyTableId: "usd" },
      { mask: Math.random() < 0.5 ? false : "Loading", timeoutMs: 500 },
    );
    const outcome = answer.ok ? "answered" : answer.reason;
    counts[outcome] = (counts[outcome] ?? 0) + 1;
    pending -= 1;
    // Reconnects, as a user would do after the connection was lost.
    if (messages.box?.buttons.some(({ id }) => id === "reconnect")) messages.closeBox("reconnect");
  };

  const sendRequests = async (requests: number, durationMs: number) => {
    const running: Promise<void>[] = [];
    for (let index = 0; index < requests; index++) {
      running.push(sendRequest());
      await pause(durationMs / requests);
    }
    await Promise.all(running);
    await pause(1000);
    server.forgetRequests();
  };

  // The first list loads code and sample data that stay in memory. This isn't a leak, so it must happen
  // before the comparison.
  const list = { resource: "dashboard", action: "list", type: "user" };
  await connection.requestData(list, { sendInQuery: "GET" });
  await sendRequests(REQUESTS / 10, DURATION_MS / 10);
  const before = readHeapSize();
  await sendRequests(REQUESTS, DURATION_MS);
  const growth = readHeapSize() / before - 1;
  end.abort();

  print(
    Object.entries(counts)
      .map(([outcome, count]) => `${count} ${outcome}`)
      .join(", "),
  );
  print(`masks ${mask.blockers.length}, pending ${pending}, signed in ${session.isLoggedIn}`);
  print(`heap ${growth < 0 ? "" : "+"}${(growth * 100).toFixed(1)} % (aim: within 10 %)`);
  if (mask.blockers.length > 0 || pending > 0 || !session.isLoggedIn || growth > 0.1) {
    throw new Error("The client has not recovered, or uses more memory.");
  }
}

function disturbServer(server: SampleServer): void {
  const chance = Math.random();
  server.delay("user", Math.random() * 300);
  if (chance < 0.01) server.expireSessions();
  else if (chance < 0.04) server.fail("user", { status: 500 });
  else if (chance < 0.07) server.fail("user", { status: 200, body: '{"half":' });
  else if (chance < 0.1) server.fail("user", { status: 0 });
  else if (chance < 0.11) server.delay("user", 800);
}

function readHeapSize(): number {
  if (!globalThis.gc)
    throw new Error("Start this with `npm run soak`: it needs Node's --expose-gc.");
  globalThis.gc();
  return process.memoryUsage().heapUsed;
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
