import { describe, expect, test } from "vitest";
import type { Position } from "../gestures.ts";
import type {
  AxisLabelOptions,
  ChartOptions,
  MainAxisOptions,
  ValueAxisOptions,
} from "../options.ts";
import type { Scene } from "../scene.ts";
import { type Box, bottom, contains, right } from "../shapes.ts";
import { type DrawnPlot, drawPlot } from "./drawPlot.ts";
import { findTarget } from "./findTarget.ts";
import { SCROLLBAR_SPACE } from "./margins.ts";
import { composePlot, type PlotScene } from "./PlotScene.ts";
import type { PlotInput } from "./readPlotData.ts";

const DAY = 86_400_000;
/** All letters have this width. */
const LETTER_PX = 5;

const measure = (text: string) => text.length * LETTER_PX;

function draw(options: ChartOptions, input: Partial<PlotInput> = {}): DrawnPlot {
  return drawPlot({ options, width: 600, height: 300, measure, ...input });
}

function members(count: number, length = 10): string[] {
  return Array.from({ length: count }, (_, index) => `${index}`.padEnd(length, "x"));
}

function windowed(count: number, more: Partial<MainAxisOptions> = {}): ChartOptions {
  const categories = members(count);
  return {
    xAxis: [{ categories, scrollbar: { enabled: true }, ...more }],
    series: [{ type: "column", data: categories.map((_, index) => index + 1) }],
  };
}

/** Returns all texts with their positions. */
function textsOf(scene: DrawnPlot) {
  return scene.shapes.flatMap((shape) =>
    shape.kind === "texts" ? shape.texts.map((text) => ({ ...text, font: shape.font })) : [],
  );
}

function zeroOf({ layout: { plot, valueAxes } }: DrawnPlot, axis: number): number {
  const { min = 0, max = 1 } = valueAxes[axis] ?? {};
  return plot.height * (max / (max - min));
}

describe("value axes", () => {
  test("have their zeros at the same height, even if their ranges differ", () => {
    const scene = draw({
      yAxis: [{}, { opposite: true }],
      series: [
        { type: "column", data: [-4, 6] },
        { type: "column", data: [2, 10], yAxis: 1 },
      ],
    });
    const { height } = scene.layout.plot;
    expect(Math.abs(zeroOf(scene, 0) - zeroOf(scene, 1))).toBeLessThan(height * 0.02);
  });

  const fixedRange = { min: 0, max: 5000, autoMin: false, autoMax: false };
  test.each([
    ["has a fixed start", [900, 4200], { min: 0, autoMin: false }, [-8, 6], [-8, -4, 0, 4, 8]],
    ["has a fixed end", [900, 4200], { max: 5000, autoMax: false }, [-8, 6], [-8, -4, 0, 4, 8]],
    ["has two fixed ends", [900, 4200], fixedRange, [-8, -2], [-8, -6, -4, -2, 0]],
    [
      "has fixed ends on both sides of zero",
      [900, 4200],
      { ...fixedRange, min: -5000 },
      [-8, 6],
      [-8, -4, 0, 4, 8],
    ],
  ])("show all of their values beside an axis that %s", (_, data, axis, others, expected) => {
    const { layout } = draw({
      yAxis: [axis, { opposite: true }],
      series: [
        { type: "column", data },
        { type: "column", data: others, yAxis: 1 },
      ],
    });
    expect(layout.valueAxes[1]?.ticks).toEqual(expected);
  });

  test("have at most eleven ticks, even in a very large chart", () => {
    const series = [{ type: "column", data: [99] }];
    const { layout } = draw({ chart: { inverted: true }, series }, { width: 1600 });
    expect(layout.valueAxes[0]?.ticks).toEqual([0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100]);
  });

  test.each([
    [[3, 88], {}, [0, 20, 40, 60, 80, 100]],
    [[-13, 58], {}, [-20, 0, 20, 40, 60]],
    [[1040, 1061], { scaleAtZero: false }, [1040, 1045, 1050, 1055, 1060, 1065]],
    [[12, 33], { min: 0, max: 40, autoMin: false, autoMax: false }, [0, 10, 20, 30, 40]],
    [[-7, 60], { autoTickInterval: false, tickInterval: 25 }, [-25, 0, 25, 50, 75]],
    [
      [1929, 0],
      { autoTickInterval: false, tickInterval: 250, scaleAtZero: true },
      [0, 250, 500, 750, 1000, 1250, 1500, 1750, 2000],
    ],
    [[-25, 122], { max: 110, autoMax: false }, [-50, 0, 50, 110]],
    [[10, 20], { minPadding: -0.6, maxPadding: -0.6, scaleAtZero: false }, [14, 15, 16]],
  ])("have round ticks for the data %j with the options %j", (data, axis, expected) => {
    const scene = draw({ yAxis: [axis], series: [{ type: "line", data }] });
    expect(scene.layout.valueAxes[0]?.ticks).toEqual(expected);
  });

  test.each([
    [
      [12340, 12352],
      ["12,340", "12,345", "12,350", "12,355"],
    ],
    [
      [1204000, 1209000],
      ["1.204M", "1.205M", "1.206M", "1.207M", "1.208M", "1.209M"],
    ],
    [
      [12040000, 22090000],
      ["10M", "12.5M", "15M", "17.5M", "20M", "22.5M"],
    ],
  ])("label each tick with its exact value if the data are %j", (data, expected) => {
    const scene = draw({ yAxis: [{ scaleAtZero: false }], series: [{ type: "line", data }] });
    expect(scene.layout.valueAxes[0]?.tickLabels).toEqual(expected);
  });

  test("show the values of all visible members, for any width of the chart", () => {
    const data = [13_500, 1000, 3800, 1300, 3100, 9500, 3000, 1000, 1300, 2_000_000, 13_000, 1100];
    const options = { ...windowed(data.length), series: [{ type: "column", data }] };
    const widths = Array.from({ length: 60 }, (_, index) => 300 + index);
    const wrong = widths.filter((width) => {
      const { mainAxis, valueAxes } = draw(options, { width }).layout;
      const isInSight = (mainAxis.visibleMembers?.max ?? data.length) >= data.indexOf(2_000_000);
      return (valueAxes[0]?.max ?? 0) >= 2_000_000 !== isInSight;
    });
    expect(wrong).toEqual([]);
  });

  test.each([
    [[962_917.88667], ["963K"]],
    [[37.7234], ["37.72"]],
    // The same price twice. The second one has a rounding error from the server's calculation.
    [[19.99, 19.989999999999952], ["19.99"]],
  ])("label the data %j with %j", (data, expected) => {
    const { layout } = draw({ yAxis: [{ scaleAtZero: false }], series: [{ type: "line", data }] });
    expect(layout.valueAxes[0]?.tickLabels).toEqual(expected);
  });

  test.each([
    [{ tickInterval: 1 }, [0, 30_000_000]],
    [{ tickInterval: 2.5e-7 }, [0, 30_000_000]],
    [{ tickInterval: 100, min: 0, max: 1_000_000, autoMin: false, autoMax: false }, [0, 1_000_000]],
  ])("label only their ends if the interval is too small for the data: %j", (axis, expected) => {
    const yAxis = [{ ...axis, autoTickInterval: false }];
    const { layout } = draw({
      yAxis,
      series: [{ type: "column", data: [30_000_000, 20_000_000] }],
    });
    expect(layout.valueAxes[0]?.ticks).toEqual(expected);
  });

  test("include plot bands and lines, unless the options fix their range", () => {
    const axis = { plotBands: [{ from: -30, to: 130 }], plotLines: [{ value: 150 }] };
    const endsOf = (more: ValueAxisOptions) => {
      const [one] = draw({ yAxis: [{ ...axis, ...more }], series: [{ data: [20, 100] }] }).layout
        .valueAxes;
      return [one?.ticks[0], one?.ticks.at(-1)];
    };
    expect(endsOf({})).toEqual([-50, 150]);
    expect(endsOf({ min: 0, max: 100, autoMin: false, autoMax: false })).toEqual([0, 100]);
    expect(endsOf({ tickPositions: [0, 90, 180] })).toEqual([0, 180]);
  });

  test("ignore the values of hidden points", () => {
    const data = [20, { x: 1, y: 9000, description: "9 K" }];
    const series = [{ type: "column", data, dataLabels: { enabled: true } }];
    const { layout, labels } = draw({ series }, { hidden: new Map([[0, new Set([1])]]) });
    expect(layout.valueAxes[0]?.max).toBeLessThan(100);
    expect(labels).toHaveLength(1);
  });

  test("take no space while their series are hidden", () => {
    const options: ChartOptions = {
      yAxis: [{ plotLines: [{ value: 0 }] }, { opposite: true }],
      series: [
        { type: "column", data: [1, 200] },
        { type: "column", data: [5000, 7000], yAxis: 1 },
      ],
    };
    const before = draw(options).layout;
    const without = draw(options, { hidden: new Map([[1, "all"]]) }).layout;
    expect(without.valueAxes.map(({ visible }) => visible)).toEqual([true, false]);
    expect(right(without.plot)).toBeGreaterThan(right(before.plot));
    expect(draw(options, { hidden: new Map() }).layout.valueAxes).toEqual(before.valueAxes);
    const empty = draw(options, {
      hidden: new Map([
        [0, "all"],
        [1, "all"],
      ]),
    });
    expect(empty.shapes).toEqual([]);
  });
});

