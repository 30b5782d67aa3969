import { afterEach, expect, test, vi } from "vitest";
import { startGridPage } from "../grid/gridFixture.ts";
import { GridPrecision } from "./precision/GridPrecision.ts";
import { TemporalOverride } from "./time-frames/TemporalOverride.ts";

afterEach(() => vi.unstubAllGlobals());

type Target = ConstructorParameters<typeof TemporalOverride>[0];

const DIALOGS = {
  async precision(target: Target) {
    const dialog = new GridPrecision({ ...target, cachedValue: 0 });
    dialog.choose(3);
    return dialog.save();
  },
  async "time frames"(target: Target) {
    const dialog = new TemporalOverride(target);
    await dialog.exchange.load();
    const other = dialog.options.at(-1);
    if (other) dialog.chooseLast(other);
    return dialog.save();
  },
};

test.each(Object.entries(DIALOGS))(
  "whoever gives up %s that the server has saved without a word sees them in the grid",
  async (_, save) => {
    const { grid, record, server, sid } = await startGridPage(
      "Several Dates",
      "Regions, at Three Times",
    );
    const read = () => grid.rows.lines.map(({ row }) => row?.change_1);
    const before = read();
    const target = { widgetId: Number(record.get("id")), dashboardSid: sid, dataIndex: "change_1" };
    for (const path of ["widgets/setoverrides", "widget/*/param"]) {
      server.fail(`viewer/api/${path}`, { status: 504, isDone: true });
    }
    expect(await save(target)).toBe(false);
    await vi.waitFor(() => expect(read()).not.toEqual(before));
  },
);

test("a member stays ticked when an answer to a dialog comes later that was made before", async () => {
  const { grid, record, server, sid, apply } = await startGridPage(
    "Several Dates",
    "Regions, at Three Times",
  );
  vi.stubGlobal("EmbeddedViewApi", { handleWidgetResponse: apply });
  const target = { widgetId: Number(record.get("id")), dashboardSid: sid, dataIndex: "change_1" };
  const [line] = grid.rows.lines;
  if (!line) throw new Error("There are no rows.");
  server.delay("viewer/api/widget/*/param", 300, 1);
  const saving = DIALOGS.precision(target);
  grid.actions.onCheck(line, true, false);
  expect(await saving).toBe(true);
  await vi.waitFor(() => expect(grid.isResting).toBe(true));
  expect(grid.findLine(line.key)?.isChecked).toBe(true);
});
