import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openGrid } from "../host/viewerFixture.ts";
import { ExceptionColumns } from "./ExceptionColumns.ts";

afterEach(() => vi.unstubAllGlobals());

async function open() {
  const page = await openGrid("Exceptions", "The Same in Figures", DATA_SET.strict);
  const state = new ExceptionColumns(page.sid, page.widgetId);
  const errors: unknown[] = [];
  const shown: { swapGrid: { columns: { leafHeaders: string[] } } }[] = [];
  vi.stubGlobal("MessageBox", { error: (text: unknown) => errors.push(text) });
  vi.stubGlobal("WidgetUtil", { updateWidgetWithContext: (answer: never) => shown.push(answer) });
  await state.exchange.load();
  const check = (...ids: string[]) =>
    state.setSelectedColumns(state.columns.filter(({ id }) => ids.includes(id)));
  return { ...page, state, errors, shown, check };
}

const ALL = ["de_totals", "de_passed", "de_percentpassed", "de_failed", "de_percentfailed"];

test("saving sends only the changed columns, and the widget then shows the result", async () => {
  const { server, state, shown, check } = await open();
  expect(state.columns.map(({ id }) => id)).toEqual(ALL);
  check(...ALL.slice(1));
  check(...ALL);
  expect(state.changedColumns).toEqual([]);
  check("de_totals", "de_percentfailed");
  await state.save();
  expect(JSON.parse(server.requests.at(-1)?.fields.updatedColumnIndices ?? "")).toEqual(
    ["de_passed", "de_percentpassed", "de_failed"].map((id) => ({ id, newState: false })),
  );
  expect(shown[0]?.swapGrid.columns.leafHeaders).toEqual([
    "member",
    "de_totals",
    "de_percentfailed",
  ]);
});

test("if the page keeps the dialog open, the user can revert a saved change", async () => {
  const { state, shown, check } = await open();
  check("de_totals");
  await state.save();
  expect(state.changedColumns).toEqual([]);
  check(...ALL);
  await state.save();
  expect(shown.at(-1)?.swapGrid.columns.leafHeaders).toEqual(["member", ...ALL]);
});

test("if the server refuses a change, the page shows the reason, because the dialog is closed", async () => {
  const { errors, shown, state, check } = await open();
  check();
  await state.save();
  expect(errors).toEqual(["A widget needs at least one column."]);
  expect(shown).toEqual([]);
  expect(state.changedColumns).toHaveLength(ALL.length);
});

test("a column whose state is null counts as hidden, and can be shown", async () => {
  vi.stubGlobal("fetch", async () => Response.json({ de_totals: true, de_passed: null }));
  const state = new ExceptionColumns("7", 1);
  await state.exchange.load();
  expect(state.columns.map(({ checked }) => checked)).toEqual([true, false]);
  state.setSelectedColumns(state.columns);
  expect(state.changedColumns).toMatchObject([{ id: "de_passed", checked: true }]);
});
