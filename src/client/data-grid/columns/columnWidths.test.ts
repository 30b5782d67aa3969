import { expect, it } from "vitest";
import { readHeaders } from "../gridData.ts";
import { calculateColumnWidths, type MeasureText } from "./columnWidths.ts";
import { createCharacterMeasurer } from "./createTextMeasurer.ts";

/** Each character is 6 px wide, or 7 px in bold text. */
const measure: MeasureText = (text, weight) => (weight === "strong" ? 7 : 6) * text.length;
const MARGINS = 16;

function widthOf(header: object, records: readonly object[]): number | undefined {
  const columns = readHeaders([{ dataIndex: "sales", text: "Sales", ...header }]);
  return calculateColumnWidths(
    columns,
    records.map((row) => ({ ...row })),
    measure,
  )
    .values()
    .next().value?.width;
}

const LONG = "x".repeat(20);

it.each([
  ["is never narrower than 75 px", {}, [{ sales: "1" }], 75],
  ["fits its longest value", {}, [{ sales: "1" }, { sales: LONG }], 120 + MARGINS],
  [
    "fits its header, with the arrow of the sort order",
    { text: "&".repeat(20) },
    [{}],
    140 + 11 + MARGINS,
  ],
  ["fits a total, which is bold", {}, [{ sales: LONG, rowId: "total" }], 140 + MARGINS],
  [
    "has room for the icon after a marked value",
    {},
    [{ sales: LONG, sales_color: "red", sales_styleWidth: 20 }],
    140 + MARGINS,
  ],
  [
    "has room for the default icon if the server sends no width for it",
    {},
    [{ sales: LONG, sales_color: "red" }],
    135 + MARGINS,
  ],
  [
    "has no room for icons if no value is marked",
    {},
    [{ sales: LONG, sales_styleWidth: 20 }],
    120 + MARGINS,
  ],
  [
    "has room for the arrow of a member that can be expanded",
    { dataIndex: "member" },
    [{ member: LONG, groupBy: 1, leaf: false }],
    140 + 14 + MARGINS,
  ],
  [
    "has room for the arrow if the server doesn't send the level of the row",
    { dataIndex: "member" },
    [{ member: LONG, leaf: false }],
    140 + 14 + MARGINS,
  ],
  [
    "has room for the indent of names below an expanded member",
    { dataIndex: "member_2", groupBy: 2 },
    [{ member_2: LONG, groupBy: 2, leaf: true, parentHostCode: "G" }],
    120 + 14 + MARGINS,
  ],
  [
    "has no room for arrows if only members of other levels can be expanded",
    { dataIndex: "member" },
    [
      { member: LONG, groupBy: 1, leaf: true },
      { member: "x", groupBy: 2, leaf: false },
    ],
    120 + MARGINS,
  ],
])("a column %s", (_, header, records, width) => {
  expect(widthOf(header, records)).toBe(width);
});

it.each([
  ["short", 75],
  ["31 Dec 2026 - 6 Jan 2027", 84 + MARGINS],
  ["unbroken".repeat(3), 168 + MARGINS],
])('columns are wide enough for the header of their group: "%s"', (text, width) => {
  const columns = readHeaders([{ id: "dates", text, children: [{ dataIndex: "sales" }] }]);
  expect(calculateColumnWidths(columns, [], measure).get("sales")?.width).toBe(width);
});

it("a long header can't widen a column beyond the maximum, but a long figure can", () => {
  const caption = { text: "Sales of the whole group" };
  const group = { id: "dates", text: "Year to date ".repeat(9000), children: [{ dataIndex: "b" }] };
  const columns = readHeaders([
    { dataIndex: "a", ...caption },
    group,
    { dataIndex: "c", ...caption },
  ]);
  const widths = calculateColumnWidths(columns, [{ c: LONG }], measure, { maxHeaderWidth: 100 });
  expect([...widths.values()].map(({ width }) => width)).toEqual([100, 100, 120 + MARGINS]);
});

it("finds the longest value if the fields of some records have another order", () => {
  const columns = readHeaders([{ dataIndex: "a" }, { dataIndex: "b" }]);
  const records = [{ a: "1", b: "1" }, { b: LONG, a: "1" }, { b: "1" }, { a: "x".repeat(10) }];
  const widths = calculateColumnWidths(columns, records, measure);
  expect([...widths.values()].map(({ width }) => width)).toEqual([60 + MARGINS, 120 + MARGINS]);
});

it("measures all rows of the first columns, but only the first rows of columns further right", () => {
  const columns = readHeaders([{ dataIndex: "a" }, { dataIndex: "b" }, { dataIndex: "c" }]);
  const row = (text: string) => ({ a: text, b: text, c: text });
  const records = [row("x".repeat(15)), ...Array.from({ length: 200 }, () => row("1")), row(LONG)];
  const widths = calculateColumnWidths(columns, records, measure, { fullyMeasuredWidth: 120 });
  expect([...widths.values()].map(({ width }) => width - MARGINS)).toEqual([120, 120, 90]);
});

it("measures each character only once, in any script", () => {
  const measuredTexts: string[] = [];
  const measureText = createCharacterMeasurer((text) => {
    measuredTexts.push(text);
    return text === "店" ? 12 : 6;
  });
  expect(measureText("a店a店")).toBe(36);
  expect(measuredTexts.filter((text) => text === "店")).toHaveLength(1);
});
