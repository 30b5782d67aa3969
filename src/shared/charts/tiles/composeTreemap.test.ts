import { describe, expect, test } from "vitest";
import { composeChart } from "../composeChart.ts";
import type { ChartOptions, PointRecord } from "../options.ts";
import type { HiddenPoints } from "../scene.ts";
import { type Box, contains, overlaps, right } from "../shapes.ts";
import { placeCells } from "./cells.ts";

const frame: Box = { left: 10, top: 20, width: 400, height: 300 };
const measure = (text: string) => text.length * 6;

const cells: readonly PointRecord[] = [
  { id: "A", name: "Garden", value: 60 },
  { id: "A1", parent: "A", name: "Plants", value: 40 },
  { id: "A2", parent: "A", name: "Tools", value: 20 },
  { id: "B", name: "Bath", value: 30 },
  { id: "B1", parent: "B", name: "Towels", value: 25 },
  { id: "B2", parent: "B", name: "Care", value: 5 },
  { id: "C", name: "Food", value: 10 },
];

function place(layoutAlgorithm: string, hidden?: HiddenPoints) {
  const series = [{ type: "treemap", layoutAlgorithm, data: cells }];
  return placeCells(
    { options: { series }, width: 420, height: 330, measure, hidden },
    frame,
    undefined,
  );
}

function area({ width, height }: Box): number {
  return width * height;
}

describe.each(["squarified", "stripes"])('a tree map with the layout "%s"', (layout) => {
  test("has cells with areas proportional to their values, inside their outer cells", () => {
    const placed = place(layout);
    expect(placed).toHaveLength(cells.length);
    for (const { point, box } of placed) {
      const share = area(box) / area(frame);
      expect(Math.abs(share / ((point.value ?? 0) / 100) - 1)).toBeLessThan(0.02);
      const outer = placed.find(({ point: { id } }) => id === point.parent)?.box ?? frame;
      expect(contains(outer, box.left + 0.01, box.top + 0.01)).toBe(true);
      expect(contains(outer, right(box) - 0.01, box.top + box.height - 0.01)).toBe(true);
    }
    const inner = placed.filter(({ hasInnerCells }) => !hasInnerCells).map(({ box }) => box);
    const shrunk = inner.map((box) => ({
      ...box,
      width: box.width - 0.01,
      height: box.height - 0.01,
    }));
    expect(
      shrunk.some((one) => shrunk.some((other) => one !== other && overlaps(one, other))),
    ).toBe(false);
  });

  test("fills the space of hidden cells with the others", () => {
    const placed = place(layout, new Map([[0, new Set([1, 2, 6])]]));
    expect(placed.map(({ point }) => point.name)).toEqual(["Bath", "Towels", "Care"]);
    expect(area(placed[0]?.box ?? frame)).toBeCloseTo(area(frame));
  });
});

test('the layouts "stripes" and "squarified" place the same cells differently', () => {
  const boxes = (layout: string) => place(layout).map(({ box }) => box);
  expect(boxes("stripes")).not.toEqual(boxes("squarified"));
});

function draw(options: ChartOptions, data: readonly PointRecord[] = cells) {
  const series = [{ type: "treemap", data }];
  return composeChart({ options: { ...options, series }, width: 400, height: 300, measure });
}

function wordsIn(options: ChartOptions, data?: readonly PointRecord[]): string[] {
  return draw(options, data).shapes.flatMap((shape) =>
    shape.kind === "texts" ? shape.texts.map(({ text }) => text) : [],
  );
}

test("a tap selects the inner cell, and a tap on the name of an outer cell selects the outer cell", () => {
  const scene = draw({});
  const texts = scene.shapes.flatMap((shape) => (shape.kind === "texts" ? shape.texts : []));
  const tapOn = (name: string) => {
    const { x = 0, y = 0 } = texts.find(({ text }) => text === name) ?? {};
    return scene.findTarget({ x: x + 1, y: y - 3 });
  };
  expect(["Garden", "Plants", "Towels", "Food"].map((name) => tapOn(name))).toMatchObject(
    [0, 1, 4, 6].map((index) => ({ kind: "point", series: 0, index })),
  );
});

