import { beforeEach, expect, test } from "vitest";
import { SampleServer } from "../SampleServer.ts";

const BASE = "http://shop.test/server/viewer";

let server: SampleServer;
let cookie: string;

beforeEach(async () => {
  server = new SampleServer();
  cookie = (await signIn()).headers.get("set-cookie") ?? "";
});

const send = (path: string, init: RequestInit = {}) =>
  server.answer(new Request(`${BASE}/${path}`, { ...init, headers: { cookie, ...init.headers } }));

const signIn = (returnUrl = "", secret = "demo") =>
  send(`Login?ReturnUrl=${encodeURIComponent(returnUrl)}`, {
    method: "POST",
    body: new URLSearchParams({ person: "demo", secret }),
  });

const post = (path: string, body: object = {}) =>
  send(path, {
    method: "POST",
    body: JSON.stringify(body),
    headers: { "content-type": "application/json" },
  });

const handle = (fields: Record<string, string>) =>
  send("DataHandler.ashx?_dc=1", { method: "POST", body: new URLSearchParams(fields) });

async function open(name: string) {
  const all = await (await send("api/dashboards")).json();
  const { id } = all.find((one: { name: string }) => one.name === name);
  return (await post(`api/dashboards/${id}/open`)).json();
}

type Widget = { id: number; otherWidgets?: Widget[]; [field: string]: unknown };

/** Returns the names in the first column of the widget's grid. */
const membersOf = ({ swapGrid }: Widget) =>
  (swapGrid as { records: { member: string }[] }).records.map(({ member }) => member);

test.each([
  ["?dashboard=7", "?dashboard=7"],
  ["./?dashboard=7#a", "?dashboard=7#a"],
  ["https://elsewhere.test/server/viewer/", ""],
  ["//elsewhere.test/", ""],
  ["../../", ""],
  ["/server/viewer/../help/", ""],
  ["javascript:alert(1)", ""],
  ["", ""],
])(
  "after the sign-in, the browser only returns to a page of the viewer: %s",
  async (returnAddress, place) => {
    const answer = await signIn(returnAddress);
    expect(answer.status).toBe(303);
    expect(answer.headers.get("location")).toBe(`${BASE}/${place}`);
  },
);

test("requests without a session get the status 401", async () => {
  expect((await signIn("", "wrong")).status).toBe(401);
  expect((await send("api/session")).status).toBe(200);
  server.expireSessions();
  for (const path of ["api/session", "api/dashboards", "DataHandler.ashx"]) {
    expect((await send(path)).status).toBe(401);
  }
});

test("a grid keeps its sort order, steps, settings and filters in later requests", async () => {
  const { sid } = await open("Grids in Tabs");
  const about = { SID: sid, action: "updateWidgetContext", widgetId: "4" };
  const update = async (fields: object): Promise<Widget> =>
    (await handle({ ...about, ...fields })).json();
  const benelux = [{ hostCode: "R-2", keyDim: { keyId: 1, dimensionId: 1 } }];
  const sort = JSON.stringify([{ property: "member", direction: "ASC" }]);
  const cities = ["Amsterdam", "Antwerp", "Ghent", "Rotterdam", "Utrecht"];

  expect(membersOf(await update({ sort }))[0]).toBe("Benelux");
  const down = { hostCode: "R-2", focusPath: JSON.stringify(benelux) };
  expect(membersOf(await update(down))).toEqual(cities);
  expect(membersOf(await update({ properties: '{"hideGridTotals":true}' }))).toEqual(cities);
  const up = await update({ uplevel: "true" });
  expect(membersOf(up)).toHaveLength(6);
  expect(up.properties).toMatchObject({ hideGridTotals: true });

  const filters = { dimension: { "1 1": [{ value: "R-2" }] } };
  const { widgets } = await (await post(`api/dashboards/${sid}/filters`, filters)).json();
  expect(membersOf(widgets.find(({ id }: Widget) => id === 4))).toEqual(["Benelux"]);
});

test("a long grid is sent in pages", async () => {
  const { sid, widgets } = await open("Sales Overview");
  const first = widgets.find(({ id }: Widget) => id === 6);
  const { totalPages, totalRecords } = first.swapGrid.paging;
  expect(first.swapGrid.paging).toEqual({
    currentPage: 1,
    pageSize: 50,
    totalPages: Math.ceil(totalRecords / 50),
    totalRecords,
  });
  const about = { SID: sid, action: "updateWidgetContext", widgetId: "6" };
  const last = await (await handle({ ...about, NewGridPage: String(totalPages) })).json();
  expect(membersOf(last)).toHaveLength(totalRecords - 50 * (totalPages - 1));
  expect(membersOf(last)[0]).not.toBe(membersOf(first)[0]);
});

