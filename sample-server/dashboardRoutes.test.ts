import { beforeEach, expect, test } from "vitest";
import { DATA_SET } from "./dataSets.ts";
import { SampleServer } from "./SampleServer.ts";

let server: SampleServer;
let instanceId: string;

beforeEach(async () => {
  server = new SampleServer();
  instanceId = await signIn(DATA_SET.standard);
});

async function signIn(serverIndex: number): Promise<string> {
  return (await logIn("demo", serverIndex)).instanceId;
}

const logIn = (name: string, serverIndex: number = DATA_SET.standard) =>
  ask({
    resource: "authentication",
    username: name,
    password: name,
    serverIndex: String(serverIndex),
  });

async function ask(fields: Record<string, string>) {
  const answer = await server.answer(
    new Request("http://shop.test/server/mobile.ashx", {
      method: "POST",
      headers: { instanceId: instanceId ?? "" },
      body: new URLSearchParams({ resource: "dashboard", ...fields }),
    }),
  );
  expect(answer.status).toBe(200);
  return answer.json();
}

const list = (path: string) => ask({ action: "list", path });
const changeTree = (treeAction: string, fields: Record<string, string>) =>
  ask({ action: "tree", treeAction, ...fields });

function names(items: { name: string }[]): string[] {
  return items.map(({ name }) => name);
}

test("lists folders by path, with plus signs or with spaces", async () => {
  const root = await list("/");
  expect(names(root.folders)).toEqual(["Private", "Published", "Unpublished"]);
  const reports = await list("/Published/Sales Reports/");
  expect(reports).toMatchObject({
    path: "/Published/Sales+Reports/",
    folderName: "Sales Reports",
    folders: [{ name: "Regions", path: "/Published/Sales+Reports/Regions/" }],
  });
  expect(names(reports.dashboards)).toHaveLength(4);

  instanceId = await signIn(DATA_SET.older);
  expect(names((await list("/")).folders)).toEqual(["Published", "Unpublished"]);
  expect(await list("/Sales+Reports/")).toEqual(reports);
});

test("other users can neither find nor list private dashboards", async () => {
  const find = async () => names((await ask({ action: "search", criteria: "porto" })).dashboards);
  expect(await find()).toContain("Porto Ramp-Up");
  ({ instanceId } = await logIn("ines"));
  expect(await find()).not.toContain("Porto Ramp-Up");
  expect(names((await list("/")).folders)).toEqual(["Published", "Unpublished"]);
});

test("finds the dashboards whose names contain all words of a search", async () => {
  const { dashboards } = await ask({ action: "search", criteria: "q3 sales" });
  expect(names(dashboards)).toEqual(["Sales Q3 2026"]);
});

test("renaming a folder also changes the paths of its content", async () => {
  const path = "/Published/Sales+Reports/";
  const newPath = "/Published/Turnover/";
  expect(await changeTree("renamefolder", { path, newPath: "/Published/Samples/" })).toMatchObject({
    success: false,
  });
  expect(await changeTree("renamefolder", { path, newPath })).toMatchObject({ success: true });
  expect(names((await list("/Published/")).folders)).not.toContain("Sales Reports");
  const regions = await list("/Published/Turnover/Regions/");
  expect(regions.dashboards[0].path).toMatch("/Published/Turnover/Regions/");
});

test("the selected home dashboard opens after the next sign-in, but not for other users", async () => {
  const path = "/Published/Sales+Overview";
  await changeTree("sethome", { path });
  expect(await logIn("demo")).toMatchObject({ defaultDashboardPath: path });
  expect(await logIn("ines")).toMatchObject({ defaultDashboardPath: "" });
  expect(await ask({ action: "open", path })).toMatchObject({ name: "Sales Overview" });
});

