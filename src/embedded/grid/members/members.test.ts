import { afterEach, expect, test, vi } from "vitest";
import { ViewerRecord } from "../../../../sample-viewer/dashboard/ViewerRecord.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { makeColumnDef } from "../columns/buildGridColumnDefs.ts";
import type { GridCell } from "../GridCell.ts";
import { GridWidget } from "../GridWidget.ts";
import { GridLine } from "../rows/GridLine.ts";
import { drillIntoMember } from "./drillIntoMember.ts";
import { spawnWidgetForCell } from "./spawnWidgetForCell.ts";

const SELECTED_BYS = [
  { drillOrder: 2, keyId: 2, keyName: "Product", dimName: "Department" },
  { drillOrder: 1, keyId: 1, keyName: "Store", dimName: "Region" },
];
const CLICK = { target: null, pageX: 5, pageY: 6 } as unknown as MouseEvent;

/** Creates a grid on a simulated host page. `page` records the calls of the page's functions. */
function start(fields: JsonObject, row: JsonObject, column = "sales") {
  const page = {
    updateWidgetContext: vi.fn(),
    fireOnController: vi.fn(),
    fireEvent: vi.fn(),
    showLinks: vi.fn(() => true),
  };
  const controller = {
    fireEvent: page.fireOnController,
    spawnNavigationLinksDrillMenu: page.showLinks,
  };
  vi.stubGlobal("References", {
    getComponentByWidgetId: () => ({ getController: () => controller }),
  });
  vi.stubGlobal("WidgetUtil", { ...page, getSpawnLocation: () => ({ x: 1, y: 2 }) });
  vi.stubGlobal("GlobalEvents", page);
  vi.stubGlobal("RESOURCES", { IDS_DL_VERSUS: "vs." });
  vi.stubGlobal("SelectedByUtil", { toKeyDimension: ({ keyId }: JsonObject) => ({ keyId }) });
  const { properties, columns = {}, ...others } = fields;
  const widgetRecord = new ViewerRecord({
    id: 7,
    selectedBys: SELECTED_BYS,
    ...others,
    properties: { rowsGroupedBySansDefault: "firstBy", ...(properties as object) },
    swapGrid: {
      records: [row],
      columns: {
        headerTrees: [{ id: column }],
        headerMap: { [column]: { dataIndex: column, ...(columns as object) } },
      },
    },
  });
  const grid = new GridWidget({
    widgetRecord,
    widgetId: 7,
    sendRequest: async () => undefined,
    updateWidget: () => undefined,
    invokeApi: () => undefined,
  });
  const place: GridCell = {
    line: new GridLine(0, row),
    def: makeColumnDef(column, {}),
    isTotal: false,
  };
  return { grid, place, page, widgetRecord };
}

afterEach(() => vi.unstubAllGlobals());

const step = (hostCode: string) => ({ hostCode, description: `Name of ${hostCode}` });
const rowAt = (...codes: string[]) => ({
  rowId: "r",
  hostcode: codes.at(-1),
  path: JSON.stringify(codes.map(step)),
});

test.each([
  ["drilling into a member sends its path", "comparative", rowAt("R-1"), [{ hostCode: "R-1" }]],
  [
    "drilling into a member of the last level sends the path of the level above",
    "comparative",
    rowAt("R-1", "D-1"),
    [{ hostCode: "R-1" }],
  ],
  [
    "drilling into a number of exceptions also sends its row and column",
    "dimensionException",
    rowAt("R-1", "D-1"),
    [{ hostCode: "R-1" }, { hostCode: "D-1", row: "r", column: "sales" }],
  ],
])("%s", (_, type, row, path) => {
  const { grid, place, page, widgetRecord } = start({ type }, row);
  drillIntoMember(grid, place, CLICK);
  const [{ updateParams }] = page.updateWidgetContext.mock.lastCall ?? [{}];
  expect(JSON.parse(updateParams.focusPath)).toMatchObject(path);
  expect(JSON.parse(updateParams.focusPath)).toHaveLength(path.length);
  expect(widgetRecord.get("selectedBys")).toBe(SELECTED_BYS);
});