describe("members", () => {
  test("have their names in two rows if more of them then fit", () => {
    // The value axis takes the rest of the width.
    const scene = draw(windowed(12), { width: 323 });
    expect(scene.layout.plot.width).toBe(300);
    expect(scene.layout.mainAxis.visibleMembers).toMatchObject({
      min: 0,
      max: 9,
      labelRows: 2,
      count: 12,
    });
    expect(new Set(scene.layout.mainAxis.labels.map(({ row }) => row))).toEqual(new Set([0, 1]));
  });

  test("scroll to the selected one, whose name is bold", () => {
    const categories = members(40);
    const selectedMember = { index: 30, name: categories[30] ?? "" };
    const scrollPosition = { member: 30, visibleRange: { min: 0, max: 39 } };
    const scene = draw(windowed(40, { selectedMember }), { scrollPosition });
    const { min = 0, max = 0 } = scene.layout.mainAxis.visibleMembers ?? {};
    expect(min).toBeLessThanOrEqual(30);
    expect(max).toBeGreaterThanOrEqual(30);
    expect(max - min).toBeLessThan(39);
    const strong = textsOf(scene).filter(({ font }) => font.weight === "bold");
    expect(strong.map(({ text }) => text)).toEqual([categories[30]]);
  });

  test("show the same part of the list after a phone was rotated and rotated back", () => {
    const options = windowed(20);
    const drawIn = (width: number, before?: PlotScene) =>
      composePlot({ options, width, height: 300, measure }, before) as PlotScene;
    const scrolled = drawIn(200).withScrollPosition({ min: 14, max: 19 });
    const turned = drawIn(400, scrolled);
    expect(turned.visibleMembers).toMatchObject({ min: 8, max: 19 });
    expect(drawIn(200, turned).visibleMembers).toEqual(scrolled.visibleMembers);
  });

  test.each(["area", "column"])(
    "are drawn only if they are near the visible ones, so that long lists scroll quickly: %s",
    (type) => {
      const drawnOf = (count: number) => {
        const options = windowed(count);
        const series = [{ ...options.series?.[0], type }];
        const scene = draw({ ...options, series }, { scrollPosition: { min: 150, max: 159 } });
        const { left, top, width, height } = scene.layout.plot;
        const target = findTarget(scene, left + width * 0.55, top + height - 1);
        expect(target).toMatchObject({ kind: "point", index: 155 });
        return JSON.stringify(scene.shapes).length;
      };
      expect(drawnOf(5000)).toBeLessThan(drawnOf(300) * 1.1);
    },
  );

  test("have a bold name if they are selected by name, host code or path", () => {
    const categories = ["North", "North-West", "South"];
    const series = [{ data: [1, 2, 3] }];
    const strongOf = (axis: MainAxisOptions) =>
      textsOf(draw({ xAxis: [{ categories, ...axis }], series }))
        .filter(({ font }) => font.weight === "bold")
        .map(({ text }) => text);
    expect(strongOf({ selectedMember: { index: 0, name: "North" } })).toEqual(["North"]);
    expect(strongOf({ selectedMember: { index: -1, name: "North" } })).toEqual([]);
    const categoryEncodedHostCodes = ["Tg==", null, "Uw=="];
    const selectedMember = { index: 0, name: "North", encodedHostCode: "Uw==" };
    expect(strongOf({ selectedMember, categoryEncodedHostCodes })).toEqual(["South"]);
    const categoryMemberPaths = [["N"], [{ hostCode: "N" }, { hostCode: "W" }], ["S"]];
    expect(strongOf({ categoryMemberPaths, selectedPath: ["N", "W"] })).toEqual(["North-West"]);
  });

  test("can have a long name if their neighbours have short ones", () => {
    const namesOf = (categories: readonly string[]) =>
      textsOf(draw({ ...windowed(6), xAxis: [{ categories }] }, { width: 280 })).map(
        ({ text }) => text,
      );
    const long = "Far-Away South";
    expect(namesOf(["Here", "There", "Near", long, "Up", "Down"])).toContain(long);
    const all = Array.from({ length: 6 }, () => `${long} and beyond it`);
    expect(namesOf(all)).not.toContain(all[0]);
  });

  test("without a scrollbar have names that don't overlap, even next to a long name", () => {
    const categories = ["A very long first name", ...members(39, 3)];
    const series = [{ type: "column", data: categories.map(() => 1) }];
    const { layout } = draw({ xAxis: [{ categories }], series }, { width: 280 });
    const places = layout.mainAxis.labels.map(({ position, width }) => [
      position - width / 2,
      position + width / 2,
    ]);
    expect(places.length).toBeGreaterThan(1);
    places.slice(1).forEach(([left], index) => {
      expect(left).toBeGreaterThanOrEqual(places[index]?.[1] ?? 0);
    });
  });

  test.each(["Store ", "東京都中央区銀座"])(
    "keep the different endings of similar names when these are shortened: %s",
    (start) => {
      const categories = Array.from({ length: 40 }, (_, index) => `${start}${1000 + index}`);
      const series = [{ type: "column", data: categories.map((_, index) => index) }];
      const xAxis = [{ categories, scrollbar: { enabled: true } }];
      const { mainAxis } = draw(
        { xAxis, series },
        { width: 390, measure: (text) => text.length * 6 },
      ).layout;
      const endings = mainAxis.labels.map(({ lines }) => lines.join(" ").slice(-4));
      expect(endings).toEqual(mainAxis.labels.map(({ value }) => `${1000 + value}`));
    },
  );

  test.each([false, true])(
    "are shown with the names of their groups (reversed: %s)",
    (reversed) => {
      const groups = ["North", "South"].map((name) => ({ name, categories: ["Old", "New"] }));
      const scene = draw({
        xAxis: [{ reversed, groupedCategories: { categories: groups } }],
        series: [{ type: "column", data: [1, 2, 3, 4] }],
      });
      const texts = textsOf(scene).map(({ text }) => text);
      expect(texts).toEqual(expect.arrayContaining(["Old", "New", "Old", "New", "North", "South"]));
    },
  );

  test("have names that leave enough room for the bars beside them", () => {
    const categories = ["A name that goes on and on over very many words and never ends", "B"];
    const axis = { categories, forceAxisLabelWidthCapPercentage: 0.6 };
    const series = [{ type: "column", data: [1, 2] }];
    const { layout } = draw({ chart: { inverted: true }, xAxis: [axis], series }, { width: 400 });
    expect(Math.max(...layout.mainAxis.labels.map(({ width }) => width))).toBeLessThanOrEqual(240);
    expect(layout.mainAxis.labels[0]?.lines.length).toBeGreaterThan(1);
  });
});