test("an open dashboard keeps its `sid` when widgets load, and can be saved under a new name", async () => {
  const [{ id }] = (await ask({ action: "search", criteria: "sales overview" })).dashboards;
  const { sid, widgets } = await ask({ action: "open", id, lazyLoadWidgets: "true" });
  const waiting = widgets.find((widget: { isLoaded: boolean }) => !widget.isLoaded);
  const update = { action: "update", id, sid, widgetId: String(waiting.id) };
  expect(await ask(update)).toMatchObject({ sid, widgets: [{ id: waiting.id, isLoaded: true }] });

  const folder = await ask({ action: "list", path: "/Private/", isForSaving: "true" });
  const { type, categoryId, parentName, isParentRoot } = folder;
  const saveParams = { name: "My Overview", type, categoryId, parentName, isParentRoot };
  const save = { action: "save", sid, saveParams: JSON.stringify(saveParams) };
  const saved = await ask(save);
  expect(saved).toMatchObject({ path: "/Private/My+Overview", name: "My Overview" });
  expect(await ask(save)).toMatchObject({ dashboardExists: true });
  expect(await ask({ action: "open", id: saved.id })).toMatchObject({ name: "My Overview" });
});

test("when a dashboard is replaced, its notes only remain if the user wants to keep them", async () => {
  const { sid } = await ask({ action: "open", path: "/Published/Sales+Overview" });
  const folder = await ask({ action: "list", path: "/Private/", isForSaving: "true" });
  const { type, categoryId, parentName, isParentRoot } = folder;
  const save = (choices: object) => {
    const saveParams = { name: "Mine", type, categoryId, parentName, isParentRoot, ...choices };
    return ask({ action: "save", sid, saveParams: JSON.stringify(saveParams) });
  };
  const { id } = await save({});
  const about = { resource: "kman", id };
  await ask({ ...about, infoType: "update", dashboardDescription: "Mine." });
  const replace = async (carryOverKMANData: boolean) => {
    await save({ isOverwrite: true, carryOverKMANData });
    return (await ask({ ...about, infoType: "dashboard" })).description;
  };
  expect([await replace(true), await replace(false)]).toEqual(["Mine.", ""]);
});

test("after a restart of the server, the client can continue with its open dashboard", async () => {
  const { id, sid } = await ask({ action: "open", path: "/Published/Sales+Overview" });
  server.reset();
  instanceId = await signIn(DATA_SET.standard);
  const answer = await ask({ action: "update", id, sid, widgetId: "2" });
  expect(answer).toMatchObject({ sid, widgets: [{ id: 2, isLoaded: true }] });
});

test("a widget can be opened as a dashboard of its own, to explore it", async () => {
  const { sid } = await ask({ action: "open", path: "/Published/Sales+Overview" });
  const spawned = await ask({ action: "spawn", sid, widgetId: "2" });
  expect(spawned).toMatchObject({ currentMode: "explore", widgets: [{ id: 2 }] });
  expect(spawned.sid).not.toBe(sid);
});

test("a shared dashboard opens with its changed layout", async () => {
  const { sid, layout } = await ask({ action: "open", path: "/Published/Sales+Overview" });
  const { message } = await ask({
    action: "share",
    sid,
    layout: JSON.stringify({ ...layout, header: "Look at this" }),
  });
  const shared = await ask({ action: "open", sharedDashboardFile: message });
  expect(shared).toMatchObject({ name: "Sales Overview", layout: { header: "Look at this" } });
});

test("a shared or saved dashboard opens with the steps of its user, and later updates include them", async () => {
  const { sid } = await ask({ action: "open", path: "/Published/Sales+Overview" });
  const steps = [{ id: 1, downLevels: [{ keyId: 1, dimensionId: 1, hostCode: "R-2" }] }];
  const widgets = encodeURIComponent(JSON.stringify(steps));
  const chartOf = ({ widgets: found }: { widgets: { chart: unknown }[] }) => found[0]?.chart;
  const untouched = chartOf(await ask({ action: "update", sid, widgetId: "1" }));
  const drilled = chartOf(await ask({ action: "update", sid, widgetId: "1", widgets }));
  expect(drilled).not.toEqual(untouched);

  const { message } = await ask({ action: "share", sid, widgets });
  const saveParams = { name: "Mine", type: "private", parentName: "Private", isParentRoot: true };
  const saved = await ask({ action: "save", sid, widgets, saveParams: JSON.stringify(saveParams) });
  for (const reference of [{ sharedDashboardFile: message }, { id: saved.id }]) {
    const opened = await ask({ action: "open", ...reference });
    expect(chartOf(opened)).toEqual(drilled);
    const again = await ask({ action: "update", sid: opened.sid, widgetId: "1" });
    expect(chartOf(again)).toEqual(drilled);
  }
});