test("if the widget has no action for cells, a double click performs the action for selections", () => {
  const context = { gridActions: { cell: null, selection: "drill" } };
  const { grid, place, page } = start({ context }, rowAt("R-1"));
  grid.clicks.handleDoubleClick(place, CLICK);
  expect(page.updateWidgetContext).toHaveBeenCalled();
});

test("drilling into a member of the last level opens a menu with the dashboards that are linked to it", () => {
  const widgetContent = { dashboardLinks: [{}], showInDrillPath: true };
  const filters = ["Region", "City"].map((dimName) => ({
    group: "breadcrumb",
    keyName: "Store",
    dimName,
    members: [{ value: dimName }],
  }));
  const row = { ...rowAt("R-1"), leaf: true };
  const { grid, place, page } = start({ properties: { widgetContent }, filters }, row);
  drillIntoMember(grid, place, CLICK);
  expect(page.updateWidgetContext).not.toHaveBeenCalled();
  // Both contain a member of the dimension "Region". The one of the row takes precedence.
  expect(page.showLinks.mock.lastCall?.at(5)).toMatchObject([
    { hostCode: ["R-1"], keyDim: { dimensionName: "Region" } },
    { hostCode: ["City"], keyDim: { dimensionName: "City" } },
  ]);
});

test("the menu with linked dashboards also opens for a member in a column header", () => {
  const widgetContent = { dashboardLinks: [{}], showInDrillPath: true };
  const properties = { widgetContent, rowsGroupedBySansDefault: "measure" };
  const { grid, place, page } = start({ properties, columns: { hostcode: "R-1" } }, {});
  drillIntoMember(grid, place, CLICK);
  expect(page.showLinks.mock.lastCall?.at(5)).toMatchObject([
    { hostCode: ["R-1"], keyDim: { dimensionName: "Region" } },
  ]);
});

test.each([
  [["Jan", "Feb"], "Jan vs. Feb"],
  [["Jan", null], "Jan"],
  [null, "January"],
  [undefined, "January"],
])("a widget that is added for the dates %j starts at %s", (dates, startdate) => {
  const { grid, place, page } = start({ type: "trend", columns: { text: "January", dates } }, {});
  spawnWidgetForCell(grid, place, CLICK);
  expect(page.fireOnController.mock.lastCall?.[2]).toEqual({ x: 1, y: 2, startdate });
});

test("a double click in a scattergram adds a widget with the members of this part", () => {
  const part = { xMin: "1", xMax: "2", yMin: "3", yMax: "4" };
  const { xMin, xMax, ...ofRow } = part;
  const fields = { type: "scattergram", columns: { xMin, xMax } };
  const { grid, place, page } = start(fields, ofRow);
  spawnWidgetForCell(grid, place, CLICK);
  expect(page.fireOnController.mock.lastCall?.[2]).toEqual({
    x: 1,
    y: 2,
    newWidgetType: "comparative",
    isScatterSelectAction: true,
    shouldWidgetOpenInGridMode: true,
    ...part,
  });
});

test("a double click on totals adds no widget", () => {
  const { grid, place, page } = start({ type: "trend", columns: { text: "January" } }, {});
  spawnWidgetForCell(grid, { ...place, isTotal: true }, CLICK);
  expect(page.fireOnController).not.toHaveBeenCalled();
});

test("a double click on a number of exceptions adds a widget that lists them, but not in a widget about a key", () => {
  const fields = { type: "exceptionTimeSeries", columns: { text: "May", seriesId: "x" } };
  const { grid, place, page } = start(fields, { seriesId: "failed" });
  spawnWidgetForCell(grid, place, CLICK);
  expect(page.fireEvent.mock.lastCall?.[1].updateParams).toMatchObject({
    newWidgetType: "dimensionException",
    sourceWidgetId: 7,
    startdate: "May",
    shouldWidgetOpenInGridMode: true,
    exceptionColumnType: "failed",
  });
  const listed = start({ ...fields, context: { keyList: { isListOn: true } } }, {});
  spawnWidgetForCell(listed.grid, listed.place, CLICK);
  expect(listed.page.fireEvent).not.toHaveBeenCalled();
});
