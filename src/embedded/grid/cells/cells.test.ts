import { expect, onTestFinished, test, vi } from "vitest";
import { makeColumnDef } from "../columns/buildGridColumnDefs.ts";
import { isValidFigureText, parseChangedFigure, startEdit } from "../entering/numericEdit.ts";
import { GridLine } from "../rows/GridLine.ts";
import type { HeaderInfo, ServerRow } from "../state/serverGrid.ts";
import { describeWidgetCell } from "./describeWidgetCell.ts";
import {
  buildPointLabels,
  buildSparklineStyle,
  findNearestPoint,
  formatPoint,
  makeSparklinePath,
  readSparklinePoints,
} from "./sparklines.ts";

const surroundings = {
  rowHeaders: { headerMap: { total: { headerSubType: "totalData" } } },
  canOpen: () => false,
};

function describe(row: ServerRow, header: HeaderInfo = {}) {
  const def = makeColumnDef("sales", header);
  const column = { def, left: 0, width: 70, className: "" };
  return describeWidgetCell(new GridLine(0, row), column, surroundings);
}

test.each([
  ["the one from the server", { rowId: "1", sales_inlineStyle: "color:red" }, {}, "color:red;"],
  ["the colour of the column", { rowId: "1" }, { color: "#123" }, "color:#123;"],
  ["empty for totals", { rowId: "total", sales_inlineStyle: "color:red" }, {}, ""],
  [
    "the one from the server for totals with highlighting",
    { rowId: "total", sales_inlineStyle: "color:red" },
    { coloredRanges: { highlightTotalsAndAveragesCells: true } },
    "color:red;",
  ],
  [
    "empty if it would load an image",
    { sales_inlineStyle: "background:url(//spy.test/a)" },
    {},
    "",
  ],
  [
    "the colour of the column, without the image beside it",
    {},
    { color: "red;background:url(//spy.test/a)" },
    "color:red;",
  ],
])("the style of a cell is %s", (_, row, header, style) => {
  expect(describe(row, header)?.style).toBe(style);
});

test("a name with several lines is shown in one line", () => {
  expect(describe({ sales: "  Müller GmbH\r\nBremen" })?.text).toBe("  Müller GmbH Bremen");
});

test.each([
  ["a digit replaces the figure in the cell", "5", "5"],
  ["a digit of an Arabic keyboard replaces the figure, too", "٥", "٥"],
  ["F2 opens the figure for a correction", "F2", "1234.5"],
  ["Backspace deletes the figure", "Backspace", ""],
  ["a letter doesn't begin a figure", "x", undefined],
  ["a minus sign doesn't begin a figure", "-", undefined],
])("%s", (_, key, text) => {
  expect(startEdit("1,234.5", ".", key)?.text).toBe(text);
});

test.each([
  ["7", "7", undefined],
  ["7", "1", 7],
  ["7", undefined, 7],
  ["1234", "1,234", undefined],
  ["", "5", undefined],
  ["-", "5", undefined],
  ["-2.5", "5", -2.5],
])("entering %j in a cell that contains %j returns %s", (text, before, value) => {
  expect(parseChangedFigure(text, before, ".")).toBe(value);
});

/** Returns the figure that is saved, or "refused" if the text is unclear. */
function edit(text: string, shown: unknown, decimalSign: string) {
  return isValidFigureText(text, shown, decimalSign)
    ? parseChangedFigure(text, shown, decimalSign)
    : "refused";
}

test.each([
  ["0.125", 0.125, "refused"],
  ["0,500", "refused", 0.5],
  ["1.5", 1.5, "refused"],
  ["0,5", "refused", 0.5],
  ["1.234", 1.234, 1234],
  ["1.234,5", "refused", 1234.5],
  ["1,234,567", 1234567, "refused"],
  ["1 234", 1234, 1234],
  ["12 34", "refused", "refused"],
  ["(12)", -12, -12],
  ["−3", -3, -3],
  ["\u061c-١٢٫٥", -12.5, -12.5],
  ["۱٬۲۳۴", 1234, 1234],
  ["१२", 12, 12],
  ["12-", "refused", "refused"],
  ["12 %", "refused", "refused"],
  ["€5", "refused", "refused"],
  ["1e3", "refused", "refused"],
  ["", undefined, undefined],
])(
  "the text %j is %s with a decimal point, and %s with a decimal comma",
  (text, withPoint, withComma) => {
    expect(edit(text, "7", ".")).toBe(withPoint);
    expect(edit(text, "7", ",")).toBe(withComma);
  },
);

test.each([
  ["(€1,234.50)", ".", "-1234.50"],
  ["−1.234,5 %", ",", "-1234,5"],
  ["-$12", ".", "-12"],
  ["Rs.500", ".", "500"],
  [-0.125, ",", "-0,125"],
  ["n/a", ".", ""],
])(
  "an edit of %s begins with the figure and its sign, but without its unit",
  (shown, decimalSign, text) => {
    expect(startEdit(shown, decimalSign)?.text).toBe(text);
    expect(parseChangedFigure(text, shown, decimalSign)).toBeUndefined();
  },
);

