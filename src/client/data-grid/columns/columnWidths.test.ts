import { expect, it } from "vitest";
import { readHeaders } from "../gridData.ts";
import { calculateColumnWidths, type MeasureText } from "./columnWidths.ts";
import { measureByCharacter } from "./createTextMeasurer.ts";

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
    "fits its caption, and the arrow of a grid that is sorted by it",
    { text: "&".repeat(20) },
    [{}],
    140 + 11 + MARGINS,
  ],
  ["fits a total", {}, [{ sales: LONG, rowId: "total" }], 140 + MARGINS],
  [
    "has room for the sign behind a marked value",
    {},
    [{ sales: LONG, sales_color: "red", sales_styleWidth: 20 }],
    140 + MARGINS,
  ],
  [
    "has room for the client's own sign if the server names no width",
    {},
    [{ sales: LONG, sales_color: "red" }],
    135 + MARGINS,
  ],
  ["has none without a mark", {}, [{ sales: LONG, sales_styleWidth: 20 }], 120 + MARGINS],
  [
    "has room for arrows if a member can be expanded",
    { dataIndex: "member" },
    [{ member: LONG, groupBy: 1, leaf: false }],
    140 + 14 + MARGINS,
  ],
  [
    "has it where the server leaves the first level out",
    { dataIndex: "member" },
    [{ member: LONG, leaf: false }],
    140 + 14 + MARGINS,
  ],
  [
    "has room for the indent of names below others",
    { dataIndex: "member_2", groupBy: 2 },
    [{ member_2: LONG, groupBy: 2, leaf: true, parentHostCode: "G" }],
    120 + 14 + MARGINS,
  ],
  [
    "has none for members of other levels, or without others below them",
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
])("columns are wide enough for the caption %s above them", (text, width) => {
  const columns = readHeaders([{ id: "dates", text, children: [{ dataIndex: "sales" }] }]);
  expect(calculateColumnWidths(columns, [], measure).get("sales")?.width).toBe(width);
});

it("a caption gets no more room than it may have, however long it is, but a figure does", () => {
  const caption = { text: "Sales of the whole group" };
  const group = { id: "dates", text: "Year to date ".repeat(9000), children: [{ dataIndex: "b" }] };
  const columns = readHeaders([
    { dataIndex: "a", ...caption },
    group,
    { dataIndex: "c", ...caption },
  ]);
  const widths = calculateColumnWidths(columns, [{ c: LONG }], measure, { mostForCaption: 100 });
  expect([...widths.values()].map(({ width }) => width)).toEqual([100, 100, 120 + MARGINS]);
});

it("finds the values of records whose fields stand in another order", () => {
  const columns = readHeaders([{ dataIndex: "a" }, { dataIndex: "b" }]);
  const records = [{ a: "1", b: "1" }, { b: LONG, a: "1" }, { b: "1" }, { a: "x".repeat(10) }];
  const widths = calculateColumnWidths(columns, records, measure);
  expect([...widths.values()].map(({ width }) => width)).toEqual([60 + MARGINS, 120 + MARGINS]);
});

it("looks at all rows for the columns within reach, and at the first ones for others", () => {
  const columns = readHeaders([{ dataIndex: "a" }, { dataIndex: "b" }, { dataIndex: "c" }]);
  const row = (text: string) => ({ a: text, b: text, c: text });
  const records = [row("x".repeat(15)), ...Array.from({ length: 200 }, () => row("1")), row(LONG)];
  const widths = calculateColumnWidths(columns, records, measure, { reach: 120 });
  expect([...widths.values()].map(({ width }) => width - MARGINS)).toEqual([120, 120, 90]);
});

it("adds up characters of any script", () => {
  const asked: string[] = [];
  const measureText = measureByCharacter((text) => {
    asked.push(text);
    return text === "店" ? 12 : 6;
  });
  expect(measureText("a店a店")).toBe(36);
  expect(asked.filter((text) => text === "店")).toHaveLength(1);
});