test("long names of members and groups beside bars leave room for the data", () => {
  const name = "Customers with a loyalty card of their own";
  const groupedCategories = { categories: [{ name, categories: [{ name, categories: [name] }] }] };
  const series = [{ type: "column", data: [1] }];
  const { layout } = draw(
    { chart: { inverted: true }, xAxis: [{ groupedCategories }], series },
    { width: 390 },
  );
  expect(layout.plot.width).toBeGreaterThan(200);
});

test("an axis without members has no labels", () => {
  const series = [{ type: "column", data: [] }];
  expect(draw({ xAxis: [{ categories: [] }], series }).layout.mainAxis.labels).toEqual([]);
  expect(draw({ xAxis: [{}], series: [{ data: [3] }] }).layout.mainAxis.labels).not.toEqual([]);
});

test.each(["line", "column"])("the order of the dates doesn't change the axis of a %s", (type) => {
  const dates = Array.from({ length: 30 }, (_, day) => [day * DAY, day] as const);
  const axisOf = (data: typeof dates) =>
    draw({ xAxis: [{ type: "datetime" }], series: [{ type, data }] }).layout.mainAxis;
  const byValue = dates.toSorted(([, one], [, other]) => ((one * 7) % 30) - ((other * 7) % 30));
  expect(axisOf(byValue)).toEqual(axisOf(dates));
  expect(axisOf(dates.toReversed())).toEqual(axisOf(dates));
});

test.each([
  ["without groups", { categories: [7, 8, 2026] }],
  ["in groups", { groupedCategories: { categories: [{ name: 1, categories: [7, 8, 2026] }] } }],
])("members %s can have numbers as names", (_, axis) => {
  const xAxis = [axis as unknown as MainAxisOptions];
  const { layout } = draw({ xAxis, series: [{ type: "column", data: [1, 2, 3] }] });
  expect(layout.mainAxis.labels.map(({ lines }) => lines[0])).toEqual(["7", "8", "2026"]);
});

test("the labels of dates don't overlap, and are inside the chart", () => {
  const data = Array.from({ length: 30 }, (_, day) => [day * DAY, day + 1] as const);
  const dateTimeLabelFormats = { day: "%e %b %y" };
  const scene = draw({
    xAxis: [{ type: "datetime", timeUnit: "daily", dateTimeLabelFormats }],
    series: [{ data }],
  });
  const boxes = scene.layout.mainAxis.labels.map(({ position, width }) => ({
    from: scene.layout.plot.left + position - width / 2,
    to: scene.layout.plot.left + position + width / 2,
  }));
  expect(boxes.length).toBeGreaterThan(5);
  expect(boxes[0]?.from).toBeGreaterThanOrEqual(0);
  expect(boxes.at(-1)?.to).toBeLessThanOrEqual(600);
  for (const [index, box] of boxes.slice(1).entries()) {
    expect(box.from).toBeGreaterThanOrEqual(boxes[index]?.to ?? 0);
  }
});

test.each(["column", "bar"])(
  "each %s starts at zero, even if the option threshold is null",
  (type) => {
    const { boxes } = draw({ series: [{ type, threshold: null, data: [-4, 6] }] });
    const [[below, above] = []] = boxes.values();
    expect(below && above && below.top === bottom(above)).toBe(true);
  },
);

test.each([
  [100, false],
  [0, false],
  [100, true],
])(
  "the texts of neighbouring plot lines don't overlap (value: %d, inverted: %s)",
  (value, inverted) => {
    const plotLines = [
      { value: value + 2, label: { text: "Last year" } },
      { value, label: { text: "Target" } },
    ];
    for (const lines of [plotLines, plotLines.toReversed()]) {
      const scene = draw({
        chart: { inverted },
        yAxis: [{ plotLines: lines }],
        series: [{ type: "column", data: [110] }],
      });
      const [one = Number.NaN, other = Number.NaN] = plotLines.map(
        ({ label }) => textsOf(scene).find(({ text }) => text === label.text)?.y,
      );
      expect(Math.abs(other - one)).toBeGreaterThan(11);
      // The text of the upper line is above that of the lower line, and neither covers the names of members.
      if (!inverted) expect(one).toBeLessThan(other);
      expect(Math.max(one, other)).toBeLessThanOrEqual(bottom(scene.layout.plot));
    }
  },
);

test("the texts of plot lines have the same order as the lines, and the texts of bands don't move", () => {
  const names = ["Very good", "Good", "Fair", "Poor"];
  for (let step = 0.5; step < 8; step += 0.5) {
    const labelled = names.map((text, index) => ({ value: 99 - step * index, label: { text } }));
    const wordsOn = (axis: ValueAxisOptions) => {
      const series = [{ type: "column", data: [100] }];
      const scene = draw({ yAxis: [{ max: 100, autoMax: false, ...axis }], series });
      return textsOf(scene).filter(({ text }) => names.includes(text));
    };
    const plotLines = labelled.toReversed();
    const fromTop = wordsOn({ plotLines }).toSorted((one, other) => one.y - other.y);
    expect(fromTop.map(({ text }) => text)).toEqual(names);
    const plotBands = labelled.map(({ value, label }) => ({
      from: value - step,
      to: value,
      label,
    }));
    const alone = plotBands.flatMap((band) => wordsOn({ plotBands: [band] }));
    expect(wordsOn({ plotBands })).toEqual(alone);
  }
});

describe("stacks", () => {
  const stacked = (stacking: string, data: number[][], axis = {}) =>
    draw({ yAxis: [axis], series: data.map((one) => ({ type: "column", stacking, data: one })) });
  const endsOf = ({ layout }: DrawnPlot) =>
    layout.series.map(({ valueRanges }) => valueRanges?.to[0]);

  test("start with the last series, or with the first one if reversedStacks is false", () => {
    expect(endsOf(stacked("normal", [[1], [2], [4]]))).toEqual([7, 6, 4]);
    expect(endsOf(stacked("normal", [[1], [2], [4]], { reversedStacks: false }))).toEqual([
      1, 3, 7,
    ]);
  });

  test("have negative values below zero", () => {
    expect(endsOf(stacked("normal", [[1], [-2], [4], [-8]]))).toEqual([5, -10, 4, -8]);
  });

  test("end at 100 percent if they show shares, and their axis has percent signs", () => {
    const scene = stacked("percent", [
      [1, 0],
      [3, 0],
    ]);
    expect(endsOf(scene)).toEqual([100, 75]);
    expect(scene.layout.valueAxes[0]).toMatchObject({ min: 0, max: 100 });
    const endWith = (format?: string) =>
      stacked("percent", [[1], [3]], { labels: { format } }).layout.valueAxes[0]?.tickLabels.at(-1);
    expect([undefined, "{value} €", "{value} %"].map(endWith)).toEqual(["100%", "100%", "100 %"]);
  });

  const none = Number.NaN;
  test.each([
    ["normal", "area", null, [5, none, 5]],
    ["normal", "area", 0, [5, 0, 5]],
    ["percent", "area", null, [100, none, 100]],
    ["percent", "area", 0, [100, none, 100]],
    ["percent", "line", 0, [20, none, 20]],
    ["percent", "column", null, [100, none, 100]],
    // The column has no height, but the user can still tap it.
    ["percent", "column", 0, [100, 0, 100]],
  ])(
    "have gaps only if there is nothing to show (stacking: %s, type: %s, value: %j)",
    (stacking, type, nothing, expected) => {
      const all = [
        [1, nothing, 1],
        [4, null, 4],
      ];
      const dataLabels = { enabled: true };
      // With a fixed start of the axis, zeros have labels as well.
      const yAxis = [{ min: 0, autoMin: false }];
      const series = all.map((data) => ({ type, stacking, data, dataLabels }));
      const { layout } = draw({ yAxis, series });
      const [first] = layout.series;
      expect(first?.valueRanges?.to ?? first?.ys).toEqual(expected);
      expect(layout.valueAxes[0]?.max).toBeGreaterThan(0);
    },
  );

  test.each(["line", "area", "column"])(
    "are drawn at zero if they contain only zeros: %s",
    (type) => {
      const data = [0, 0];
      const { layout, series } = draw({ series: [{ type, stacking: "percent", data }] });
      expect(layout.valueAxes[0]?.tickLabels).toEqual(["0%"]);
      expect(series[0]?.valuePositions.some(Number.isNaN)).toBe(false);
    },
  );

  test.each([
    ["normal", [10, 30, 20]],
    ["percent", [25, 75, 100]],
  ])(
    "don't contain lines, because stacked lines would look like others (stacking: %s)",
    (stacking, expected) => {
      const types = ["line", "line", "column"];
      const series = types.map((type, index) => ({
        type,
        stacking,
        data: [[10, 30, 20][index] ?? 0],
        dataLabels: { enabled: true },
      }));
      const { layout, series: placed } = draw({ series });
      expect(layout.labels.map(({ text }) => text)).toEqual(["10", "30", "20"]);
      const [axis] = layout.valueAxes;
      const { top, height } = layout.plot;
      const valueAt = (y = 0) => ((top + height - y) / height) * (axis?.max ?? 0);
      const ends = placed.toSorted((one, other) => one.series.index - other.series.index);
      expect(ends.map(({ valuePositions }) => Math.round(valueAt(valuePositions[0])))).toEqual(
        expected,
      );
    },
  );
});