test("the user may type the unit that the cell contains", () => {
  expect([edit("12 %", "11 %", "."), edit("€5", "(€4)", ",")]).toEqual([12, 5]);
});

test("in a small area chart, each part between two gaps starts and ends at zero", () => {
  const points = [Number.NaN, 10, 5, Number.NaN, 10].map((value, at) => ({ name: `${at}`, value }));
  const options = { sparklineSeriesType: "area" };
  const path = makeSparklinePath({ points, width: 66, options });
  const stretches = path.split("z").filter(Boolean);
  const pointsOf = (stretch: string) => stretch.match(/[\d.]+(?: [\d.]+)?/g) ?? [];
  expect(stretches).toHaveLength(2);
  for (const stretch of stretches) {
    const [foot = "", first = "", ...others] = pointsOf(stretch);
    // The outline rises vertically from zero to the first point, and falls vertically from the last.
    expect(foot.split(" ")[0]).toBe(first.split(" ")[0]);
    expect(others.at(-1)).toBe(foot.split(" ")[1]);
  }
});

test.each(["area", "column"])(
  "in a small chart with only zeros, these are drawn as low as in other charts: %s",
  (type) => {
    const draw = (...values: number[]) => {
      const points = values.map((value) => ({ name: "", value }));
      return makeSparklinePath({ points, width: 66, options: { sparklineSeriesType: type } });
    };
    const footOf = (path: string) => /^M[\d.]+ ([\d.]+)/.exec(path)?.[1];
    expect(footOf(draw(0, 0))).toBe(footOf(draw(0, 5)));
  },
);

test.each(["null", '""'])(
  "a small chart leaves a gap for the value %s, finds the nearest point, and ignores invalid data",
  (none) => {
    expect(readSparklinePoints("{no")).toBeUndefined();
    const points = readSparklinePoints(`[["Jan",0],["Feb",${none}],["Mar","10"],["Apr",5]]`) ?? [];
    const sparkline = { points, width: 66, options: {} };
    expect(makeSparklinePath(sparkline).match(/M/g)).toHaveLength(2);
    expect(findNearestPoint(sparkline, 44, 9)?.point).toEqual({ name: "Mar", value: 10 });
    expect(findNearestPoint(sparkline, 24, 9)).toBeUndefined();
    const labelOptions = { labelFormatter: "{name}: {value}" };
    expect(formatPoint({ name: "Costs in US$'000", value: 5 }, { labelOptions })).toBe(
      "Costs in US$'000: 5",
    );
    expect(buildSparklineStyle({ strokeColor: "url(//spy.test/a.svg#b)" })).not.toContain("url");
  },
);

test.each([
  ["the only one", [5], 1],
  ["followed by a gap", [5, Number.NaN, 3, 4], 2],
])("a small line chart also shows a value that is %s", (_, values, strokes) => {
  const points = values.map((value) => ({ name: "", value }));
  const pieces = makeSparklinePath({ points, width: 66, options: {} }).split("M").filter(Boolean);
  // A move command alone draws nothing.
  expect(pieces.filter((piece) => /[a-z]/i.test(piece))).toHaveLength(strokes);
});

test.each([
  [".", "1.234"],
  [",", "1,234"],
])("numbers in cells and small charts have the decimal sign of the page: %s", (separator, text) => {
  vi.stubGlobal("RESOURCES", { NUMBER_DECIMAL_SEPARATOR: separator });
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(describe({ sales: 1.234 })?.text).toBe(text);
  expect(formatPoint({ name: "Jan", value: 1.234 }, {})).toBe(`Jan: ${text}`);
  const labelOptions = { labelFormatter: "{value} kg" };
  expect(formatPoint({ name: "Jan", value: 1.234 }, { labelOptions })).toBe(`${text} kg`);
});

test("a small chart is redrawn when its type changes, even if its data is the same", () => {
  const row = { sales: '[["Jan",1],["Feb",2]]' };
  const draw = (sparklineSeriesType: string) =>
    describe(row, { hasSparkChart: true, sparkLineOptions: { sparklineSeriesType } })?.sparkline;
  const types = ["line", "column"].map((type) => draw(type)?.options.sparklineSeriesType);
  expect(types).toEqual(["line", "column"]);
});

test.each(["line", "bar"])(
  "the labels of a small chart don't overlap, or end outside of the cell: %s",
  (type) => {
    const points = Array.from({ length: 12 }, (_, month) => ({
      name: `Month ${month}`,
      value: 100,
    }));
    const options = { sparklineSeriesType: type, labelOptions: { enabled: true } };
    const labels = buildPointLabels({ points, width: 160, options });
    expect(labels.length).toBeGreaterThan(1);
    const LETTER_PX = 4;
    for (const [index, { text, left, top }] of labels.entries()) {
      expect(text).toBe("100");
      expect(left + (text.length * LETTER_PX) / 2).toBeLessThanOrEqual(160);
      const before = labels[index - 1];
      const isApart =
        !before || left - before.left > text.length * LETTER_PX || top - before.top >= 7;
      expect(isApart).toBe(true);
    }
  },
);
