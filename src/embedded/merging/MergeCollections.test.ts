import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openGrid } from "../host/viewerFixture.ts";
import { MergeCollections, type MergeType } from "./MergeCollections.ts";

afterEach(() => vi.unstubAllGlobals());

const PATH = "viewer/api/mergecollections";

interface Saved {
  readonly name: string;
  readonly members: readonly { readonly name: string }[];
  readonly [field: string]: unknown;
}

const namesOf = (saved: unknown) => (saved as Saved).members.map(({ name }) => name).sort();

async function open(...names: string[]) {
  const { server } = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  const fireEvent = vi.fn();
  vi.stubGlobal("GlobalEvents", { fireEvent });
  const list = async (): Promise<readonly Saved[]> => (await fetch("api/collections")).json();
  const collections = (await list()).filter(({ name }) => names.includes(name));
  const state = new MergeCollections({ keyId: 1, dimId: -1, collections, dashboardId: "7" });
  const bodies = () => server.requests.map(({ json }) => json as Record<string, Saved[]>);
  return { server, state, list, fireEvent, sent: () => bodies().at(-1)?.collections };
}

test.each<[MergeType, string]>([
  [
    "all",
    "Amsterdam Antwerp Berlin Bremen Dublin Hamburg Lisbon Madrid Munich Paris Porto Rotterdam",
  ],
  ["different", "Amsterdam Antwerp Berlin Bremen Dublin Hamburg Lisbon Munich Porto Rotterdam"],
  ["sharedChecked", "Amsterdam Berlin Dublin Lisbon"],
])('the merge type "%s" creates a collection with the matching members', async (type, expected) => {
  const { state, sent } = await open("Capital Cities", "Ports", "Reporting to the Board");
  await state.exchange.load();
  state.selectMergeType(type);
  const [capitals] = state.entries;
  if (capitals) state.toggleCollection(capitals);
  expect(await state.merge()).toBe(true);
  expect(namesOf(state.mergedCollection)).toEqual(expected.split(" "));
  const isChecked = type === "sharedChecked" ? [true, false, false] : Array(3).fill(undefined);
  expect(sent()?.map((entry) => entry.isChecked)).toEqual(isChecked);
});

test("a merged collection can be saved, but not twice with the same name", async () => {
  const { state, list } = await open("Capital Cities", "Reporting to the Board");
  await state.exchange.load();
  state.selectMergeType("shared");
  await state.merge();
  const { members: selections, isExclude } = state.mergedCollection ?? {};
  const body = { collectionName: "Both", keyDimension: { keyId: 1 }, selections, isExclude };
  const save = () =>
    fetch("api/collections", {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(body),
    });
  await save();
  expect(namesOf((await list()).find(({ name }) => name === "Both"))).toEqual(["Madrid", "Paris"]);
  expect(await (await save()).json()).toMatchObject({ alreadyExists: true });
});

test("merging collections that exclude members creates another one that excludes members", async () => {
  const { state } = await open("Not Rebuilt", "Open All Year");
  await state.exchange.load();
  expect(state.excludesMembers).toBe(true);
  await state.merge();
  expect(state.mergedCollection).toMatchObject({ isExclude: true });
});

test("the user's choice to exclude members stays when the server's proposal arrives", async () => {
  const { server, state } = await open("Not Rebuilt", "Open All Year");
  server.fail(PATH, { status: 0 });
  await state.exchange.load();
  state.toggleMemberExclusion();
  state.toggleMemberExclusion();
  await state.exchange.load();
  expect(state).toMatchObject({ excludesMembers: false, exchange: { isReady: true } });
});

test("after a refusal or a failure, the choices stay, and the page also shows the failure", async () => {
  const { server, state, fireEvent } = await open("Capital Cities", "Ports");
  await state.exchange.load();
  state.selectMergeType("shared");
  expect(await state.merge()).toBe(false);
  expect(state.exchange.message).toBe("No Store would be left.");
  server.fail(PATH, { status: 500 });
  expect(await state.merge()).toBe(false);
  expect(fireEvent.mock.calls).toEqual([["error", { msg: "Unexpected" }]]);
  server.fail(PATH, { status: 200, body: "" });
  expect(await state.merge()).toBe(false);
  expect([state.mergeType, state.mergedCollection]).toEqual(["shared", undefined]);
  state.selectMergeType("all");
  expect(await state.merge()).toBe(true);
});

test("if another dashboard opens during a merge, the result is dropped", async () => {
  const { server, state, fireEvent } = await open("Capital Cities", "Ports");
  await state.exchange.load();
  const saveAndLeave = () => {
    vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "7" });
    const saving = state.merge();
    vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "8" });
    return saving;
  };
  server.fail(PATH, { status: 500 });
  expect(await saveAndLeave()).toBe(false);
  expect(await saveAndLeave()).toBe(true);
  expect(state.mergedCollection).toBeUndefined();
  expect(fireEvent).not.toHaveBeenCalled();
});

test("a merge that starts after another dashboard has opened belongs to that dashboard", async () => {
  const { state } = await open("Capital Cities", "Ports");
  await state.exchange.load();
  vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "next" });
  expect(await state.merge()).toBe(true);
  expect(state.mergedCollection).toBeDefined();
});

test("if the server first objects to the collections, the user can still merge them", async () => {
  const { server, state } = await open("Capital Cities", "Ports");
  server.fail(`${PATH}/validateCollections`, { status: 200, body: '{"message":"Being rebuilt."}' });
  await state.exchange.load();
  expect(state.exchange).toMatchObject({ message: "Being rebuilt.", canRetry: false });
  expect(await state.merge()).toBe(true);
});

test("collections that include members can't be merged with those that exclude members", async () => {
  const { state } = await open("Capital Cities", "Not Rebuilt");
  await state.exchange.load();
  expect(state.exchange.message).toMatch(/“Capital Cities” and “Not Rebuilt”/);
  expect(await state.merge()).toBe(false);
  expect(state.exchange.message).toMatch(/“Capital Cities” and “Not Rebuilt”/);
});
