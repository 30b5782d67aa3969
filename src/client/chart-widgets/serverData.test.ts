import { expect, test } from "vitest";
import { composeChart } from "../../shared/charts/composeChart.ts";
import { isObject } from "../../shared/core/json.ts";
import { loadTexts } from "../../shared/text/texts.ts";
import { createSampleHost } from "../widgets/createSampleHost.ts";
import { Widget } from "../widgets/Widget.ts";
import { ChartContent } from "./ChartContent.ts";
import { chartWidgets } from "./chartFixture.ts";
import { readFocusedMemberIndex } from "./readWidgetChart.ts";

const texts = await loadTexts("english");
const kinds = Object.entries(chartWidgets);

/**
 * Returns everything that users see and hear of a chart, and what taps on its second member or date report.
 */
function look(widget: object) {
  const host = createSampleHost(texts);
  const content = new ChartContent(new Widget({ id: 7, ...widget }), host);
  content.resize(500, 300);
  const taps: unknown[] = [];
  host.events.on("membertap", (_, member) => taps.push(member));
  for (const target of [{ kind: "point", series: 0 }, { kind: "member" }] as const)
    content.handleTap({ ...target, index: 1, x: 0, y: 0 }, { x: 0, y: 0 });
  const { drawingInput, figuresByPosition, legend } = content;
  const shapes =
    drawingInput && composeChart({ ...drawingInput, measure: (text) => text.length * 6 }).shapes;
  const words = (shapes ?? []).flatMap((shape) =>
    shape.kind === "texts" ? shape.texts.map(({ text }) => text) : [],
  );
  return { shapes, words, legend, figures: figuresByPosition, taps };
}

/** Yields a copy of the tree for each of its fields. In each copy, one field is null. */
function* withNulls(data: unknown): Generator<unknown> {
  if (Array.isArray(data)) {
    // All items are read in the same way, so it is enough to change the first.
    for (const first of withNulls(data[0])) yield [first, ...data.slice(1)];
  }
  if (!isObject(data)) return;
  for (const [name, value] of Object.entries(data)) {
    for (const changed of [null, ...withNulls(value)]) yield { ...data, [name]: changed };
  }
}

test.each(kinds)("null has the same effect as a missing field: %s", (_, { chart, ...widget }) => {
  for (const changed of withNulls(chart)) {
    const text = JSON.stringify(changed);
    const without = JSON.parse(text, (_, value) => value ?? undefined);
    expect(look({ ...widget, chart: changed }), text).toEqual(look({ ...widget, chart: without }));
  }
});

/** Returns values of types that this field can't have. */
function wrongFor(value: unknown): readonly unknown[] {
  if (typeof value === "boolean") return ["odd", 7, { odd: true }];
  if (typeof value !== "object") return [true, { odd: true }, [[]]];
  return ["odd", 7, true];
}

/**
 * Yields the path of each field, a copy of the tree in which this field has a wrong type, and a copy without
 * this field.
 */
function* withWrongTypes(data: unknown, path = ""): Generator<[string, unknown, unknown]> {
  if (Array.isArray(data)) {
    for (const [at, one, other] of withWrongTypes(data[0], path))
      yield [at, [one, ...data.slice(1)], [other, ...data.slice(1)]];
  }
  if (!isObject(data)) return;
  for (const [name, value] of Object.entries(data)) {
    const { [name]: _, ...others } = data;
    const at = `${path}.${name}`;
    for (const wrong of wrongFor(value))
      yield [`${at} = ${JSON.stringify(wrong)}`, { ...data, [name]: wrong }, others];
    for (const [inner, one, other] of withWrongTypes(value, at))
      yield [inner, { ...data, [name]: one }, { ...data, [name]: other }];
  }
}

/** JSON would contain null in place of NaN. */
function write(look: object): string {
  return JSON.stringify(look, (_, value) => (Number.isNaN(value) ? "NaN" : value));
}

test.each(kinds)(
  "a field of the wrong type has the same effect as a missing one: %s",
  (_, { chart, ...widget }) => {
    const faults: string[] = [];
    for (const [field, wrong, without] of withWrongTypes(chart)) {
      try {
        const drawn = write(look({ ...widget, chart: wrong }));
        if (drawn.includes("NaN")) faults.push(`${field}: NaN`);
        else if (drawn !== write(look({ ...widget, chart: without }))) faults.push(field);
      } catch (error) {
        faults.push(`${field}: ${error}`);
      }
    }
    expect(faults).toEqual([]);
  },
);