test("a step of a waterfall starts at the end of the previous one, and a sum starts at zero", () => {
  const data = [{ y: 5 }, { y: 3 }, { y: -6 }, { isSum: true }];
  const { layout } = draw({ series: [{ type: "waterfall", data }] });
  expect(layout.series[0]?.valueRanges).toEqual({ from: [0, 5, 8, 0], to: [5, 8, 2, 2] });
});

test("a waterfall with small steps between huge totals is drawn quickly", () => {
  const total = 12_765_432_170;
  const data = [total, 300, -200, { y: total + 100, isSum: true }];
  const start = performance.now();
  const { layout } = draw({ series: [{ type: "waterfall", data }] });
  expect(performance.now() - start).toBeLessThan(2000);
  expect(layout.valueAxes[0]?.tickLabels).toEqual(
    expect.arrayContaining(["12.765432B", "12.7654325B"]),
  );
});

describe("data labels", () => {
  const described = [0, 5, -3].map((y) => ({ y, description: `v${y}` }));
  const labelsOf = (dataLabels: object, axis = {}) =>
    draw({ yAxis: [axis], series: [{ type: "column", data: described, dataLabels }] }).labels.map(
      ({ label }) => label.text,
    );

  test.each([
    [{ enabled: true }, {}, ["v5", "v-3"]],
    [{ enabled: true }, { min: 0, autoMin: false }, ["v0", "v5", "v-3"]],
    [{ enabled: true, filter: { property: "y", operator: ">", value: 0 } }, {}, ["v5"]],
    [{ enabled: true, filter: { property: "y", operator: "=>", value: 0 } }, {}, []],
    [
      { enabled: true, format: "{point.y} of {series.name}{point.constructor}" },
      {},
      ["0 of ", "5 of ", "-3 of "],
    ],
    [{ enabled: false }, {}, []],
  ])("with the options %j on an axis with %j show %j", (dataLabels, axis, expected) => {
    expect(labelsOf(dataLabels, axis)).toEqual(expected);
  });

  test("have the number format of the axis if points have no description", () => {
    const data = [0.1 + 0.2, 1_250_000, -7, 12_345, { y: 20_000, uncappedY: 23_456 }];
    const labelsIn = (locale: string) =>
      draw(
        {
          yAxis: [{ labels: { format: "{value} €" } }],
          series: [{ data, dataLabels: { enabled: true, allowOverlap: true } }],
        },
        { locale },
      ).labels.map(({ label }) => label.text);
    expect(labelsIn("en")).toEqual(["0.3 €", "1.25M €", "-7 €", "12.3K €", "23.5K €"]);
    const german = labelsIn("de");
    // German has no short form for thousands.
    expect([german[0], german[3]]).toEqual(["0,3 €", "12.345 €"]);
  });

  test.each([
    [{ format: "{point.y:,.0f} €" }, ["240 €", "80 €"]],
    [{ filter: { property: "y", operator: ">", value: 100 } }, ["240"]],
  ])("show the real value of a column that was shortened to fit its axis: %j", (more, texts) => {
    const data = [{ y: 100, uncappedY: 240 }, { y: 80 }];
    const series = { type: "column", data, dataLabels: { enabled: true, ...more } };
    expect(draw({ series: [series] }).labels.map(({ label }) => label.text)).toEqual(texts);
  });

  test("show the values in stacks of shares, without the percent sign of the axis", () => {
    const data = [{ y: 40 }];
    const series = { type: "column", stacking: "percent", data, dataLabels: { enabled: true } };
    const labelWith = (format: string) =>
      draw({ yAxis: [{ labels: { format } }], series: [series] }).labels[0]?.label.text;
    expect(["{value}%", "{value} €"].map(labelWith)).toEqual(["40", "40 €"]);
  });

  test.each([
    [390, 190, [3_000_000, 2_800_000, 40_000]],
    [195, 190, [3_000_000, -1_234_500, 40_000]],
    [360, 600, [12_345_678, 11_345_678, 9_999_999]],
  ])("cover neither names nor the scrollbar beside bars on %d x %d pixels", (width, height, ys) => {
    const data = Array.from({ length: 30 }, (_, index) => {
      const y = ys[index % ys.length] ?? 0;
      return { y, description: y.toLocaleString("en") };
    });
    const categories = data.map((_, index) => `Container terminal north, quay ${index}`);
    const { labels, layout } = draw(
      {
        chart: { inverted: true },
        xAxis: [{ categories, scrollbar: { enabled: true } }],
        series: [{ type: "column", data, dataLabels: { enabled: true, overflow: "none" } }],
      },
      { width, height },
    );
    expect(labels.length).toBeGreaterThan(0);
    for (const { box } of labels) {
      expect(box.left).toBeGreaterThanOrEqual(layout.plot.left);
      expect(right(box)).toBeLessThanOrEqual(right(layout.plot));
    }
    const covered = labels.filter(({ label, box, isInside }) => {
      const { min = 0, max = 1 } = layout.valueAxes[0] ?? {};
      const toPixel = (value: number) =>
        layout.plot.left + ((value - min) / (max - min)) * layout.plot.width;
      const y = label.series.ys[label.index] ?? 0;
      const [from, to] = [toPixel(Math.min(y, 0)), toPixel(Math.max(y, 0))];
      return !isInside && box.left < to - 1 && right(box) > from + 1;
    });
    expect(covered).toEqual([]);
  });

  test.each(["area", "column"])("don't cover the names beside a horizontal %s", (type) => {
    const data = [5, -9].map((y) => ({ y, description: "€-7,383,863,000,000" }));
    const series = [{ type, data, dataLabels: { enabled: true, overflow: "none" } }];
    const categories = members(2);
    const { labels, layout } = draw(
      { chart: { inverted: true }, xAxis: [{ categories }], series },
      { width: 200 },
    );
    expect(Math.min(...labels.map(({ box }) => box.left))).toBeGreaterThanOrEqual(layout.plot.left);
  });

  const beyond = { isInside: false, rotation: 0 };
  const inside = { isInside: true, rotation: 0 };
  const upright = { isInside: true, rotation: -90 };
  test.each([
    ["wide columns", 300, [40, 40], [80, 80], [beyond, beyond]],
    ["wide columns, with a marker above one of them", 300, [40, 40], [41, 80], [inside, inside]],
    ["wide columns, one of them too low for its label", 300, [40, 1], [41, 80], [inside, beyond]],
    ["thin columns", 130, [40, 40], [80, 80], [beyond, beyond]],
    ["thin columns, with a marker above one of them", 130, [40, 40], [41, 80], [upright, upright]],
    ["thin columns, one of them too low for its label", 130, [40, 1], [41, 80], [upright, beyond]],
    ["columns close to each other", 100, [40, 40], [80, 80], [upright, upright]],
    [
      "columns close to each other, one of them too low for its label",
      100,
      [40, 1],
      [80, 80],
      [upright, { ...upright, isInside: false }],
    ],
  ])(
    "are all beyond their columns, or inside all columns that are high enough: %s",
    (_, width, ys, plans, expected) => {
      const marker = { enabled: true, radius: 4 };
      const data = ys.map((y) => ({ y, description: "€1,234.5" }));
      const series = [
        { type: "column", data, dataLabels: { enabled: true } },
        { type: "line", lineWidth: 0, marker, data: plans },
      ];
      const places = draw({ series }, { width }).labels;
      expect(places).toEqual(expected.map((place) => expect.objectContaining(place)));
    },
  );

  test("are in the middle of their columns if the options say so", () => {
    const marker = { enabled: true, radius: 4 };
    const series = [
      { type: "column", data: [40, 40], dataLabels: { enabled: true, inside: true } },
      { type: "line", lineWidth: 0, marker, data: [20, 50] },
    ];
    const { labels, boxes } = draw({ series });
    const [columns = []] = boxes.values();
    const middles = [labels[1]?.box, columns[1]].map((box) => box && box.top + box.height / 2);
    expect(middles[0]).toBeCloseTo(middles[1] ?? 0);
  });

  test("are rotated if they have no room beside each other", () => {
    const draws = (count: number) => {
      const data = Array.from({ length: count }, () => ({ y: 9, description: "€32.54M" }));
      const dataLabels = { enabled: true, overflow: "none" };
      return draw({ series: [{ type: "column", data, dataLabels }] }).labels;
    };
    expect(draws(10).map(({ rotation }) => rotation)).toEqual(Array(10).fill(0));
    expect(draws(20).map(({ rotation }) => rotation)).toEqual(Array(20).fill(-90));
    // Thin columns only have room for labels beyond their ends.
    const beyondThin = draws(60).map(({ rotation, isInside }) => [rotation, isInside]);
    expect(new Set(beyondThin.map(String))).toEqual(new Set(["-90,false"]));
  });

  test.each([400, 500, 600, 800])(
    "are shown at both series of similar columns on %d pixels",
    (width) => {
      const series = [32.54, 32.28].map((y) => ({
        type: "column",
        data: Array.from({ length: 6 }, () => ({ y, description: `€${y}M` })),
        dataLabels: { enabled: true, overflow: "none" },
      }));
      expect(draw({ series }, { width }).labels).toHaveLength(12);
    },
  );

  test.each([false, true])(
    "are shown at all columns that are as broad as a text is high (inverted: %s)",
    (inverted) => {
      const data = Array(10).fill({ y: 9.43, description: "€9.43M" });
      const series = [1, 2].map(() => ({ type: "column", data, dataLabels: { enabled: true } }));
      const lengths = Array.from({ length: 60 }, (_, index) => 340 + index);
      const countOn = (length: number) => {
        const size = inverted ? { width: 300, height: length } : { width: length };
        return draw({ chart: { inverted }, series }, size).labels.length;
      };
      expect(new Set(lengths.map(countOn))).toEqual(new Set([20]));
    },
  );

  test("are shown at all twelve equal columns, for any width of the chart", () => {
    const data = Array(12).fill({ y: 635, description: "€635K" });
    const series = [{ type: "column", data, dataLabels: { enabled: true } }];
    const widths = Array.from({ length: 100 }, (_, index) => 350 + index);
    const countOn = (width: number) =>
      draw({ series }, { width, measure: (text) => text.length * 5.1 }).labels.length;
    const lacking = widths.filter((width) => countOn(width) < 12);
    expect(lacking).toEqual([]);
  });

  test("cover neither low columns nor the names of members", () => {
    const series = [1, -1].map((sign) => ({
      type: "column",
      data: Array.from({ length: 10 }, (_, y) => ({ y: y * sign, description: "1,000,000" })),
      dataLabels: { enabled: true, overflow: "none" },
    }));
    const { labels, layout } = draw({ series }, { height: 200 });
    expect(labels.length).toBeGreaterThan(4);
    const { plot, valueAxes } = layout;
    const { min = 0, max = 1 } = valueAxes[0] ?? {};
    const toPixel = (value: number) => plot.top + ((max - value) / (max - min)) * plot.height;
    const covering = labels.filter(({ label, box, isInside }) => {
      if (isInside) return false;
      const y = label.series.ys[label.index] ?? 0;
      return y < 0 ? box.top < toPixel(y) || bottom(box) > bottom(plot) : bottom(box) > toPixel(y);
    });
    expect(covering).toEqual([]);
  });

  test.each([
    [600, false, 1, 50],
    [600, true, 1, 50],
    [200, false, 1, 50],
    [150, false, 1, 400],
    [600, false, -1, 0],
    [600, true, -1, 0],
  ])(
    "cover no markers (width: %d, inverted: %s, sign: %d, end of the axis: %d)",
    (width, inverted, sign, max) => {
      const numbers = [40, 41, 42, 43, 44, 45];
      const toPoint = (y: number) => ({ y: sign * y, description: "40.5K" });
      const dataLabels = { enabled: true, overflow: "none" };
      const marker = { enabled: true, radius: 4 };
      const plan = numbers.map((y, index) => toPoint(y + 2 * index));
      const lastYear = numbers.map((y, index) => toPoint(y - index));
      const { labels, series } = draw(
        {
          chart: { inverted },
          yAxis: [{ softMax: max }],
          series: [
            { type: "column", data: numbers.map(toPoint), dataLabels },
            { type: "line", lineWidth: 0, marker, data: plan },
            { type: "line", lineWidth: 0, marker, data: lastYear },
          ],
        },
        { width },
      );
      expect(labels).toHaveLength(numbers.length);
      const markers = series.filter(({ series: { type } }) => !type.hasColumns);
      const hidden = markers.flatMap(({ mainPositions, valuePositions }) =>
        mainPositions.filter((main, index) => {
          const [x, y] = inverted
            ? [valuePositions[index] ?? 0, main]
            : [main, valuePositions[index] ?? 0];
          return labels.some(({ box }) => contains(box, x, y));
        }),
      );
      expect(hidden).toEqual([]);
    },
  );

  test.each([
    [false, 1, [41, 20]],
    [false, -1, [41, 20]],
    [true, 1, [41, 20]],
    [true, -1, [41, 20]],
    [false, 1, [39, 39]],
    [true, 1, [39, 39]],
  ])(
    "are shown for a column and for the marker of its plan (inverted: %s, sign: %d, plans: %j)",
    (inverted, sign, plans) => {
      const marker = { enabled: true, radius: 4 };
      const dataLabels = { enabled: true };
      const series = [
        { type: "column", data: [40 * sign, 40 * sign], dataLabels },
        { type: "line", lineWidth: 0, marker, data: plans.map((y) => y * sign), dataLabels },
      ];
      const { labels } = draw({ chart: { inverted }, series });
      expect(labels).toHaveLength(4);
      // Both labels must be inside. If only one column had its label above it, that label could be mistaken for
      // another plan.
      const ofColumns = labels.filter(({ label }) => label.series.type.hasColumns);
      expect(ofColumns.map(({ isInside }) => isInside)).toEqual([true, true]);
    },
  );

  test("are beyond the markers of plans if columns are low and narrow, at any fraction of a pixel", () => {
    const marker = { enabled: true, radius: 4 };
    const data = [90, 10, 11, 12, 13, 14, 15, 16].map((y) => ({ y, description: "€6,055" }));
    const plans = data.map(({ y }) => y + 5);
    const series = [
      { type: "column", data, dataLabels: { enabled: true } },
      { type: "line", lineWidth: 0, marker, data: plans },
    ];
    const size = { width: 200, height: 220, measure: (text: string) => text.length * 4.3 };
    expect(draw({ series }, size).labels).toHaveLength(data.length);
  });

  test("are next to columns that are too thin for them, even if a line has labels, too", () => {
    const data = Array.from({ length: 30 }, (_, day) => ({
      y: 40 + (day % 7),
      description: "€646K",
    }));
    const dataLabels = { enabled: true };
    const series = ["column", "line"].map((type) => ({ type, data, dataLabels }));
    const { labels, boxes } = draw({ series }, { width: 360 });
    const [columns = []] = boxes.values();
    const gaps = labels
      .filter(({ label }) => label.series.type.hasColumns)
      .map(({ label, box }) => (columns[label.index]?.top ?? 0) - bottom(box));
    expect(gaps.length).toBeGreaterThan(10);
    expect(Math.max(...gaps)).toBeLessThan(5);
  });

  test("are rotated inside narrow columns, even if a line has labels, too", () => {
    const series = [37, 40].map((y, index) => ({
      type: index ? "column" : "line",
      data: Array(6).fill({ y, description: "€1,234,567" }),
      dataLabels: { enabled: true },
    }));
    const { labels } = draw({ series }, { width: 240 });
    expect(labels.filter(({ rotation }) => rotation !== 0)).toHaveLength(6);
  });

  test.each([
    { inverted: false, width: 200, height: 300, turned: -90 },
    { inverted: true, width: 300, height: 90, turned: 0 },
  ])(
    "run along the thin parts of stacked columns (inverted: $inverted)",
    ({ inverted, turned, ...size }) => {
      const data = [90, 10, 90, 10].map((y) => ({ y, description: "€1,234,567" }));
      const column = { type: "column", stacking: "normal", data, dataLabels: { enabled: true } };
      const { labels, boxes } = draw({ chart: { inverted }, series: [column] }, size);
      const [pieces = []] = boxes.values();
      expect(labels.map(({ label: { index }, rotation }) => [index, rotation])).toEqual([
        [0, turned],
        [2, turned],
      ]);
      // Above and below the digits, a label has this many empty pixels.
      const air = 2;
      for (const { label, box } of labels) {
        const piece = pieces[label.index] as Box;
        expect(contains(piece, box.left + air, box.top + air)).toBe(true);
        expect(contains(piece, right(box) - air, bottom(box) - air)).toBe(true);
      }
    },
  );

  test("are all black for a series of markers if one label is on a column", () => {
    const marker = { enabled: true, radius: 4 };
    const dataLabels = { enabled: true, style: { color: "#606060" } };
    const markers = { type: "line", lineWidth: 0, marker, dataLabels };
    const series = [
      { type: "column", data: [40, 40] },
      { ...markers, data: [20, 60] },
      { ...markers, data: [80, 90] },
    ];
    const looks = draw({ series }).shapes.flatMap((one) =>
      one.kind === "texts" && one.halo ? [[one.color, ...one.texts.map(({ text }) => text)]] : [],
    );
    expect(looks).toEqual([
      ["#000000", "20", "60"],
      ["#606060", "80", "90"],
    ]);
  });

  test("are black outside of short columns, even if the options make them white for the inside", () => {
    const dataLabels = { enabled: true, inside: true, style: { color: "#FFFFFF" } };
    const { shapes } = draw({ series: [{ type: "column", data: [40, 1], dataLabels }] });
    const beyond = shapes.flatMap((one) => (one.kind === "texts" && one.halo ? [one.color] : []));
    expect(beyond).toEqual(["#000000"]);
  });

  test.each([false, true])("are inside the parts of stacked areas (inverted: %s)", (inverted) => {
    const series = [30, 50, 1].map((y) => ({
      type: "area",
      stacking: "normal",
      data: [y, y, y],
      dataLabels: { enabled: true, style: { color: "#606060" } },
    }));
    const { labels, layout, shapes } = draw({ chart: { inverted }, series });
    const { plot, valueAxes } = layout;
    const { min = 0, max = 1 } = valueAxes[0] ?? {};
    const valueAt = ({ left, top, width, height }: Box) => {
      const across = inverted
        ? (left + width / 2 - plot.left) / plot.width
        : (bottom(plot) - top - height / 2) / plot.height;
      return Math.round(min + across * (max - min));
    };
    // The last area is too low for its labels.
    expect(labels.map(({ label, box }) => [label.text, valueAt(box)])).toEqual([
      ...Array(3).fill(["30", 66]),
      ...Array(3).fill(["50", 26]),
    ]);
    const isCut = ({ left, top, ...size }: Box) =>
      left < plot.left ||
      top < plot.top ||
      left + size.width > right(plot) ||
      top + size.height > bottom(plot);
    expect(labels.filter(({ box }) => isCut(box))).toEqual([]);
    const looks = shapes.flatMap((one) => (one.kind === "texts" && one.halo ? [one.color] : []));
    expect(looks).toEqual(["#000000"]);
  });

  test("lose the rotation from the options if they move into a wide column", () => {
    const marker = { enabled: true, radius: 4 };
    const point = { y: 40, description: "€120,000" };
    const series = [
      { type: "column", data: [point], dataLabels: { enabled: true, rotation: -90 } },
      { type: "line", lineWidth: 0, marker, data: [41] },
    ];
    const [moved] = draw({ series }).labels;
    expect(moved?.rotation).toBe(0);
    expect(moved?.box.width).toBeGreaterThan(measure(point.description));
  });

  test("are all inside the columns if one column has the marker of another value axis above it", () => {
    const marker = { enabled: true, radius: 4 };
    const dataLabels = { enabled: true };
    const rate = { y: 41, description: "41%" };
    const series = [
      { type: "column", data: [40, 20], dataLabels },
      { type: "line", lineWidth: 0, marker, yAxis: 1, data: [rate, rate], dataLabels },
    ];
    const yAxis = Array(2).fill({ autoMin: false, min: 0, autoMax: false, max: 50 });
    const ofColumns = draw({ yAxis, series }).labels.slice(0, 2);
    expect(ofColumns.map(({ isInside }) => isInside)).toEqual([true, true]);
  });

  test.each([false, true])(
    "are further away from a short column than the label of its plan (inverted: %s)",
    (inverted) => {
      const marker = { enabled: true, radius: 4 };
      const dataLabels = { enabled: true };
      const series = [
        { type: "column", data: [40, 1], dataLabels },
        { type: "line", lineWidth: 0, marker, data: [41, 1], dataLabels },
      ];
      const { labels } = draw({ chart: { inverted }, series });
      const distance = ({ box }: { readonly box: Box }) => (inverted ? box.left : -box.top);
      const ofShort = labels
        .filter(({ label }) => label.index === 1)
        .toSorted((one, other) => distance(one) - distance(other));
      expect(labels).toHaveLength(4);
      expect(ofShort.map(({ label }) => label.series.index)).toEqual([1, 0]);
    },
  );

  test.each([
    ["#FFFFFF", "rgba(0, 0, 0, .5)"],
    ["#000000", "rgba(255, 255, 255, .5)"],
  ])("have a readable background: %s on %s", (color, fill) => {
    const dataLabels = { enabled: true, color, backgroundColor: "harmonize" };
    const { shapes } = draw({ series: [{ data: described, dataLabels }] });
    expect(shapes).toContainEqual(expect.objectContaining({ kind: "path", fill }));
  });
});

