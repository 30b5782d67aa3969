import { serialize } from "node:v8";
import { SampleServer } from "../sample-server/SampleServer.ts";
import { FakeDevice } from "../src/client/device/FakeDevice.ts";
import { startSignedInClient } from "./startSignedInClient.ts";

const ROUNDS = 30;
const REQUESTS_PER_ROUND = 20;
/** Logging an answer may take at most this share of the time that it takes to parse the answer. */
const MAX_TIME_RATIO = 0.25;

const fields = { resource: "dashboard", action: "open", id: "7", widgetStates: "[]" };
const rows = Array.from({ length: 4000 }, (_, id) => ({
  id,
  name: `Row ${id}`,
  values: [id, 0.5],
}));

/** Measures how long it takes to log a request with a large answer, until the log entry is stored. */
export async function run(print: (line: string) => void): Promise<void> {
  const server = new SampleServer();
  server.changeDataSet(0, { styleSettings: { logging: "allowed" } });
  const device = new FakeDevice((request) => server.answer(request));
  const written = new Map<string, Uint8Array>();
  // Imitates a browser, which serializes values before a write returns. The fake device would also read the
  // values back, which takes longer than the logging itself.
  device.store.setItems = async (changes) => {
    for (const [key, value] of changes) {
      if (value === undefined) written.delete(key);
      else written.set(key, serialize(value));
    }
  };
  const { client, end } = await startSignedInClient(device);
  await client.appOpened;
  const { connection } = client.entrance;

  const times: { read: number; logged: number }[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const exchanges = await Promise.all(
      Array.from({ length: REQUESTS_PER_ROUND }, async (_, index) => ({
        request: { address: "", body: new URLSearchParams(fields) },
        answer: { status: 200, isOk: true, text: await toResponseText({ round, index, rows }) },
      })),
    );
    const read = measureTime(() => {
      for (const { answer } of exchanges) JSON.parse(answer.text);
    });
    const logged = measureTime(() => {
      for (const exchange of exchanges) connection.onExchange(exchange);
      // On "pause", the log immediately stores the entries that were waiting for an idle moment.
      device.lifecycle.fireEvent("pause");
    });
    times.push({ read, logged });
    await new Promise((resolve) => setTimeout(resolve));
  }
  end.abort();

  const entryKeys = [...written.keys()].filter((key) => key.startsWith("loggingStoreKey-"));
  if (entryKeys.length !== 250)
    throw new Error(`The log holds ${entryKeys.length} entries, not 250.`);
  const size = (JSON.stringify(rows).length / 1000).toFixed(0);
  // Other work on the machine can only make a time longer, so the shortest one is the most accurate.
  const shortest = (step: "read" | "logged") => Math.min(...times.map((time) => time[step]));
  const share = shortest("logged") / shortest("read");
  print(
    `logging ${size} kB takes ${share.toFixed(2)} of the time to parse them (aim: ${MAX_TIME_RATIO})`,
  );
  if (share > MAX_TIME_RATIO) throw new Error("Logging is too slow.");
}

function measureTime(act: () => void): number {
  const start = performance.now();
  act();
  return performance.now() - start;
}

/**
 * Returns the data as a text that was read from a response, as in the client. A text that was just built in
 * memory would be slower to read.
 */
function toResponseText(data: unknown): Promise<string> {
  return Response.json(data).text();
}