type Kind = keyof typeof chartWidgets;

/** Returns a chart of the fixture with other fields in its options, its axis, its series and their points. */
function vary(
  kind: Kind,
  { points = {}, series = {}, xAxis = {}, ...options }: { readonly [part: string]: object } = {},
) {
  const { chart, ...widget } = chartWidgets[kind];
  const [axis] = "xAxis" in chart ? chart.xAxis : [];
  const changed = (chart.series as readonly { readonly data: readonly object[] }[]).map((one) => ({
    ...one,
    data: one.data.map((point) => ({ ...point, ...points })),
    ...series,
  }));
  return {
    ...widget,
    chart: { ...chart, ...options, xAxis: [{ ...axis, ...xAxis }], series: changed },
  };
}

test.each<[string, Kind, Parameters<typeof vary>[1], object?]>([
  [
    "the names of members",
    "comparative",
    { xAxis: { categories: null, names: ["North", "South", "East"] } },
  ],
  ["the type of a time axis", "trend", { xAxis: { type: null } }],
  ["the type of series", "cross tab of columns", { series: { type: "column" }, chart: {} }],
  ["the host codes", "cross tab of columns", { points: { hostCode: null } }],
  ["the names of points", "cross tab of columns", { points: { name: null } }],
  ["the chart type", "cross tab of cells", { widgetInfo: {} }, { chartSeriesType: "treemap" }],
])("accepts %s in other fields, too: %s", (_, kind, changes, properties = {}) => {
  expect(look({ ...vary(kind, changes), properties })).toEqual(look(chartWidgets[kind]));
});

const [valueAxis] = chartWidgets.comparative.chart.yAxis;
const { colorAxis } = chartWidgets.scattergram.chart;
const huge = 1e9;

test.each<[string, Parameters<typeof vary>[1]]>([
  ["the text size", { xAxis: { labels: { style: { fontSize: "1000000px" } } } }],
  ["the distance of labels", { xAxis: { labels: { y: huge } } }],
  ["the margins", { chart: { spacingTop: huge, marginLeft: huge } }],
  ["the gaps between columns", { series: { pointPadding: huge, groupPadding: -huge } }],
  ["the index of an axis", { series: { yAxis: -1 } }],
  ["a single tick", { yAxis: [{ ...valueAxis, tickPositions: [5] }] }],
  ["the end of an axis", { yAxis: [{ ...valueAxis, ceiling: 0 }] }],
])("ignores %s if the chart couldn't be drawn with it", (_, changes) => {
  expect(look(vary("comparative", changes))).toEqual(look(chartWidgets.comparative));
});

test.each<[string, Kind, Parameters<typeof vary>[1]]>([
  ["names on a time axis", "trend", { xAxis: { categories: ["January", "February"] } }],
  ["a tick interval of 0", "scattergram", { xAxis: { tickInterval: 0 } }],
  [
    "colours that start beyond all values",
    "scattergram",
    { colorAxis: { ...colorAxis, min: 1e300 } },
  ],
  [
    "names in two fields, one of which is invalid",
    "cross tab of cells",
    { xAxis: { categories: "odd" } },
  ],
])("a chart stays the same with %s", (_, kind, changes) => {
  expect(look(vary(kind, changes))).toEqual(look(chartWidgets[kind]));
});

test.each([
  ["123abc", "#123abc"],
  ["fff", "#fff"],
  ["", undefined],
])("the colour %o is drawn as %o", (color, expected) => {
  const withColor = (color: unknown) => look(vary("comparative", { series: { color } }));
  expect(withColor(color)).toEqual(withColor(expected));
});

test("a tap on a segment reports the member of the column, not that of the series", () => {
  const stacked = vary("comparative", { points: { hostCode: null }, series: { hostCode: "T1" } });
  expect(look(stacked).taps[0]).toMatchObject({ name: "South", hostCode: "S1" });
});

test.each<[string, Kind, string]>([
  ["spline", "trend", "line"],
  ["areaSpline", "trend", "area"],
  ["variablePie", "pie", "pie"],
  ["Column", "comparative", "column"],
  ["whatever", "comparative", "line"],
])("a series of the type %s in a %s is drawn as a %s", (type, kind, nearest) => {
  expect(look(vary(kind, { series: { type } }))).toEqual(
    look(vary(kind, { series: { type: nearest } })),
  );
});