describe("taps", () => {
  test("select a column if they are on the column, on its label or close to them", () => {
    const dataLabels = { enabled: true, allowOverlap: true };
    const scene = draw({ series: [{ type: "column", data: [10, 20, null, 40], dataLabels }] });
    const [boxes] = [...scene.boxes.values()];
    const { left = 0, top = 0, width = 0 } = boxes?.[1] ?? {};
    const second = { kind: "point", series: 0, index: 1 };
    expect(findTarget(scene, left + width / 2, top + 5)).toMatchObject(second);
    expect(findTarget(scene, left + width / 2, top - 10)).toMatchObject(second);
    expect(findTarget(scene, left + width / 2, top - 60)).toBeUndefined();
  });

  test("select a member if they are on its name, also in an inverted chart", () => {
    for (const inverted of [false, true]) {
      const scene = draw({
        chart: { inverted },
        xAxis: [{ categories: ["North", "South"] }],
        series: [{ type: "column", data: [10, 20] }],
      });
      const { plot } = scene.layout;
      const [x, y] = inverted
        ? [plot.left - 15, plot.top + plot.height * 0.7]
        : [plot.left + plot.width * 0.75, plot.top + plot.height + 15];
      expect(findTarget(scene, x, y)).toMatchObject({ kind: "member", index: 1 });
    }
  });

  test.each([false, true])(
    "select nothing if they are on the name of a group (inverted: %s)",
    (inverted) => {
      const groups = ["North", "South"].map((name) => ({
        name,
        categories: ["Old", "New", "Small"],
      }));
      const scene = draw({
        chart: { inverted },
        xAxis: [{ groupedCategories: { categories: groups } }],
        series: [{ type: "column", data: [1, 2, 3, 4, 5, 6] }],
      });
      const findText = (searchedText: string) => {
        const { x = 0, y = 0 } = textsOf(scene).find(({ text }) => text === searchedText) ?? {};
        return findTarget(scene, inverted ? x - LETTER_PX : x, y - 4);
      };
      expect(findText("New")).toMatchObject({ kind: "member", index: 1 });
      expect(findText("North")).toBeUndefined();
    },
  );

  test.each([-45, 45, -90])(
    "select a member if they are on its name, which is rotated by %i°",
    (rotation) => {
      const categories = members(24);
      const scene = draw({
        xAxis: [{ categories, labels: { rotation } }],
        series: [{ data: [10] }],
      });
      const names = textsOf(scene).filter(({ text }) => categories.includes(text));
      const toMiddle = (10 * LETTER_PX * Math.sign(rotation)) / 2;
      const angle = (rotation * Math.PI) / 180;
      expect(names.length).toBeGreaterThan(12);
      for (const { text, x, y } of names) {
        const middle = [x + toMiddle * Math.cos(angle), y + toMiddle * Math.sin(angle)] as const;
        const found = findTarget(scene, ...middle);
        expect(found?.kind === "member" && categories[found.index]).toBe(text);
      }
    },
  );

  test("select the nearest point if they are inside an area", () => {
    const scene = draw({ series: [{ type: "area", data: [50, 60, 70, 60] }] });
    const { plot } = scene.layout;
    const at = plot.left + plot.width * 0.62;
    expect(findTarget(scene, at, plot.top + plot.height - 30)).toMatchObject({ index: 2 });
  });

  test("select nothing above an area, and the nearer point below its slope", () => {
    const data = [100, 0, 0, 0, 0];
    const scene = draw({ yAxis: [{ max: 100 }], series: [{ type: "area", data }] });
    const { plot } = scene.layout;
    const [series] = scene.series;
    const [first = 0, second = 0, , fourth = 0] = series?.mainPositions ?? [];
    const middle = plot.top + plot.height / 2;
    expect(findTarget(scene, fourth, middle)).toBeUndefined();
    const onSlope = first + (second - first) * 0.6;
    const underSlope = plot.top + plot.height * 0.65;
    expect(findTarget(scene, onSlope, underSlope)).toMatchObject({ index: 1 });
  });

  test.each([false, true])(
    "select the smallest one of overlapping bands (inverted: %s)",
    (inverted) => {
      const year = { id: "year", from: 0, to: 11, isTappable: true };
      const month = { id: "month", from: 6, to: 7, isTappable: true };
      for (const plotBands of [
        [year, month],
        [month, year],
      ]) {
        const data = Array.from({ length: 12 }, (_, x) => ({ x, y: 1 }));
        const scene = draw({ chart: { inverted }, xAxis: [{ plotBands }], series: [{ data }] });
        const { plot } = scene.layout;
        const findAt = (share: number) =>
          findTarget(scene, plot.left + plot.width * share, plot.top + plot.height * share);
        expect(findAt(6.5 / 11)).toEqual({ kind: "band", band: month });
        expect(findAt(3 / 11)).toEqual({ kind: "band", band: year });
      }
    },
  );

  test.each([3, 12])(
    "select the line that they hit between two of %i points, even if another line has a closer point",
    (count) => {
      const zigzag = (low: number, high: number) =>
        Array.from({ length: count }, (_, index) => (index % 2 === 0 ? low : high));
      const scene = draw({ series: [{ data: zigzag(0, 100) }, { data: zigzag(45, 145) }] });
      for (const { series, mainPositions, valuePositions } of scene.series) {
        const [first = 0, second = 0] = mainPositions;
        const [start = 0, end = 0] = valuePositions;
        const found = [0.1, 0.3, 0.45, 0.55, 0.7, 0.9].map((share) =>
          findTarget(scene, first + (second - first) * share, start + (end - start) * share),
        );
        const expected = [0, 0, 0, 1, 1, 1].map((index) => ({ series: series.index, index }));
        expect(found).toMatchObject(expected);
      }
    },
  );

  test.each([
    ["a marker", { type: "line", lineWidth: 0, marker: { enabled: true, radius: 6 } }, "column"],
    ["a line", { type: "line" }, "column"],
    ["the edge of an area", { type: "area" }, "area"],
  ])("select %s, even if there is something larger behind it", (_, small, type) => {
    const scene = draw({
      series: [
        { ...small, data: [50, 50] },
        { type, data: [90, 90] },
      ],
    });
    const [along = 0] = scene.series[0]?.mainPositions ?? [];
    const at = (series: number) =>
      scene.series.find((placed) => placed.series.index === series)?.valuePositions[0] ?? 0;
    expect(findTarget(scene, along, at(0) + 7)).toMatchObject({ series: 0, index: 0 });
    expect(findTarget(scene, along, at(0) - 7)).toMatchObject({ series: 0, index: 0 });
    expect(findTarget(scene, along, at(0) - 16)).toMatchObject({ series: 1, index: 0 });
  });

  test.each([
    ["an area is behind it", { type: "area", data: [30, 30, 2, 1] }],
    ["a line is in front of it", { type: "line", data: [62, 43, 3.2, 2.2] }],
  ])("select a low column if they are in its middle, even if %s", (_, other) => {
    const series = [{ type: "column", data: [60, 40, 3, 2] }, other];
    const scene = draw({ series });
    const [boxes = []] = [...scene.boxes.values()];
    const found = boxes.map((box) => {
      const { left = 0, top = 0, width = 0, height = 0 } = box ?? {};
      return findTarget(scene, left + width / 2, top + height / 2);
    });
    expect(found).toMatchObject([0, 1, 2, 3].map((index) => ({ series: 0, index })));
  });

  test("select a column if they are just above it, not the edge of an area that it hides", () => {
    const series = [
      { type: "column", data: [60, 40] },
      { type: "area", data: [59, 39] },
    ];
    const scene = draw({ series });
    const [[box] = []] = [...scene.boxes.values()];
    const { left = 0, top = 0, width = 0 } = box ?? {};
    expect(findTarget(scene, left + width / 2, top - 2)).toMatchObject({ series: 0, index: 0 });
  });
});

