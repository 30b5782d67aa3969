import { expect, test } from "vitest";
import { toDay } from "../../company/calendar.ts";
import { makeCompany } from "../../company/company.ts";
import { MEASURES } from "../../company/measures.ts";
import { calculateMeasure, queryFigures } from "../../company/query.ts";
import type { DataWidget } from "../../widgets/definition.ts";
import { makeColumns } from "../../widgets/grids/columns.ts";
import { listMembersWithFigures, makeWidgetView } from "../../widgets/WidgetView.ts";
import { addColumns } from "./addedColumns.ts";
import { addSparklines } from "./sparklines.ts";

const company = makeCompany();
const { region, department } = company.dimensions;
const BENELUX = "R-2";
const base = { id: 1, title: "Departments", measures: ["sales"], by: ["department"] } as const;
const stretches: DataWidget = { ...base, type: "comparative", isCompared: true };
const months: DataWidget = { ...base, type: "comparative", unit: "month" };
const regions: DataWidget = { ...base, type: "crosstab", crossBy: "region" };

/** Returns the sales of each department, in one region or in all of them. */
function readSales(first: string, last: string, hostCode?: string): readonly number[] {
  const filters = hostCode ? [{ dimension: region, hostCodes: [hostCode] }] : [];
  const periods = [{ first: toDay(first), last: toDay(last) }];
  const query = { measures: [MEASURES.sales], by: [department], periods, filters };
  return queryFigures(company, query).map((row) => calculateMeasure(row, MEASURES.sales));
}

const NOW = ["2026-01-01", "2026-12-20"] as const;
const BEFORE = ["2025-01-01", "2025-12-20"] as const;
const inBenelux = readSales(...NOW, BENELUX);
const inBeneluxBefore = readSales(...BEFORE, BENELUX);
const growth = inBenelux.map((sales, index) => sales - (inBeneluxBefore[index] ?? 0));

function look(widget: DataWidget) {
  const view = makeWidgetView(
    { ...widget, dates: "yearToDate" },
    {},
    { company, features: {}, filters: [] },
  );
  return { view, columns: makeColumns(view) };
}

test.each([
  ["a region", regions, `${BENELUX}_1`, "measureLast", inBeneluxBefore],
  ["a region", regions, `${BENELUX}_1`, "average", inBenelux.map((sales) => sales / 12)],
  ["a region", regions, `${BENELUX}_1`, "delta", growth],
  ["a month", months, "period0_1", "measureLast", readSales("2025-01-01", "2025-01-31")],
  ["last year", stretches, "last_1", "average", readSales(...BEFORE).map((sales) => sales / 12)],
  ["last year", stretches, "last_1", "measureThis", readSales(...NOW)],
])("what is made from a column of %s is about that: %#", (_, widget, dataIndex, kind, expected) => {
  const { view, columns } = look(widget);
  const { periods, groups } = addColumns(columns, view, { added: [{ kind, dataIndex }] });
  const added = groups
    .flatMap((group) => group.columns)
    .find((column) => column.dataIndex === `${kind}_${dataIndex}`);
  const figures = listMembersWithFigures(view, department, periods).map(
    ({ row }) => added?.read(row) ?? 0,
  );
  expect(figures).toHaveLength(expected.length);
  for (const [index, figure] of figures.entries())
    expect(figure).toBeCloseTo(expected[index] ?? 0, 0);
});

test("a trend is drawn from the figures of its own column", () => {
  const { view, columns } = look(regions);
  const sparklines = { [`${BENELUX}_1`]: { resolution: 3 } };
  const { periods } = addSparklines(columns, view, { sparklines });
  const drawn = periods.slice(columns.periods.length);
  expect(drawn).toHaveLength(12);
  const [row] = queryFigures(company, { measures: [MEASURES.sales], periods: drawn });
  const sum = drawn.reduce(
    (all, _, index) => all + calculateMeasure(row ?? new Float64Array(), MEASURES.sales, index),
    0,
  );
  expect(sum).toBeCloseTo(
    inBenelux.reduce((all, sales) => all + sales, 0),
    0,
  );
});