test("a tap reports the right member, even if the server leaves out members without a value", () => {
  const [passed, failed] = chartWidgets.exceptions.chart.series as { data: object[] }[];
  const series = [
    { ...passed, data: passed?.data.map((point, x) => ({ ...point, x })).slice(1) },
    { ...failed, data: [{ ...failed?.data[2], x: 2 }] },
  ];
  const widget = {
    ...chartWidgets.exceptions,
    chart: { ...chartWidgets.exceptions.chart, series },
  };
  const { taps } = look(widget);
  expect(taps).toMatchObject([
    // The second of the remaining bars, and the second name on the axis.
    { name: "East", dataFields: [{ fieldValue: "3 €" }, { fieldValue: "6 €" }] },
    { name: "South", hostCode: "S1" },
  ]);
  const alone = {
    ...widget,
    chart: { ...widget.chart, series: series.slice(0, 1).concat({ ...failed, data: [] }) },
  };
  expect(look(alone).taps[0]).toMatchObject({ dataFields: [{ fieldValue: "3 €" }] });
});

test.each<[string, Kind, object, readonly (readonly (number | null)[])[]]>([
  ["line over members", "comparative", { type: "line" }, [[10, null, 30]]],
  ["area over members", "comparative", { type: "area" }, [[null, 20, 30]]],
  [
    "stack of areas over members",
    "comparative",
    { type: "area", stacking: "normal" },
    [
      [10, 20, 30],
      [5, null, 5],
    ],
  ],
  [
    "stack of areas over dates",
    "shares over time",
    { stacking: "normal" },
    [
      [null, 10, 20, 30],
      [5, 5, null, 5],
    ],
  ],
  [
    "stack of exceptions over dates",
    "exceptions over time",
    { type: "area" },
    [
      [5, 10, 20, 30],
      [5, 5, null, 5],
    ],
  ],
])("a %s looks the same if the server leaves out points without a value", (_, kind, more, rows) => {
  const { chart, ...widget } = chartWidgets[kind];
  const [first] = chart.series as { data: object[] }[];
  const point = (y: number | null, x: number) =>
    y === null
      ? { x, ...first?.data[x], y, description: "", dataLabelString: "" }
      : { x, ...first?.data[x], y };
  const draw = (isTold: boolean) => {
    const series = rows.map((values, number) => ({
      ...first,
      ...more,
      name: `Series ${number}`,
      data: values.map(point).filter(({ y }) => isTold || y !== null),
    }));
    return look({ ...widget, chart: { ...chart, series } });
  };
  expect(draw(false)).toEqual(draw(true));
});

test.each([
  [{ enableChartNameLabels: true }, "North"],
  [{ enableChartDataLabels: true }, "10"],
  [{ enableChartNameLabels: true, enableChartDataLabels: true }, "North - 10"],
  [{}, "10"],
])("with the properties %o, a slice has the label %s", (properties, text) => {
  const pie = vary("pie", { series: { dataLabels: { enabled: true } } });
  expect(look({ ...pie, properties }).words).toContain(text);
});

test("segments of columns show their name and change, unless the server sends a format", () => {
  const points = { changeValue: " +1%" };
  expect(look(vary("cross tab of columns", { points })).words).toContain("East +1%");
  const series = { dataLabels: { enabled: true, format: "{point.y:.1f}" } };
  expect(look(vary("cross tab of columns", { points, series })).words).toContain("30.0");
});

test("years can be the names of members in groups", () => {
  const groupedCategories = {
    categories: [
      { name: 2025, categories: [1, 2] },
      { name: 2026, categories: [3] },
    ],
  };
  const { words } = look(vary("comparative", { xAxis: { groupedCategories } }));
  expect(words).toEqual(expect.arrayContaining(["1", "2", "3", "2025", "2026"]));
});

test.each([
  [{ selectedIndex: 23, pageSize: 10 }, 3],
  [{ selectedIndex: -1, pageSize: 10 }, undefined],
  [{ selectedIndex: 4, pageSize: 0 }, 4],
  [undefined, undefined],
])("paging %o focuses member %o of the page", (paging, expected) => {
  expect(readFocusedMemberIndex(paging)).toBe(expected);
});