test.each([
  [false, false],
  [false, true],
  [true, false],
  [true, true],
])(
  "the members and the scrollbar move with the finger (inverted: %s, reversed: %s)",
  (inverted, reversed) => {
    const options = { ...windowed(40, { reversed }), chart: { inverted } };
    const scene = composePlot({ options, width: 600, height: 300, measure }) as PlotScene;
    const { plot } = scene.layout;
    const middle = { x: plot.left + plot.width / 2, y: plot.top + plot.height / 2 };
    const drag = (from: Position, by: number) => {
      const to = { x: from.x + (inverted ? 0 : by), y: from.y + (inverted ? by : 0) };
      return scene.startDrag(from, to)?.end(to).scene as PlotScene;
    };
    const placeOf = ({ positions }: PlotScene) => positions.series[0]?.mainPositions[5] ?? 0;
    const toFirst = reversed ? 100 : -100;
    expect(Math.sign(placeOf(drag(middle, toFirst)) - placeOf(scene))).toBe(Math.sign(toFirst));
    const onBar = inverted ? { x: right(plot) + 8, y: middle.y } : { x: middle.x, y: 294 };
    expect(drag(onBar, -toFirst).visibleMembers?.min).toBeGreaterThan(0);
  },
);

test.each([
  ["beyond", 12, 20],
  ["inside", 0, 3],
])("labels %s their columns stay there while the user scrolls", (_, from, to) => {
  const plans = Array.from({ length: 30 }, (_plan, index) =>
    index >= from && index < to ? 41 : 90,
  );
  const { xAxis = [] } = windowed(plans.length);
  const series = [
    { type: "column", data: plans.map(() => 40), dataLabels: { enabled: true } },
    { type: "line", lineWidth: 0, marker: { enabled: true, radius: 4 }, data: plans },
  ];
  const input = { options: { xAxis, series }, width: 300, height: 300, measure };
  const areInside = (scene: Scene | undefined) =>
    (scene as PlotScene).positions.labels.some(({ isInside }) => isInside);
  const scene = composePlot(input);
  const [start, end] = [250, 50].map((x) => ({ x, y: 100 })) as [Position, Position];
  const drag = scene.startDrag?.(start, end);
  expect(areInside(drag?.move(end))).toBe(areInside(scene));
  // When the drag has ended, the labels are placed again, because there are other markers now.
  expect(areInside(drag?.end(end).scene)).toBe(!areInside(scene));
});

