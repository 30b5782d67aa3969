import { unzipSync } from "fflate";
import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { SERVER_URL } from "../../../tests/startClient.ts";
import { log } from "../../shared/core/log.ts";
import { Client } from "../app/Client.ts";
import { FakeDevice } from "../device/FakeDevice.ts";

const ends: AbortController[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end.abort();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

interface Options {
  readonly dataSet?: number;
  readonly logging?: string;
  /** An earlier run, whose device and server this one uses as well. */
  readonly previous?: { readonly device: FakeDevice; readonly server?: SampleServer };
}

/** Starts the client. `close` does what happens when its page closes. */
async function run({ dataSet = 0, logging, previous }: Options = {}) {
  const server = previous?.server ?? new SampleServer();
  server.changeDataSet(dataSet, {
    styleSettings: {
      ...(logging && { logging }),
      ...(dataSet === DATA_SET.singleSignOn && { loginFederationSupport: "federatedonly" }),
    },
  });
  const device = previous?.device ?? new FakeDevice((request) => server.answer(request));
  device.managed = { serverUrl: SERVER_URL, serverIndex: dataSet };
  const end = new AbortController();
  ends.push(end);
  const client = await Client.create(device);
  await client.start(end.signal);
  const close = () => {
    device.lifecycle.fireEvent("pause");
    end.abort();
  };
  return { client, device, server, entrance: client.entrance, close };
}

type Run = Awaited<ReturnType<typeof run>>;

async function signIn({ client }: Run, name = "demo") {
  Object.assign(client.login, { userName: name, password: name });
  await client.login.signIn();
  await client.appOpened;
}

/** Returns the log as support gets it. */
async function readLog({ device, entrance }: Run): Promise<string> {
  await entrance.sendLog();
  const zip = device.savedFiles.at(-1);
  const files = Object.values(unzipSync(new Uint8Array((await zip?.arrayBuffer()) ?? [])));
  expect(files).toHaveLength(1);
  return new TextDecoder().decode(files[0]);
}

const sourcesIn = (text: string) =>
  [...new Set([...text.matchAll(/\[([A-Z]+)\]/g)].map(([, source]) => source))].sort();

test.each([
  { logging: "allowed", sources: ["ERROR", "NETREQ", "STDOUT", "WARN"] },
  { logging: undefined, sources: ["ERROR"] },
  { logging: "disallowed", sources: [] },
])(
  "with the setting $logging, the log contains entries from $sources",
  async ({ logging, sources }) => {
    const written = vi.spyOn(console, "debug").mockReturnValue();
    const started = await run({ ...(logging && { logging }) });
    for (const level of ["log", "debug", "trace", "warn", "error"] as const) {
      // biome-ignore lint/suspicious/noConsole: packages write to the console directly.
      console[level]("Words");
    }
    await signIn(started);
    expect(sourcesIn(await readLog(started))).toEqual(sources);
    expect(written).not.toHaveBeenCalled();
  },
);

test("the log starts with the versions, followed by the entries from old to new", async () => {
  const started = await run();
  const before = await readLog(started);
  expect(before).toMatch(/^Mobile App Version: 1\.2\.3\nMobile App Build: 45\nOS: /);
  await signIn(started);
  log.error("First", { number: 1 });
  log.error("Second");
  const lines = (await readLog(started)).split("\n");
  expect(lines.slice(0, 5).map((line) => line.split(":")[0])).toEqual([
    "Mobile App Version",
    "Mobile App Build",
    "Orvane Dashboards Version",
    "Engine Version",
    "OS",
  ]);
  expect(lines.at(-3)).toMatch(/ \[ERROR\] First\{"number":1\}$/);
  expect(lines.at(-2)).toMatch(/ \[ERROR\] Second$/);
  started.entrance.session.logOut();
  expect(await readLog(started)).toMatch(/\nOrvane Dashboards Version: .+\nEngine Version: /);
});

test("debug and trace messages are logged if the server requires a detailed log", async () => {
  const started = await run({ logging: "allowed" });
  started.server.changeDataSet(0, { hasDetailedLog: true });
  await signIn(started);
  log.debug("A detail");
  await started.client.links.openUrl("orvane://?shareddashboard=share-key");
  started.entrance.user.userName = "other";
  await started.entrance.userStore.save();
  const text = await readLog(started);
  expect(text).toContain("[STDDEBUG] A detail\n");
  expect(text).toContain("Attempting to open URL: orvane://?shareddashboard={redacted}\n");
  expect(text).toMatch(/\[STDTRACE\] User record updated\["userName"\]\{.*"userName":"other"/);
});

test("passwords, session ids and the keys of shared dashboards are not logged", async () => {
  const started = await run({ logging: "allowed" });
  const { client, entrance } = started;
  await signIn(started);
  const password = client.app?.home.settings.passwordChange;
  Object.assign(password ?? {}, {
    oldPassword: "demo",
    newPassword: "n3w & secret",
    newPasswordRepeated: "n3w & secret",
  });
  expect(await password?.submit()).toBe(true);
  entrance.connection.onExchange({
    request: { address: SERVER_URL, body: new URLSearchParams({ action: "share", layout: "{}" }) },
    answer: { status: 200, isOk: true, text: '{"message":"share-key-1"}' },
  });
  const links = [
    "?shareddashboard=share-key-4&secure",
    "?sharedurlid\\u003dshare-key-5\\u0026secure",
  ];
  entrance.connection.onExchange({
    request: { address: SERVER_URL, body: new URLSearchParams({ link: links[0] ?? "" }) },
    answer: { status: 200, isOk: true, text: `{"dashboardUrl":"${links.join('","')}"}` },
  });
  log.warn("Parsed url as https://server.test/viewer?shareddashboard=share-key-2&secure");
  log.warn("Opened ?open=orvane%3A%2F%2Fserver%2Fviewer%3Fsharedurlid%3Dshare-key-3%26secure");
  log.warn("Failed login", { userName: "demo", password: "n3w & secret" });

  const text = await readLog(started);
  expect(text).toContain('"username":"demo"');
  expect(text).toContain('"action":"changePassword"');
  expect(text).toContain("&secure");
  expect(text).not.toMatch(/n3w|share-key|"password"|instanceId/);
  // The client checks its session every 30 seconds, which would fill the log within two hours.
  expect(text).not.toContain("testSession");
  expect(text).not.toContain(entrance.connection.instanceId);
});

test("if only errors are logged, support still sees which request has failed", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const started = await run();
  await signIn(started);
  started.server.fail("dashboard/search", { status: 503, body: "<h1>Back at 9</h1>" });
  const fields = { resource: "dashboard", action: "search", text: "layoffs" };
  await started.entrance.connection.requestData(fields);
  const text = await readLog(started);
  expect(text).toContain("dashboard/search: status 503");
  expect(text).not.toContain("layoffs");
});

test("the log contains figures and typed texts only while their user is signed in", async () => {
  // In Node, `console.trace` also writes an error.
  vi.spyOn(console, "trace").mockReturnValue();
  const started = await run({ logging: "allowed" });
  const { client, entrance, server } = started;
  server.changeDataSet(0, { hasDetailedLog: true });
  await signIn(started);
  await client.app?.dashboards.showDashboard('{"dashboard":"Sales Overview"}');
  await client.app?.connection.requestData({
    resource: "kman",
    action: "save",
    text: "Tell\u2028Ann",
  });
  log.trace("Attempting to open URL: orvane://?filterValues=Ann");
  expect(await readLog(started)).toMatch(/"apiVersion".*"widgets":\[.*Tell\u2028Ann.*=Ann/s);

  entrance.session.logOut();
  await entrance.server.connect(SERVER_URL);
  const nothingOfAnybody = async (from: Run) => {
    const text = await readLog(from);
    expect(text).toContain('Params: {"resource":"kman","action":"save"}\n');
    expect(text).toContain("Brindle & Rowe, older server");
    expect(text).not.toMatch(/"widgets":\[|"apiVersion"|"favorites"|Overview|Ann/);
  };
  await nothingOfAnybody(started);
  started.close();
  const later = await run({ logging: "allowed", previous: started });
  await nothingOfAnybody(later);
  await signIn(later, "ines");
  expect(await readLog(later)).not.toContain('"widgets":[');
  later.entrance.session.logOut();
  await signIn(later);
  expect(await readLog(later)).toContain('"widgets":[');
});

test("a password that was typed in place of the user name is not logged", async () => {
  const started = await run({ logging: "allowed" });
  await signIn(started, "n3w & secret");
  expect(started.entrance.session.isLoggedIn).toBe(false);
  const text = await readLog(started);
  expect(text).toContain('Response Status: 401\nParams: {"resource":"authentication"');
  expect(text).not.toContain("n3w");
});

test("the user's location is not logged", async () => {
  const started = await run({ logging: "allowed" });
  const { client, device, server } = started;
  device.locate = async () => ({ latitude: 51.21987, longitude: 4.40123 });
  await signIn(started);
  await client.app?.locations.setLocationServiceOn(true);
  client.app?.locations.openPanelForAllDashboards();
  const panel = client.app?.locations.panel;
  panel?.map?.setDrawnMap(undefined);
  await expect.poll(() => panel?.phase).toBe("found");
  expect(server.requestsFor("location/getLocations")[0]?.fields.searchOptions).toContain(
    "51.21987",
  );
  const text = await readLog(started);
  expect(text).toContain('Params: {"resource":"location","action":"getLocations"}\n');
  expect(text).not.toMatch(/51\.21987|"distance"/);
});

test("the secrets of a single sign-on are not logged", async () => {
  const started = await run({ logging: "allowed", dataSet: DATA_SET.singleSignOn });
  const { client, device, entrance } = started;
  let returned = new URL(SERVER_URL);
  device.signInAt = async (address) => {
    const form = new URLSearchParams({ person: "demo", secret: "demo" });
    const answer = await device.fetch(new Request(address, { method: "POST", body: form }));
    returned = new URL(answer.headers.get("location") ?? "");
    return returned.href;
  };
  await client.login.signInFederated();
  expect(entrance.session.isLoggedIn).toBe(true);
  log.warn("Returned to", returned.href);

  const text = await readLog(started);
  const { searchParams } = returned;
  expect(text).toContain("Returned to");
  expect(text).not.toContain(searchParams.get("otp"));
  expect(text).not.toContain(entrance.connection.instanceId);
  expect(text).not.toMatch(/federatedUserInfo|singleSignOnParams/);
});

test("after 300 quick entries, the last 250 are still there at the next start", async () => {
  const first = await run({ logging: "allowed" });
  for (let index = 1; index <= 300; index++) log.error(`Entry ${index}.`);
  first.close();
  const again = await run({ previous: first });
  const entries = (await readLog(again)).match(/Entry \d+/g);
  expect(entries?.at(-1)).toBe("Entry 300");
  expect(await first.device.store.keys("loggingStoreKey-")).toHaveLength(250);
});

test("the long log that the server has required remains after a logout", async () => {
  const started = await run({ logging: "allowed" });
  started.server.changeDataSet(0, { hasDetailedLog: true });
  await signIn(started);
  for (let index = 1; index <= 300; index++) log.error(`Entry ${index}.`);
  started.entrance.session.logOut();
  log.error("One more");
  expect((await readLog(started)).match(/Entry \d+/g)).toHaveLength(300);
});

test("entries from the future are deleted once the device's clock is right, and new ones are logged", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.setSystemTime("2031-03-01");
  const started = await run({ logging: "allowed" });
  for (let index = 1; index <= 300; index++) log.error(`Entry ${index}.`);
  started.close();
  vi.setSystemTime("2026-03-01");
  const again = await run({ previous: started });
  log.error("New");
  expect((await readLog(again)).match(/\[ERROR\] .*/g)).toEqual(["[ERROR] New"]);
});

test("the log can be sent from a device whose clock starts at 1970", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.setSystemTime(0);
  const started = await run();
  log.error("Without a line");
  expect(await readLog(started)).toContain("[ERROR] Without a line");
});

test("entries are deleted after a week, and damaged ones are ignored", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.setSystemTime(new Date(2026, 2, 1, 12, 0, 0));
  const first = await run();
  log.error("Too old");
  vi.setSystemTime(new Date(2026, 2, 1, 12, 0, 1));
  log.error("Just young enough");
  log.error("Damaged");
  first.close();
  const { store } = first.device;
  const damaged = (await store.keys("loggingStoreKey-")).at(-1) ?? "";
  await store.setItem(damaged, "{");
  await store.setItem("loggingStoreKey-lost", "");

  vi.setSystemTime(new Date(2026, 2, 8, 12, 0, 1));
  const again = await run({ previous: first });
  log.error("New");
  const text = await readLog(again);
  expect(text.match(/\[ERROR\] .*/g)).toEqual(["[ERROR] Just young enough", "[ERROR] New"]);
  again.close();
  await vi.waitFor(async () => expect(await store.keys("loggingStoreKey-")).toHaveLength(3));
});

