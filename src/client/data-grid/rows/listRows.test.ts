import { expect, it } from "vitest";
import { readGridData } from "../gridData.ts";
import { listVisibleRows } from "./listRows.ts";

const SUMMARIES = ["total", "average", "totalpercent", "netcumulative", "participation"];
const rowTotals = SUMMARIES.map((rowId) => ({ rowId }));
const regular = { records: [{ rowId: "R-1" }], rowTotals };
const swapped = { ...regular, rows: { renderHeaders: true, headerTrees: [] } };

it.each([
  ["totals, averages and percentages by default", regular, {}, SUMMARIES.slice(0, 3)],
  ["only averages if totals are hidden", regular, { hideGridTotals: true }, ["average"]],
  [
    "only totals and percentages if averages are hidden",
    regular,
    { hideGridAverages: true },
    ["total", "totalpercent"],
  ],
  [
    "all if the widget shows any summary",
    regular,
    { hideGridTotals: true, displayAnyGridSummaryRow: true },
    SUMMARIES,
  ],
  [
    "the default ones if only totals of columns are hidden",
    regular,
    { hideGridSecondaryTotals: true },
    SUMMARIES.slice(0, 3),
  ],
  [
    "in a swapped grid, only averages with `hideGridSecondaryTotals`",
    swapped,
    { hideGridSecondaryTotals: true },
    ["average"],
  ],
  [
    "in a swapped grid, the default ones with `hideGridTotals`",
    swapped,
    { hideGridTotals: true },
    SUMMARIES.slice(0, 3),
  ],
])("shows summary rows: %s", (_, given, properties, expected) => {
  const { main } = listVisibleRows(readGridData(given), properties, true);
  expect(main.map(({ rowId }) => rowId)).toEqual(["R-1", ...expected]);
});

it("adds summaries to the pinned rows, too, but only if the server sends them separately", () => {
  const data = readGridData({ ...regular, pinnedData: { records: [{ rowId: "R-2" }], rowTotals } });
  const properties = { displayAnyGridSummaryRow: true };
  expect(listVisibleRows(data, properties, true).main).toHaveLength(6);
  expect(listVisibleRows(data, properties, true).pinned).toHaveLength(6);
  expect(listVisibleRows(data, properties, false).main).toEqual([{ rowId: "R-1" }]);
});