test("a drag from edge to edge selects the first and the last day, for any width of the chart", () => {
  const data = Array.from({ length: 30 }, (_, day) => ({ x: Date.UTC(2026, 3, 1 + day), y: day }));
  const options = {
    chart: { zoomType: "x" },
    xAxis: [{ type: "datetime" }],
    series: [{ type: "line", data }],
  };
  const marks = Array.from({ length: 100 }, (_, step) => {
    const width = 300 + step * 7;
    const scene = composePlot({ options, width, height: 300, measure });
    const end = { x: width, y: 0 };
    return scene.startDrag?.({ x: 0, y: 0 }, end)?.end(end).selected;
  });
  const [min, max] = [data[0]?.x, data.at(-1)?.x];
  expect(marks.filter((mark) => mark?.min !== min || mark?.max !== max)).toEqual([]);
});

test("the labels of a value axis inside the plot don't make the plot smaller", () => {
  const plotWith = (labels: AxisLabelOptions) =>
    draw({ yAxis: [{ labels }], series: [{ type: "column", data: [1, 2] }] }).layout.plot;
  expect(plotWith({ align: "left" })).toEqual(plotWith({ enabled: false }));
});

test("a plot line covers the grid line at the same value", () => {
  const [band, grid, line] = ["#eeeeee", "#cccccc", "#b0302b"];
  const marks = {
    plotBands: [{ from: 0, to: 50, color: band }],
    plotLines: [{ value: 50, color: line }],
  };
  const { shapes } = draw({
    yAxis: [{ gridLineWidth: 1, gridLineColor: grid, ...marks }],
    series: [{ data: [0, 100] }],
  });
  const colors = shapes.map((shape) => shape.kind === "path" && (shape.stroke ?? shape.fill));
  expect(colors.filter((color) => [band, grid, line].includes(String(color)))).toEqual([
    band,
    grid,
    line,
  ]);
});