test.each([
  { logging: "disallowed", left: [] },
  { logging: undefined, left: ["ERROR"] },
])("with the setting $logging, only older entries from $left remain", async ({ logging, left }) => {
  const first = await run({ logging: "allowed" });
  log.error("An error");
  log.warn("A warning");
  first.close();
  const again = await run({ ...(logging && { logging }), previous: first });
  again.close();
  await vi.waitFor(async () => {
    const keys = await first.device.store.keys("loggingStoreKey-");
    expect(keys.map((key) => key.split(" ")[2])).toEqual(left);
  });
});

test("uncaught errors are logged with their stack", async () => {
  const started = await run();
  started.device.errors.fireEvent("uncaught", new TypeError("It broke"));
  started.device.errors.fireEvent("uncaught", "Only words");
  const text = await readLog(started);
  expect(text).toMatch(/\[ERROR\] It broke\nTypeError: It broke\n +at .*Logging\.test/);
  expect(text).toContain("[ERROR] Only words\n");
});

test("if the device can't store the log, the user can still send the entries since the start", async () => {
  const device = new FakeDevice(async () => Response.error());
  device.store.keys = () => Promise.reject(new Error("Closed"));
  device.store.setItems = () => Promise.reject(new Error("Full"));
  vi.stubGlobal("DEBUG_MODE", true);
  const started = await run({ previous: { device } });
  log.error("Still here");
  device.lifecycle.fireEvent("pause");
  expect(await readLog(started)).toContain("[ERROR] Still here\n");
  vi.unstubAllGlobals();
});

