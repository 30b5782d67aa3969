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
  const rules = { hasSeparateTotals: true, showsAllSummaries: false };
  const { main } = listRows(readGridData(given), properties, rules);
  expect(main.map(({ rowId }) => rowId)).toEqual(["R-1", ...expected]);
});

it("keeps every summary if the server wants it so, and adds none that it has put among the rows", () => {
  const data = readGridData({ ...regular, pinnedData: { records: [{ rowId: "R-2" }], rowTotals } });
  const properties = { hideGridTotals: true };
  const rules = { hasSeparateTotals: true, showsAllSummaries: true };
  expect(listRows(data, properties, rules).main).toHaveLength(6);
  expect(listRows(data, properties, rules).pinned).toHaveLength(6);
  const old = { hasSeparateTotals: false, showsAllSummaries: false };
  expect(listRows(data, properties, old).main).toEqual([{ rowId: "R-1" }]);
});
