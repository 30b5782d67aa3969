import { beforeEach, expect, test } from "vitest";
import { readWidgetIdsOfSlots } from "../dashboards/layouts.ts";
import { SampleServer } from "../SampleServer.ts";

const BASE = "http://shop.test/server/viewer";

interface Widget {
  readonly id: number;
  readonly title: string;
  readonly tabs?: readonly { readonly widgets: readonly { readonly widgetId: number }[] }[];
  readonly properties: { readonly layoutConfig: readonly object[] };
}

let server: SampleServer;
let cookie: string;

beforeEach(async () => {
  server = new SampleServer();
  const body = new URLSearchParams({ person: "demo", secret: "demo" });
  const signedIn = await server.answer(new Request(`${BASE}/Login`, { method: "POST", body }));
  cookie = signedIn.headers.get("set-cookie") ?? "";
});

async function ask(method: string, path: string, body?: object) {
  const headers = { cookie, "content-type": "application/json" };
  const init = { method, headers, body: body ? JSON.stringify(body) : null };
  return (await server.answer(new Request(`${BASE}/${path}`, init))).json();
}

async function findId(name: string): Promise<string> {
  const entries: { id: string; name: string }[] = await ask("GET", "api/dashboards");
  return entries.find((entry) => entry.name === name)?.id ?? "";
}

async function open(name: string) {
  const { sid, widgets } = await ask("POST", `api/dashboards/${await findId(name)}/open`);
  return {
    sid,
    places: placesOf(widgets),
    /** Copies widgets from another dashboard, and returns the whole dashboard. */
    async bring(source: string, titles: readonly string[]) {
      const sourceDashboardId = await findId(source);
      const details = await ask("GET", `api/importfromdashboard/details/${sourceDashboardId}`);
      const chosen = details.widgets.filter(({ title }: Widget) => titles.includes(title));
      const answer = await ask("POST", "api/importfromdashboard", {
        sourceDashboardId,
        destinationDashboardSID: sid,
        widgetIdsToImport: chosen.map(({ id }: Widget) => id),
      });
      return { layout: answer.layout, widgets: answer.widgets as readonly Widget[] };
    },
  };
}

const placesOf = (widgets: readonly Widget[]) =>
  new Map(widgets.map(({ id, properties }) => [id, properties.layoutConfig]));

test.each([
  ["Layout l2x2", ["Regions"], "l3x2a"],
  ["Layout l1", ["Margin", "Day by Day", "Products"], "l2x2"],
  ["Layout l3x3", ["Margin", "Day by Day", "Products"], "dl"],
])(
  "each copied widget gets its own slot: %s with %j becomes %s",
  async (name, titles, layoutType) => {
    const dashboard = await open(name);
    const { layout, widgets } = await dashboard.bring("Peak Season", titles);
    const added = widgets.filter(({ id }) => !dashboard.places.has(id));
    expect(added.map(({ title }) => title).toSorted()).toEqual(titles.toSorted());
    expect(layout.layoutType).toBe(layoutType);
    const shared = readWidgetIdsOfSlots(layout).filter((slot) => slot.length > 1);
    if (layoutType !== "dl") {
      expect(shared.flat().filter((id) => !dashboard.places.has(id))).toEqual([]);
    }
  },
);

test("copying a filter only replaces the current selection if the copy has members", async () => {
  const { sid } = await open("Sales Overview");
  await ask("POST", `api/dashboards/${sid}/filters`, { dimension: { "1 1": ["R-1"] } });
  const sourceDashboardId = await findId("Returns Desk");
  const { filterItems } = await ask("GET", `api/importfromdashboard/details/${sourceDashboardId}`);
  const bring = async (more: object) => {
    const body = {
      sourceDashboardId,
      destinationDashboardSID: sid,
      filterItems: filterItems.map((item: object) => ({ ...item, ...more })),
    };
    const { filterList } = await ask("POST", "api/importfromdashboard", body);
    return filterList.find(
      ({ keyId, dimId }: { keyId: number; dimId: number }) => keyId === 1 && dimId === 1,
    );
  };
  expect(await bring({})).toMatchObject({ members: [{ value: "R-1" }], isExclude: false });
  const others = { members: [{ hostCode: "R-2" }], isExclude: true };
  expect(await bring(others)).toMatchObject({ members: [{ value: "R-2" }], isExclude: true });
});

test("a selection in one filter doesn't remove the other filters from the list", async () => {
  const { sid } = await open("Sales Overview");
  const namesOf = ({ filterList }: { filterList: readonly { name: string }[] }) =>
    filterList.map(({ name }) => name);
  const before = namesOf(await ask("POST", `api/dashboards/${sid}/filters`, {}));
  const france = { dimension: { "1 1": ["R-5"] } };
  expect(before.length).toBeGreaterThan(1);
  expect(namesOf(await ask("POST", `api/dashboards/${sid}/filters`, france))).toEqual(before);
});

test("existing widgets keep their positions when a grid is copied into the dashboard", async () => {
  const dashboard = await open("Sales Overview");
  const { widgets } = await dashboard.bring("Grids", ["Stores (Regular)"]);
  const places = placesOf(widgets);
  for (const [id, place] of dashboard.places) expect(places.get(id)).toEqual(place);
});

test("copying a group of tabs also copies the widgets in its tabs", async () => {
  const dashboard = await open("Layout l1");
  const { widgets } = await dashboard.bring("Grids in Tabs", ["In Detail"]);
  const group = widgets.find(({ title }) => title === "In Detail");
  const ids = group?.tabs?.flatMap((tab) => tab.widgets.map(({ widgetId }) => widgetId)) ?? [];
  const titles = ids.map((id) => widgets.find((widget) => widget.id === id)?.title);
  expect(titles).toEqual(["Regions", "Departments"]);
});

test("a copied widget doesn't get the id of a removed one", async () => {
  const dashboard = await open("Sales Overview");
  await ask("DELETE", `api/dashboards/${dashboard.sid}/widgets`);
  const { widgets } = await dashboard.bring("Peak Season", ["Margin"]);
  expect(widgets).toHaveLength(1);
  expect(dashboard.places.has(widgets[0]?.id ?? 0)).toBe(false);
});
