import { expect, test } from "vitest";
import { DATA_SET } from "../dataSets.ts";
import { SampleServer } from "../SampleServer.ts";
import { toFields, toList } from "../widgets/json.ts";
import { toMinimalAnswer } from "./toMinimalAnswer.ts";

type Form = Readonly<Record<string, unknown>>;

const encode = (value: unknown) => encodeURIComponent(JSON.stringify(value));

/** Fields that clients send with every request about a dashboard. */
const CONTEXT: Form = {
  resource: "dashboard",
  requestSingleLayout: false,
  lazyLoadFilters: true,
  skipFlags: '["FirstByMenu","SecondByMenu"]',
  useKeyDim: true,
  lazyLoadWidgets: true,
  widgets: encode([]),
  locationSelections: "[]",
};

async function start() {
  const server = new SampleServer();
  const post = async (form: Form, instanceId = "") => {
    const fields = Object.entries(form).map(([name, value]) => [name, String(value)]);
    const response = await server.answer(
      new Request("http://shop.test/server/mobile.ashx", {
        method: "POST",
        headers: { instanceId },
        body: new URLSearchParams(fields),
      }),
    );
    return { status: response.status, text: await response.text() };
  };
  const user = { resource: "authentication", username: "demo", password: "demo" };
  const signedIn = await post({ ...user, serverIndex: DATA_SET.strict });
  const { instanceId } = JSON.parse(signedIn.text);
  const ask = (form: Form) => post(form, instanceId);
  const open = async (more: Form = {}) => {
    const named = { path: "/Published/Sales+Overview", useGlobalFilterSet: false };
    const { text } = await ask({ ...CONTEXT, action: "open", ...named, ...more });
    return JSON.parse(text);
  };
  const update = async ({ id, sid }: Form, more: Form) => {
    const states = { widgetStates: "[]", action: "update" };
    const answer = await ask({ ...CONTEXT, ...states, id, sid, ...more });
    return { ...answer, widgets: toList(JSON.parse(answer.text).widgets).map(toFields) };
  };
  return { server, ask, open, update };
}

test.each([
  ["favourite: false", "POST dashboard/open: favourite is unknown"],
  ["useKeyDim", "POST dashboard/open: useKeyDim is missing"],
  ["useKeyDim: yes", "POST dashboard/open: useKeyDim is no boolean"],
  ["widgets: []", "POST dashboard/open: widgets is not encoded twice"],
  [`widgets: ${encode([{ id: 1, sort: { item2: "a" } }])}`, "widgets[0].sort.item1 is missing"],
  [
    `widgets: ${encode([{ id: 1, downLevels: [{ isCrossBy: true }] }])}`,
    "isCrossBy stands without",
  ],
])(
  "refuses a request with a wrong or missing field, and returns the reason: %s",
  async (change, reason) => {
    const { ask, server } = await start();
    const [name = "", value] = change.split(": ");
    const opening: Form = { ...CONTEXT, action: "open", useGlobalFilterSet: false };
    const { [name]: _, ...others } = opening;
    const { status, text } = await ask(value === undefined ? others : { ...others, [name]: value });
    expect([status, JSON.parse(text).errorMessage]).toEqual([400, expect.stringContaining(reason)]);
    expect(server.refusals).toEqual([JSON.parse(text).errorMessage]);
  },
);

test('refuses unknown requests, and answers a change of a favourite only with "OK"', async () => {
  const { ask, open, server } = await start();
  const { id } = await open();
  const star = { resource: "dashboard", action: "favorite", id, value: true };
  expect(await ask(star)).toEqual({ status: 200, text: "OK" });
  expect(server.refusals).toEqual([]);
  expect((await ask({ resource: "kman" })).status).toBe(400);
  expect((await ask({ resource: "dashboard", action: "list", type: "user" })).status).toBe(400);
  expect(server.refusals).toEqual(["There is no POST kman/.", "There is no POST dashboard/list."]);
});

