import { afterEach, expect, test, vi } from "vitest";
import { startGridPage } from "../grid/gridFixture.ts";
import { GridPrecision } from "./precision/GridPrecision.ts";
import { MultiSort } from "./sort/MultiSort.ts";
import { TemporalOverride } from "./time-frames/TemporalOverride.ts";

afterEach(() => vi.unstubAllGlobals());

type Target = ConstructorParameters<typeof TemporalOverride>[0];

const DIALOGS = {
  async precision(target: Target) {
    const dialog = new GridPrecision({ ...target, cachedValue: 0 });
    dialog.setPrecision(3);
    return dialog.save();
  },
  async "time frames"(target: Target) {
    const dialog = new TemporalOverride(target);
    await dialog.exchange.load();
    const other = dialog.options.at(-1);
    if (other) dialog.selectPreviousTimeFrame(other);
    return dialog.save();
  },
  async "an order by two columns"({ widgetId, dashboardSid }: Target) {
    const sorts = ["member", "change_1"].map((id) => ({ id, dataIndex: id, isUserSet: true }));
    const dialog = new MultiSort({ sortInfo: { sorts } });
    return dialog.saveSorts(widgetId, dashboardSid);
  },
};

/**
 * Opens a grid with columns that compare dates. `target` is one of these columns, in the form in which the
 * dialogs get it.
 */
async function startRegions() {
  const page = await startGridPage("Several Dates", "Regions, at Three Times");
  const widgetId = Number(page.record.get("id"));
  return { ...page, target: { widgetId, dashboardSid: page.sid, dataIndex: "change_1" } };
}

test.each(Object.entries(DIALOGS))(
  "if the answer to a dialog is lost, the grid still shows the saved change: %s",
  async (_, save) => {
    const { grid, server, target } = await startRegions();
    const read = () => grid.rows.lines.map(({ row }) => row?.change_1);
    const before = read();
    for (const path of ["widgets/setoverrides", "widget/*/param", "dashboards/*/widgets/*/sorts"]) {
      server.fail(`viewer/api/${path}`, { status: 504, isDone: true });
    }
    expect(await save(target)).toBe(false);
    await vi.waitFor(() => expect(read()).not.toEqual(before));
  },
);

test("a member stays checked if a dialog that was saved before gets its answer later", async () => {
  const { grid, server, target, apply } = await startRegions();
  vi.stubGlobal("EmbeddedViewApi", { handleWidgetResponse: apply });
  const [line] = grid.rows.lines;
  if (!line) throw new Error("There are no rows.");
  server.delay("viewer/api/widget/*/param", 300, 1);
  const saving = DIALOGS.precision(target);
  grid.checkedMembers.check(line, true, false);
  expect(await saving).toBe(true);
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  expect(grid.findLine(line.key)?.isChecked).toBe(true);
});

test("changes that the user makes in the grid while a dialog is being saved are kept, as are those of the dialog", async () => {
  const { grid, server, target, apply } = await startRegions();
  vi.stubGlobal("EmbeddedViewApi", { handleWidgetResponse: apply });
  const during = async (dialog: keyof typeof DIALOGS, act: () => void) => {
    const saving = DIALOGS[dialog](target);
    act();
    expect(await saving).toBe(true);
    await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  };
  for (const path of ["widget/*/param", "dashboards/*/widgets/*/sorts"]) {
    server.delay(`viewer/api/${path}`, 300, 1);
  }
  const column = grid.columns.shownColumns.at(-1);
  await during("precision", () => column && grid.toggleSort(column.def));
  expect(grid.sort?.colId).toBe(column?.def.colId);
  const [line] = grid.rows.lines;
  await during(
    "an order by two columns",
    () => line && grid.checkedMembers.check(line, true, false),
  );
  expect(grid.findLine(line?.key ?? "")?.isChecked).toBe(true);
  expect(grid.state.gridData.sortInfo?.sorts).toHaveLength(2);
});

test("checking a member on a later page while a dialog is being saved doesn't leave that page", async () => {
  const { grid, record, server, sid, apply } = await startGridPage(
    "Grids on Large Screens",
    "Customers in Pages",
  );
  vi.stubGlobal("EmbeddedViewApi", { handleWidgetResponse: apply });
  await grid.rowLoader.loadPage(2);
  const [line] = grid.rows.lines;
  const [, column] = grid.columns.shownColumns;
  if (!line || !column) throw new Error("There are no rows.");
  const target = { widgetId: Number(record.get("id")), dashboardSid: sid };
  server.delay("viewer/api/widget/*/param", 300, 1);
  const saving = DIALOGS.precision({ ...target, dataIndex: column.def.colId });
  grid.checkedMembers.check(line, true, false);
  expect(await saving).toBe(true);
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  expect(grid.findLine(line.key)?.isChecked).toBe(true);
});