test("after reopening an explored dashboard, the client needn't send its steps again", async () => {
  const name = { dashboard: "Explore Mode" };
  const { sid } = await ask({ action: "open", ...name });
  const { message } = await ask({ action: "share", sid });
  const chartOf = ({ widgets: found }: { widgets: { chart: unknown }[] }) => found[0]?.chart;
  const untouched = chartOf(await ask({ action: "update", sid, widgetId: "1" }));
  const steps = [{ id: 1, downLevels: [{ keyId: 1, dimensionId: 1, hostCode: "R-2" }] }];
  const widgets = encodeURIComponent(JSON.stringify(steps));
  for (const reference of [name, { sharedDashboardFile: message }]) {
    const opened = await ask({ action: "update", ...reference, widgets });
    expect(chartOf(opened)).not.toEqual(untouched);
    const again = await ask({ action: "update", sid: opened.sid, widgetId: "1" });
    expect(chartOf(again)).toEqual(chartOf(opened));
  }
});

test("the locations in a shared dashboard are the members of its only store filter", async () => {
  const { sid } = await ask({ action: "open", path: "/Published/Sales+Overview" });
  const { message } = await ask({ action: "share", sid, locationSelections: '["S-09"]' });
  const { filterList } = await ask({ action: "open", sharedDashboardFile: message });
  const ofStores = filterList.filter(({ name }: { name: string }) => name === "Store");
  expect(ofStores).toMatchObject([{ type: "filterWidget", members: [{ value: "S-09" }] }]);
});

test("a shared or saved dashboard shows the same figures as before, and names its locations", async () => {
  const { sid } = await ask({ action: "open", path: "/Published/Sales+Overview" });
  const chartOf = ({ widgets }: { widgets: { chart: unknown }[] }) => widgets[0]?.chart;
  const stores = { dimension: { "1 -1": ["S-05", "S-06"] } };
  const chosen = {
    workspaceFilters: encodeURIComponent(JSON.stringify(stores)),
    locationSelections: '["S-09","S-05"]',
  };
  const narrowed = chartOf(await ask({ action: "update", sid, widgetId: "1", ...chosen }));
  const { message } = await ask({ action: "share", sid, ...chosen });
  const saveParams = { name: "Mine", type: "private", parentName: "Private", isParentRoot: true };
  const save = { action: "save", sid, ...chosen, saveParams: JSON.stringify(saveParams) };
  const { id } = await ask(save);
  for (const reference of [{ sharedDashboardFile: message }, { id }]) {
    const opened = await ask({ action: "open", ...reference, locationSelections: "[]" });
    expect(chartOf(opened)).toEqual(narrowed);
    const named = opened.filterList.filter((each: { members?: [] }) => each.members?.length);
    expect(named).toMatchObject([
      { type: "filterWidget", members: [{ value: "S-05" }, { value: "S-06" }] },
      { type: "tempCollection", members: [{ value: "S-05" }, { value: "S-09" }] },
    ]);
  }
});

test("a dashboard that replaces another one keeps its own layout", async () => {
  const openByName = (dashboard: string) => ask({ action: "open", dashboard });
  const { id, layout } = await openByName("Antwerp Turnaround");
  const changed = { ...layout, header: "Changed" };
  await ask({ action: "saveMobileLayout", id, layout: JSON.stringify(changed) });
  const other = await openByName("Sales Overview");
  const place = { type: "private", parentName: "Private", isParentRoot: true };
  const saveParams = { ...place, name: "Antwerp Turnaround", isOverwrite: true };
  await ask({ action: "save", sid: other.sid, saveParams: JSON.stringify(saveParams) });
  expect(await openByName("Antwerp Turnaround")).toMatchObject({ id, layout: other.layout });
});