test("filters have different identifiers and host codes, which clients can send back", async () => {
  const { open, update, server } = await start();
  const dashboard = await open();
  const [region] = dashboard.filterList;
  expect(region).not.toHaveProperty("members");
  const selections = { dimension: { [region.identifier]: [{ value: "R-1", name: "Ireland" }] } };
  const choice = { subAction: "applyFilters", workspaceFilters: encode(selections) };
  const { text, widgets } = await update(dashboard, { ...choice, widgetIds: "[1]" });
  const [chosen] = JSON.parse(text).filterList;
  expect([chosen.identifier, chosen.members[0].value]).toEqual([region.identifier, btoa("R-1")]);
  expect(toFields(widgets[0]?.chart).xAxis).toMatchObject([{ names: ["Ireland"] }]);
  expect(server.refusals).toEqual([]);
});

test("a client that shows one widget at a time gets only one, unless the user has changed something", async () => {
  const { open, update } = await start();
  const dashboard = await open({ requestSingleLayout: true });
  const loaded = async (more: Form = {}) => {
    const fields = { requestSingleLayout: true, widgetIds: "[2,3]", ...more };
    const { widgets } = await update(dashboard, fields);
    return widgets.filter(({ isLoaded }) => isLoaded).map(({ id }) => Number(id));
  };
  expect(await loaded()).toEqual([2]);
  expect(await loaded({ requestSingleLayout: false, isSingleLayout: false })).toEqual([2, 3]);
  expect(await loaded({ widgets: encode([{ id: 2, mode: "grid" }]) })).toEqual([2, 3]);
});

test("a widget that has no figures after a change is only sent when the client requests it again", async () => {
  const { open, update } = await start();
  const dashboard = await open();
  const [region] = dashboard.filterList;
  const dimension = { [region.identifier]: [{ value: "R-1" }] };
  // The region is Ireland, and the store is in Porto, so no figures are left.
  const filterItem = { keyId: 1, dimId: -1, memberHostCodes: ["S-23"] };
  const fields = {
    workspaceFilters: encode({ dimension }),
    widgets: encode([{ id: 1, downLevels: [{ action: "applyselections", filterItem }] }]),
    widgetId: 1,
  };
  expect((await update(dashboard, fields)).widgets).toEqual([]);
  const { widgets } = await update(dashboard, fields);
  const [widget, ...others] = widgets;
  expect(widget).toMatchObject({ id: "1", message: "There are no figures for this selection." });
  expect([...new Set(others.map(({ isLoaded }) => isLoaded))]).toEqual([false]);
});

test("empty fields are null in one record and missing in the next", () => {
  const row = { member: "North", hostcode: "N", rowId: "N", groupBy: 1, isExpanded: false };
  const written = toFields(
    toMinimalAnswer("dashboard/update", { swapGrid: { records: [row, row] } }),
  );
  const [first, second] = toList(toFields(written.swapGrid).records);
  expect(first).toMatchObject({ member: "North", rowId: null, isExpanded: null, path: null });
  expect(second).toEqual({ member: "North", hostcode: "N" });
});

test("charts leave out points without a figure, and the other points contain their position on the axis", () => {
  const chart = {
    xAxis: [{ categories: ["North", "South", "East"], categoryMemberPaths: [] }],
    series: [{ type: "column", seriesId: "a", data: [{ y: 1 }, { y: 0 }, { y: 2 }] }],
    widgetInfo: { id: 1, isChartInverted: false, paging: { selectedIndex: -1, pageSize: 6 } },
  };
  const widgets = [{ id: 1, type: "comparative", chart }];
  expect(toMinimalAnswer("dashboard/update", { widgets })).toMatchObject({
    widgets: [{ chart: { xAxis: [{ names: ["North", "South", "East"] }] } }],
  });
  const [widget] = toList(toFields(toMinimalAnswer("dashboard/update", { widgets })).widgets);
  const written = toFields(toFields(widget).chart);
  expect(written).not.toHaveProperty("widgetInfo");
  expect(toFields(toList(written.series)[0]).data).toMatchObject([
    { x: 0, y: 1 },
    { x: 2, y: 2 },
  ]);
});