test("margins that would leave no room for the plot are ignored", () => {
  const chart = { marginLeft: 150, marginRight: 150, spacing: [90, 0, 90, 0] };
  const { plot } = draw({ ...windowed(3), chart }, { width: 200, height: 150 }).layout;
  expect(plot.width).toBeGreaterThan(100);
  expect(plot.height).toBeGreaterThan(50);
});

test("a long title is shortened at its end", () => {
  const title = { text: "Sales of all stores ".repeat(10) };
  const long = { title, xAxis: [{ title }], series: [{ type: "scatter", data: [[1, 2]] }] };
  for (const options of [long, { ...long, chart: { inverted: true } }]) {
    const titles = textsOf(draw(options)).filter(({ text }) => text.startsWith("Sales"));
    expect(titles).toHaveLength(2);
    for (const { text, rotation } of titles) {
      expect(text.length * LETTER_PX).toBeLessThanOrEqual(rotation ? 300 : 600);
    }
  }
});

test("the title of an axis can be longer than the axis", () => {
  const title = { text: "Sales in thousands" };
  const options = {
    chart: { inverted: true },
    xAxis: [{ categories: members(3, 4), title }],
    yAxis: [{ title: { text: "€" } }],
    series: [{ type: "column", data: [1, 2, 3] }],
  };
  const scene = draw(options, { width: 180, height: 130 });
  expect(scene.layout.plot.height).toBeLessThan(title.text.length * LETTER_PX);
  expect(textsOf(scene)).toContainEqual(expect.objectContaining({ ...title, rotation: -90 }));
});

test("the title of a scrollable axis is between the names of members and the scrollbar", () => {
  const texts = textsOf(draw(windowed(40, { title: { text: "Store" } })));
  const [title] = texts.filter(({ text }) => text === "Store");
  const names = texts.filter(({ text }) => text.endsWith("x"));
  expect(title?.y).toBeLessThan(300 - SCROLLBAR_SPACE);
  expect(title?.y).toBeGreaterThan(Math.max(...names.map(({ y }) => y)) + LETTER_PX);
});

describe("a low chart", () => {
  const title = { text: "€" };
  const titled = {
    yAxis: [{ title }, { title, opposite: true }],
    xAxis: [{ categories: members(5, 4), title }],
    series: [0, 1].map((yAxis) => ({ type: "column", yAxis, data: [1, 2, 3, 4, 5] })),
  };

  test.each<[string, ChartOptions]>([
    ["it has titles at its axes", titled],
    ["it is inverted, and has titles at its axes", { ...titled, chart: { inverted: true } }],
    ["it has long names of members", { ...titled, xAxis: [{ categories: members(5, 40) }] }],
  ])("has room for its points, even if %s", (_, options) => {
    for (const height of [50, 80, 100, 120]) {
      const { plot } = draw(options, { width: 180, height }).layout;
      expect(plot.height, `${height} px`).toBeGreaterThan(height / 6);
    }
  });

  test("first hides its titles, and then the names of members", () => {
    const tell = (height: number) =>
      textsOf(draw(titled, { height })).flatMap(({ text }) =>
        text === title.text || text === "1xxx" ? [text] : [],
      );
    expect([150, 90, 50].map(tell)).toEqual([["1xxx", "€", "€", "€"], ["1xxx"], []]);
  });
});

test("a plot refuses a series whose type has no axes", () => {
  expect(() => draw({ series: [{ type: "pie", data: [1] }] })).toThrow("pie");
});

test("drawing a chart doesn't change its options", () => {
  const frozen = (value: unknown): unknown => {
    if (typeof value !== "object" || value === null) return value;
    for (const part of Object.values(value)) frozen(part);
    return Object.freeze(value);
  };
  const options: ChartOptions = {
    ...windowed(40),
    yAxis: [{ plotLines: [{ value: 80 }], scaleAtZero: true }],
  };
  frozen(options);
  expect(draw(options).shapes.length).toBeGreaterThan(3);
});

test.each([
  ["no size", {}, { width: 0, height: 0 }],
  ["no series", { series: [], xAxis: [{ categories: ["a"] }] }, {}],
  ["no values", { series: [{ data: [null, null] }] }, {}],
  [
    "a single date",
    { xAxis: [{ type: "datetime" }], series: [{ type: "column", data: [[5 * DAY, 3]] }] },
    {},
  ],
  [
    "a tiny tick interval",
    { yAxis: [{ autoTickInterval: false, tickInterval: 0.01 }], series: [{ data: [1, 1.3] }] },
    {},
  ],
  ["huge values", { series: [{ data: [1e300, -1e300] }] }, {}],
])("a chart with %s is drawn without invalid coordinates", (_, options: ChartOptions, input) => {
  const scene = draw(options, input);
  expect(JSON.stringify(scene.shapes)).not.toContain("NaN");
});