test("the log is sent if the device can send files, and otherwise saved and mentioned in a mail", async () => {
  const { device, entrance } = await run();
  await entrance.sendLog();
  const [saved] = device.savedFiles;
  expect(saved?.name).toMatch(/^orvane-mob-logs(-\d+|\.)(\.\d+)+\.zip$/);
  expect(device.openedLinks[0]).toMatch(/^mailto:help@company\.test\?/);
  expect(device.openedLinks[0]).toContain(saved?.name);

  device.canSendFiles = true;
  await entrance.sendLog();
  expect(device.sentFiles[0]?.letter.to).toBe("help@company.test");
  expect(device.savedFiles).toHaveLength(1);

  device.sendFile = () => Promise.reject(new Error("No mail account"));
  await entrance.sendLog();
  expect(entrance.messages.box?.message).toBe("No mail account");
});

test("if the settings of the data set can't be loaded, nothing is logged", async () => {
  const server = new SampleServer();
  server.fail("authentication/styleSettings");
  const device = new FakeDevice((request) => server.answer(request));
  const started = await run({ logging: "disallowed", previous: { device, server } });
  log.error("Words");
  expect(sourcesIn(await readLog(started))).toEqual([]);
});

test("the log of an older version is deleted", async () => {
  const server = new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  device.textStorage.setItem("loggingStoreKey", "1,2");
  for (const id of [1, 2]) device.textStorage.setItem(`loggingStoreKey-${id}`, "old figures");
  await run({ previous: { device, server } });
  expect(device.textStorage.all).not.toContain("old figures");
});