test.each([
  ["columns", 400, 300],
  ["rows", 150, 300],
])(
  "the names of stripes in %s are above the stripes, and cover no inner cells",
  (_, width, height) => {
    const series = [{ type: "treemap", layoutAlgorithm: "stripes", data: cells }];
    const scene = composeChart({ options: { series }, width, height, measure });
    const texts = scene.shapes.flatMap((shape) => (shape.kind === "texts" ? shape.texts : []));
    const find = (name: string) => texts.find(({ text }) => text === name) ?? { x: -1, y: -1 };
    for (const [stripe, name] of [
      [0, "Garden"],
      [3, "Bath"],
    ] as const) {
      const { x, y } = find(name);
      expect(scene.findTarget({ x: x + 1, y })).toMatchObject({ index: stripe });
      expect(scene.findTarget({ x: x + 1, y: y + 8 })).toMatchObject({ index: stripe + 1 });
      expect(scene.findTarget({ x: x + 1, y: y - 16 })).not.toMatchObject({ index: stripe + 1 });
    }
    // The cells next to the name of a stripe still have their own names.
    expect([find("Plants").y, find("Towels").y]).not.toContain(-1);
  },
);

test("stripes are columns if there is no room for names above rows", () => {
  const data = Array.from({ length: 6 }, (_, at) => [
    { id: `${at}`, name: `Region ${at}` },
    { parent: `${at}`, name: "a", value: 3 },
    { parent: `${at}`, name: "b", value: 2 },
  ]).flat();
  const series = [{ type: "treemap", layoutAlgorithm: "stripes", data }];
  const scene = composeChart({ options: { series }, width: 360, height: 180, measure });
  const texts = scene.shapes.flatMap((shape) => (shape.kind === "texts" ? shape.texts : []));
  const names = texts.filter(({ text }) => text.startsWith("Regi"));
  expect(names).toHaveLength(6);
  expect(new Set(names.map(({ y }) => y)).size).toBe(1);
});

test("cells with a negative value have a red edge, even if they are red", () => {
  const data = [{ value: 3, color: "red", className: "x negativeDataPoint" }, { value: 2 }];
  const strokes = draw({}, data).shapes.map((shape) => (shape.kind === "path" ? shape.stroke : ""));
  expect(strokes.filter((stroke) => stroke === "red")).toHaveLength(1);
});

test("a colour bar explains the colours, and texts are readable on each of them", () => {
  const colorAxis = {
    min: -10,
    max: 10,
    stops: [
      [0, "#000000"],
      [1, "#ffffff"],
    ] as const,
  };
  const data = [
    { name: "Dark", value: 3, colorValue: -10 },
    { name: "Light", value: 2, colorValue: 99 },
    { name: "Unknown", value: 2, colorValue: null },
  ];
  const { shapes } = draw({ colorAxis }, data);
  const colorOf = (name: string) =>
    shapes.flatMap((shape) =>
      shape.kind === "texts" && shape.texts.some(({ text }) => text === name) ? shape.color : [],
    );
  expect([colorOf("Dark"), colorOf("Light")]).toEqual([["#FFFFFF"], ["#000000"]]);
  expect(wordsIn({ colorAxis }, data)).toEqual(expect.arrayContaining(["-10", "0", "10"]));
  expect(wordsIn({ colorAxis, legend: { enabled: false } }, data)).not.toContain("-10");
});

test("a single value has the middle colour of the colour axis", () => {
  const stops = [
    [0, "#ff0000"],
    [0.5, "#ffffff"],
    [1, "#00ff00"],
  ] as const;
  for (const colorValue of [0, 0.3, 100, -7]) {
    const { shapes } = draw({ colorAxis: { stops } }, [{ value: 1, colorValue }]);
    expect(shapes[0]).toMatchObject({ fill: "#ffffff" });
  }
});

test('a colour axis can mix colours with names, such as "navy"', () => {
  const colorAxis = {
    min: 0,
    max: 100,
    stops: [
      [0, "navy"],
      [1, "white"],
    ] as const,
  };
  const { shapes } = draw(
    { colorAxis },
    [0, 50].map((colorValue) => ({ value: 1, colorValue })),
  );
  const fills = shapes.flatMap((shape) => (shape.kind === "path" ? (shape.fill ?? []) : []));
  expect(fills.slice(0, 2)).toEqual(["#000080", expect.stringMatching(/^#8[0-2]8[0-2]c/)]);
});

test("a value that is not a number has no cell, but a name can be a number", () => {
  const data = [{ name: 2026, value: 3 }, { name: "Text", value: "9" }, { value: Number.NaN }];
  const words = wordsIn({}, data as unknown as PointRecord[]);
  expect(words).toEqual(["2026"]);
});

test.each([
  ["a tree map without data is empty", []],
  ["a tree map without positive values is empty", [{ value: null }, { value: -1 }, { value: 0 }]],
  [
    "a tree map is empty if its cells contain each other",
    [
      { id: "a", parent: "b" },
      { id: "b", parent: "a" },
    ],
  ],
])("%s", (_, data) => {
  expect(draw({}, data).findTarget({ x: 200, y: 150 })).toBeUndefined();
});
