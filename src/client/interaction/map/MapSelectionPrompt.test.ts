import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { openSample, waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { createMapSelection } from "../../geo-widgets/createMapSelection.ts";
import { GeoContent } from "../../geo-widgets/GeoContent.ts";
import { listBreadcrumbItems } from "../path/breadcrumb.ts";
import { MapSelectionPrompt } from "./MapSelectionPrompt.ts";

const AT = { x: 200, y: 300, mapHeight: 500 };

/** Returns the selection that the map creates when the user draws a box. */
const box = (south: number, west: number, north: number, east: number) =>
  createMapSelection([
    { lat: south, lng: west },
    { lat: south, lng: east },
    // A user never draws an exact rectangle.
    { lat: north, lng: east + 0.01 },
    { lat: north, lng: west },
  ]);
const AROUND_BENELUX = box(50.9, 3, 52.6, 5.5);
const ATLANTIC = box(40, -30, 45, -20);
const EUROPE = box(30, -20, 60, 20);

async function openMap(dataSet = 0) {
  const { app, server, dashboard } = await openSample("Map of the Stores", { dataSet });
  const widget = widgetOf(dashboard, 1);
  const content = dashboard.contentOf(widget, GeoContent);
  return {
    app,
    server,
    dashboard,
    widget,
    content,
    prompt: () => dashboard.interaction.findOpenCard(MapSelectionPrompt),
    mark: async (selection: typeof AROUND_BENELUX) => {
      content.toggleTool("lasso");
      content.selectArea(selection, AT);
      await waitForAnswers();
    },
    perform: async (action: "filter" | "drill", name: string) => {
      const open = dashboard.interaction.findOpenCard(MapSelectionPrompt);
      const row = open?.rows.find((each) => each.name === name);
      if (!row) throw new Error(`Nothing was selected of ${name}.`);
      await open?.filterOrDrill(action, row);
      await waitForAnswers();
    },
    requests: () =>
      server.requestsFor("dashboard/update").map(({ fields }) => {
        const parameters = JSON.parse(fields.widgets ?? "[]");
        const own = parameters.find(({ id }: { id: number }) => id === 1);
        return { fields, steps: own?.downLevels };
      }),
  };
}

test("selecting an area of a map lists the members in it", async () => {
  const { mark, prompt, requests } = await openMap();
  await mark(AROUND_BENELUX);
  const request = requests().at(-1)?.fields;
  expect(request).toMatchObject({ subAction: "getselectioninfo", widgetId: "1" });
  expect(JSON.parse(request?.featureCollection ?? "")).toEqual(AROUND_BENELUX);
  const table = { geoColumn: "host_code" };
  // Layers without members are left out.
  expect(JSON.parse(request?.byTables ?? "")).toEqual([
    {
      ...table,
      keyDim: "1 1",
      layerType: "polygon",
      tableName: "region_figures",
      geoTable: "region",
    },
    {
      ...table,
      keyDim: "1 -1",
      layerType: "marker",
      tableName: "store_figures",
      geoTable: "store",
    },
  ]);
  const names = ["Amsterdam", "Rotterdam", "Utrecht", "Antwerp", "Ghent"];
  expect(prompt()?.rows).toMatchObject([
    { name: "Region", isDrillable: true },
    { name: "Store", isDrillable: false, memberCount: 5, members: names.map((name) => ({ name })) },
  ]);
});

test.each([
  ["current server", 0],
  ["older server", 1],
])("filtering by an area of a map changes the whole dashboard (%s)", async (_, dataSet) => {
  const { content, dashboard, mark, perform, prompt, requests } = await openMap(dataSet);
  await mark(AROUND_BENELUX);
  await perform("filter", "Store");
  const selectionRequest = requests().findLast(
    ({ fields }) => fields.subAction === "filterselection",
  );
  expect(selectionRequest?.fields).toMatchObject({ widgetId: "1", filterKeyDimension: "1 -1" });
  expect(prompt()).toBeUndefined();
  expect(dashboard.filterSummary).toBe("Store: Amsterdam, Rotterdam, Utrecht, Antwerp, Ghent");
  // The map only requests markers for these five stores.
  const { parameterInfo = {} } = content.layers.at(-1)?.geoInfo ?? {};
  expect(String(parameterInfo.viewparams).split(";")).toHaveLength(5);

  await dashboard.update(dashboard.widgets[0]);
  const [step] = requests().at(-1)?.steps ?? [];
  expect(step).toMatchObject({
    action: "applyselections",
    filterItem: { group: "workspace", memberHostCodes: { length: 5 } },
  });
});

test("filtering by an area with many members shows all of them in other widgets", async () => {
  const { dashboard, mark, perform, prompt } = await openMap(DATA_SET.strict);
  await mark(EUROPE);
  const { memberCount = 0 } = prompt()?.rows.find(({ name }) => name === "Store") ?? {};
  await perform("filter", "Store");
  const stores = widgetOf(dashboard, 2);
  await dashboard.reloadFailedWidget(stores);
  const [axis] = dashboard.contentOf(stores, ChartContent).chartOptions.xAxis ?? [];
  expect(axis?.categories).toHaveLength(memberCount);
});

test("an area can be used as a filter again after its filter was removed in the path of a widget", async () => {
  const { dashboard, mark, perform } = await openMap(DATA_SET.strict);
  await mark(AROUND_BENELUX);
  await perform("filter", "Region");
  const widget = widgetOf(dashboard, 2);
  const commands = listBreadcrumbItems(widget, dashboard).flatMap((place) => place.commands);
  await dashboard.update(
    widget,
    (await commands.find(({ id }) => id === "remove")?.createUpdate?.()) ?? {},
  );
  expect(dashboard.filterSummary).toBe("");
  await mark(AROUND_BENELUX);
  await perform("filter", "Region");
  expect(dashboard.filterSummary).toBe("Region: Benelux");
});

test.each([
  ["standard server", DATA_SET.standard],
  ["strict server", DATA_SET.strict],
])("drilling into an area leads to the members in it (%s)", async (_, dataSet) => {
  const { content, mark, perform, requests, server, widget } = await openMap(dataSet);
  await mark(AROUND_BENELUX);
  await perform("drill", "Region");
  expect(widget.context?.selectedFirstBy).toMatchObject({ displayText: "Store" });
  const regions = content.layers[1]?.geoInfo?.parameterInfo?.viewparams;
  await mark(AROUND_BENELUX);
  const [step] = requests().at(-1)?.steps ?? [];
  expect(step).toMatchObject({ keyId: 1, dimensionId: 1 });
  expect(step.hostCodes).toContain("R-2");
  expect(String(regions).match(/R-\d/g)).toEqual(step.hostCodes);
  expect(server.refusals).toEqual([]);
});

test("an area without members offers no actions", async () => {
  const { mark, prompt } = await openMap();
  await mark(ATLANTIC);
  expect(prompt()?.rows.map(({ members, isDrillable }) => ({ members, isDrillable }))).toEqual([
    { members: [], isDrillable: false },
    { members: [], isDrillable: false },
  ]);
});

test("a failed request for the members clears the area, but a refused filter leaves the prompt open", async () => {
  const { app, content, mark, perform, prompt, requests, server, widget } = await openMap();
  const refusal = { status: 200, body: { errorMessage: "The map service is down." } };
  server.fail("dashboard/update", refusal);
  await mark(AROUND_BENELUX);
  expect(app.messages.box?.message).toBe("The map service is down.");
  expect([prompt(), content.selection, content.tool]).toEqual([undefined, undefined, undefined]);

  await mark(AROUND_BENELUX);
  server.fail("dashboard/update", refusal);
  await perform("filter", "Store");
  expect(prompt()).toBeDefined();
  await app.dashboards.current?.update(widget);
  expect(requests().at(-1)?.steps).toBeUndefined();
});