test("linked widgets are limited to the selected member until it is selected again", async () => {
  const { sid, widgets } = await open("Linked Widgets");
  const source = widgets.find((one: Widget) =>
    widgets.some((other: { linkedSourceWidgets?: number[] }) =>
      other.linkedSourceWidgets?.includes(one.id),
    ),
  );
  const { keyId, dimId } = source.context.selectedFirstBy;
  const [{ hostcode: hostCode, member: name }] = source.swapGrid.records;
  const select = async (): Promise<Widget> => {
    const step = { hostCode, memberDescription: name, keyDim: { keyId, dimensionId: dimId } };
    const body = { focusIndex: 0, focusPath: [step], focusHostCode: hostCode, focusName: name };
    return (await post(`api/dashboards/${sid}/widgets/${source.id}/select-member`, body)).json();
  };
  const selected = await select();
  expect(selected.selectedMember).toMatchObject({ index: 0, hostCode });
  expect(selected.otherWidgets?.length).toBeGreaterThan(0);
  const ended = await select();
  expect(ended.selectedMember).toEqual({ index: -1 });
  expect(ended.otherWidgets?.map(({ id }) => id)).toEqual(
    selected.otherWidgets?.map(({ id }) => id),
  );
});

test("a widget can be added about the month that the user has selected in another one", async () => {
  const { sid } = await open("Sales Overview");
  const about = { sourceWidgetId: "2", startdate: "Nov 2026", x: "4", y: "5" };
  const answer = await handle({ SID: sid, action: "updateDashboardContext", ...about });
  const { widgets } = await answer.json();
  expect(widgets).toMatchObject([
    {
      title: "Sales against Last Year: Nov 2026",
      properties: { layoutConfig: [{ position: { x: 4, y: 5 } }] },
      context: { dateSetupLabels: [{ label: "1 Nov 2026 - 30 Nov 2026" }] },
    },
  ]);
  expect(widgets[0].chart.series[0].data.length).toBeGreaterThan(0);
});

test("a refused filter changes nothing", async () => {
  const { sid } = await open("Grids in Tabs");
  const excludeAll = {
    dimension: { "1 1": ["R-1", "R-2", "R-3", "R-4", "R-5", "R-6"] },
    isExcluded: { "1 1": true },
  };
  const refused = await post(`api/dashboards/${sid}/filters`, excludeAll);
  expect(refused.status).toBe(400);
  expect(await refused.json()).toHaveProperty("errorMessage");
  const about = { SID: sid, action: "updateWidgetContext", widgetId: "4" };
  expect(membersOf(await (await handle(about)).json())).toHaveLength(6);
});

test("a moved widget is at its new position when the dashboard is opened again", async () => {
  const { sid } = await open("Sales Overview");
  const widgets = [{ id: 2, x: 3, y: 1, width: 5, height: 2 }];
  await post(`api/dashboards/${sid}/layout`, { widgets });
  const again = await open("Sales Overview");
  const moved = again.widgets.find(({ id }: Widget) => id === 2);
  expect(moved.properties.layoutConfig).toEqual([
    { breakpointName: "desktop", position: { x: 3, y: 1 }, size: { width: 5, height: 2 } },
  ]);
});

test("a test can make requests fail by their action or by a pattern for their path", async () => {
  const { sid } = await open("Grids in Tabs");
  server.fail("viewer/DataHandler.ashx/expandrow", { status: 503 });
  server.fail("viewer/api/dashboards/*/layout", { status: 502 });
  const about = { SID: sid, widgetId: "4" };
  expect((await handle({ ...about, action: "updateWidgetContext" })).status).toBe(200);
  expect((await handle({ ...about, action: "expandrow" })).status).toBe(503);
  expect((await post(`api/dashboards/${sid}/layout`)).status).toBe(502);
  expect((await post(`api/dashboards/${sid}/layout`)).status).toBe(200);
});

test("a widget that was moved into a tab is still there when the dashboard is opened again", async () => {
  const { sid } = await open("Grids in Tabs");
  const idsInTabs = (widgets: { tabs?: { widgets: { widgetId: number }[] }[] }[]) =>
    widgets.flatMap(({ tabs = [] }) =>
      tabs.map((tab) => tab.widgets.map(({ widgetId }) => widgetId)),
    );
  const place = { x: 0, y: 8, width: 4, height: 4 };
  const path = `api/dashboards/${sid}/widgets/1/tab`;
  const answer = await (await post(path, { groupId: 3, tab: 1, ...place })).json();
  expect(idsInTabs(answer.widgets)).toEqual([[4], [5, 1]]);
  expect(idsInTabs((await open("Grids in Tabs")).widgets)).toEqual([[4], [5, 1]]);
  await post(path, place);
  expect(idsInTabs((await open("Grids in Tabs")).widgets)).toEqual([[4], [5]]);
  expect((await post(path, { groupId: 3, tab: 7, ...place })).status).toBe(404);
});

