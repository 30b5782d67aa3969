import { expect, it } from "vitest";
import { readGridData } from "../gridData.ts";
import { listRows } from "./listRows.ts";

const SUMMARIES = ["total", "average", "totalpercent", "netcumulative", "participation"];
const rowTotals = SUMMARIES.map((rowId) => ({ rowId }));
const regular = { records: [{ rowId: "R-1" }], rowTotals };
const swapped = { ...regular, rows: { renderHeaders: true, headerTrees: [] } };

it.each([
  ["sums and averages by default", regular, {}, SUMMARIES.slice(0, 3)],
  ["no totals, percentages included", regular, { hideGridTotals: true }, ["average"]],
  ["no averages", regular, { hideGridAverages: true }, ["total", "totalpercent"]],
  [
    "all if the widget shows any summary",
    regular,
    { hideGridTotals: true, displayAnyGridSummaryRow: true },
    SUMMARIES,
  ],
  ["not what hides columns", regular, { hideGridSecondaryTotals: true }, SUMMARIES.slice(0, 3)],
  ["in a swapped grid the reverse", swapped, { hideGridSecondaryTotals: true }, ["average"]],
  ["in a swapped grid the reverse", swapped, { hideGridTotals: true }, SUMMARIES.slice(0, 3)],
])("adds summary rows: %s", (_, given, properties, expected) => {
  const { main } = listRows(readGridData(given), properties, true);
  expect(main.map(({ rowId }) => rowId)).toEqual(["R-1", ...expected]);
});

it("adds them to pinned rows, too, but none that the server has put among the rows", () => {
  const data = readGridData({ ...regular, pinnedData: { records: [{ rowId: "R-2" }], rowTotals } });
  const properties = { displayAnyGridSummaryRow: true };
  expect(listRows(data, properties, true).main).toHaveLength(6);
  expect(listRows(data, properties, true).pinned).toHaveLength(6);
  expect(listRows(data, properties, false).main).toEqual([{ rowId: "R-1" }]);
});