test("linking a widget to its sources returns all widgets whose sources have changed", async () => {
  const { sid } = await open("Linked Widgets");
  const link = async (id: number, body: object) => {
    const path = `api/dashboards/${sid}/widgets/${id}/widget-linking`;
    const { widgets } = await (await post(path, body)).json();
    return widgets.map((widget: Widget) => [widget.id, widget.linkedSourceWidgets]);
  };
  expect(await link(3, { isSource: true, widgetIds: [2] })).toEqual([
    [2, [1, 3]],
    [3, []],
    [5, [1]],
  ]);
  expect(await link(2, { isSource: false, widgetIds: [] })).toEqual([[2, []]]);
});

test("a changed text is still there when the dashboard is opened again", async () => {
  const content = "<p>Ask <b>twice</b>.</p>";
  const { sid, widgets } = await open("Returns Desk");
  const write = (id: number) => post(`api/dashboards/${sid}/widgets/${id}/content`, { content });
  const text = widgets.find(({ type }: Widget) => type === "content");
  expect((await write(widgets.find(({ type }: Widget) => type === "trend").id)).status).toBe(400);
  expect(await (await write(text.id)).json()).toMatchObject({ properties: { content } });
  const again = await open("Returns Desk");
  expect(again.widgets.find(({ id }: Widget) => id === text.id)).toMatchObject({
    properties: { content },
  });
});

test("an entered figure is still there when the dashboard is opened again", async () => {
  const { sid, widgets } = await open("Grids on Large Screens");
  const find = (all: Widget[]) =>
    all.find(({ title }) => title === "Regions with a Forecast") as Widget & {
      swapGrid: { records: { path: string; own_figure: string }[] };
    };
  const [region] = find(widgets).swapGrid.records;
  const focusPath = JSON.parse(region?.path ?? "");
  const entered = { focusPath, value: 1200, measureName: "Forecast", dashboardSid: sid };
  const answer = await (await post("api/userdefineddata/updatedata", entered)).json();
  for (const { widgets: all } of [answer, await open("Grids on Large Screens")])
    expect(find(all).swapGrid.records[0]).toMatchObject({ own_figure: "1,200" });
});

test("a dashboard opens with its saved filters, which the user can then change", async () => {
  const [, instanceid = ""] = /=([^;]+)/.exec(cookie) ?? [];
  const ask = async (operation: string, fields: Record<string, string>) => {
    const request = { method: "POST", body: new URLSearchParams(fields), headers: { instanceid } };
    return (await server.answer(new Request(`${BASE}/../${operation}`, request))).json();
  };
  const { id, widgets: openedWidgets } = await open("Sales Q4 2026");
  const grid = openedWidgets.find(({ title }: Widget) => title === "Figures in Detail").id;
  const { sid } = await ask("dashboard/open", { id });
  const dimension = { "1 1": [{ value: "R-2" }, { value: "R-3" }] };
  const saved = await ask("dashboard/save", {
    sid,
    workspaceFilters: JSON.stringify({ dimension, date: "Last 30 days" }),
    saveParams: JSON.stringify({
      name: "Two Regions",
      type: "private",
      parentName: "Private",
      isParentRoot: true,
    }),
  });
  expect(saved).toMatchObject({ name: "Two Regions" });

  const findGrid = (widgets: Widget[]) =>
    membersOf(widgets.find(({ id }) => id === grid) as Widget);
  const opened = await open("Two Regions");
  expect(findGrid(opened.widgets).toSorted()).toEqual(["Benelux", "Germany North"]);
  expect(opened.dateFilter.value).toBe("Last 30 days");
  const path = `api/dashboards/${opened.sid}/filters`;
  const changed = await (await post(path, { dimension: { "1 1": [] } })).json();
  expect(findGrid(changed.widgets)).toHaveLength(6);
  expect(changed.dateFilter.value).toBe("Last 30 days");
});

test("a pressed button filters the widgets of the dashboard until it is pressed again", async () => {
  const { sid, widgets } = await open("Store Manager's Day");
  const button = widgets.find(({ title }: Widget) => title === "Only Antwerp");
  const press = async (applyButtonFilters: boolean) => {
    const path = `api/dashboards/${sid}/widgets/${button.id}/press`;
    const answer = await (await post(path, { applyButtonFilters })).json();
    const find = (id: number) => answer.widgets.find((widget: Widget) => widget.id === id);
    return [find(button.id).properties.filtersAreApplied, find(8).chart.series[0].data[0].y];
  };
  const all = widgets.find(({ id }: Widget) => id === 8).chart.series[0].data[0].y;
  const [isPressed, some] = await press(true);
  expect(isPressed).toBe(true);
  expect(some).toBeLessThan(all / 5);
  expect(await press(false)).toEqual([false, all]);
});
