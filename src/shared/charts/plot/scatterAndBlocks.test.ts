import { describe, expect, test } from "vitest";
import { composeChart } from "../composeChart.ts";
import type { Position } from "../gestures.ts";
import type { ChartOptions, PointOptions } from "../options.ts";
import type { Box } from "../shapes.ts";
import { PlotScene } from "./PlotScene.ts";

const measure = (text: string) => text.length * 6;

function draw(
  type: string,
  data: readonly PointOptions[],
  options: ChartOptions = {},
  height = 300,
): PlotScene {
  const series = [{ type, data, ...options.series?.[0] }];
  const scene = composeChart({ options: { ...options, series }, width: 500, height, measure });
  if (!(scene instanceof PlotScene)) throw new Error("Points stand in a plot.");
  return scene;
}

function textsIn({ shapes }: PlotScene): string[] {
  return shapes.flatMap((shape) =>
    shape.kind === "texts" ? shape.texts.map(({ text }) => text) : [],
  );
}

/** Returns the position of two values in the chart. */
function at({ layout }: PlotScene, x: number, y: number): Position {
  const { plot, mainAxis, valueAxes } = layout;
  const { min = 0, max = 1 } = valueAxes[0] ?? {};
  return {
    x:
      plot.left +
      ((x - mainAxis.range.min) / (mainAxis.range.max - mainAxis.range.min)) * plot.width,
    y: plot.top + ((max - y) / (max - min)) * plot.height,
  };
}

describe("a scatter chart", () => {
  const data = [
    { x: 70, y: 31 },
    { x: -12, y: 38 },
    { x: 20, y: 33 },
  ];

  test("has axes that show all points, and start and end at round values", () => {
    const { mainAxis, valueAxes } = draw("scatter", data).layout;
    expect(mainAxis.range).toEqual({ min: -20, max: 80 });
    // If the axis started at zero, points with similar values would cover each other.
    expect(valueAxes[0]?.min).toBeGreaterThan(0);
  });

  test("doesn't show points without a value on one of the axes", () => {
    const { mainAxis, series } = draw("scatter", [...data, { x: null, y: 900 }]).layout;
    expect(mainAxis.range).toEqual({ min: -20, max: 80 });
    expect(series[0]?.ys.at(-1)).toBeNaN();
  });

  test("selects the point that the user taps", () => {
    const scene = draw("scatter", data);
    for (const [index, { x, y }] of data.entries())
      expect(scene.findTarget(at(scene, x, y))).toMatchObject({ kind: "point", index });
  });

  test("shows the names of points only where they cover no other names or points", () => {
    const crowd = Array.from({ length: 60 }, (_, index) => ({
      x: (index * 37) % 101,
      y: (index * 61) % 103,
      name: `Member ${index}`,
    }));
    const dataLabels = { enabled: true, format: "{point.name}" };
    const { positions } = draw("scatter", crowd, { series: [{ dataLabels }] });
    const points = crowd.map(({ x, y }) => at(draw("scatter", crowd), x, y));
    expect(positions.labels.length).toBeGreaterThan(20);
    for (const { box } of positions.labels) {
      const covers = ({ x, y }: Position) =>
        x > box.left && x < box.left + box.width && y > box.top && y < box.top + box.height;
      expect(points.filter(covers)).toEqual([]);
    }
  });

  test("colours its points with the colour axis, except for points with their own colour", () => {
    const colorAxis = {
      stops: [
        [0, "#000000"],
        [1, "#ffffff"],
      ] as const,
    };
    const colored = [
      { x: 1, y: 1, colorValue: 0 },
      { x: 2, y: 2, colorValue: 10 },
      { x: 3, y: 3, colorValue: 10, color: "#123456" },
      { x: 4, y: 4 },
    ];
    // The point without a `colorValue` must not have the colour of its series, which could be mistaken for a
    // value.
    const { shapes } = draw("scatter", colored, { colorAxis, series: [{ color: "#ff7f00" }] });
    const fills = shapes.flatMap((shape) => (shape.kind === "path" && shape.fill) || []);
    expect(fills).toEqual(expect.arrayContaining(["#000000", "#ffffff", "#123456"]));
    expect(fills).not.toContain("#ff7f00");
    // Low charts have no colour bar.
    const heightOf = ({ layout }: PlotScene) => layout.plot.height;
    expect(heightOf(draw("scatter", colored, { colorAxis }, 100))).toBe(
      heightOf(draw("scatter", colored, {}, 100)),
    );
  });
});

test("points have an outline, so that even white ones are visible", () => {
  const stops = [
    [0, "#ff0000"],
    [0.5, "#ffffff"],
    [1, "#00ff00"],
  ] as const;
  const data = [0, 5, 10].map((y) => ({ x: y, y, colorValue: y }));
  const { shapes } = draw("scatter", data, { colorAxis: { stops } });
  const points = shapes.filter((shape) => shape.kind === "path" && typeof shape.fill === "string");
  expect(points).toMatchObject([
    { fill: "#ff0000", stroke: "#ffffff" },
    { fill: "#ffffff", stroke: expect.not.stringMatching("#ffffff") },
    { fill: "#00ff00", stroke: "#ffffff" },
  ]);
});

describe("blocks", () => {
  const blocks = [
    { xmin: 0, xmax: 10, ymin: 0, ymax: 5, colorValue: 7 },
    { xmin: 10, xmax: 20, ymin: 5, ymax: 10, colorValue: 123456 },
  ];

  test("cover exactly the area between their values on both axes", () => {
    const scene = draw("orvaneBlock", blocks);
    const boxes = [...scene.positions.boxes.values()].flat() as Box[];
    const { plot } = scene.layout;
    expect(boxes.map(({ width, height }) => width * height)).toEqual([
      expect.closeTo((plot.width * plot.height) / 4, -3),
      expect.closeTo((plot.width * plot.height) / 4, -3),
    ]);
    expect(scene.findTarget(at(scene, 5, 2))).toMatchObject({ index: 0 });
    expect(scene.findTarget(at(scene, 15, 9))).toMatchObject({ index: 1 });
    expect(scene.findTarget(at(scene, 2, 9))).toBeUndefined();
  });

  test("have either all of their labels or none", () => {
    const series = [{ dataLabels: { enabled: true, format: "{point.colorValue}" } }];
    expect(textsIn(draw("orvaneBlock", blocks, { series }))).toEqual(
      expect.arrayContaining(["7", "123456"]),
    );
    const thin = { xmin: 20, xmax: 21, ymin: 0, ymax: 5, colorValue: 123 };
    expect(textsIn(draw("orvaneBlock", [...blocks, thin], { series }))).not.toContain("7");
  });
});

describe("a drag that selects a box in the plot", () => {
  const options = { chart: { zoomType: "xy" } };
  const data = [
    { x: 0, y: 0 },
    { x: 100, y: 50 },
  ];

  test("returns the ranges of both axes for any direction of the drag, limited to the plot", () => {
    const scene = draw("scatter", data, options);
    const draws = (from: Position, to: Position) => scene.startDrag(from, to)?.end(to);
    const [one, other] = [at(scene, 20, 40), at(scene, 60, 10)];
    const expected = {
      min: expect.closeTo(20),
      max: expect.closeTo(60),
      across: { min: expect.closeTo(10), max: expect.closeTo(40) },
    };
    expect(draws(one, other)?.selected).toEqual(expected);
    expect(draws(other, one)?.selected).toEqual(expected);
    expect(draws(one, { x: 9999, y: 9999 })?.selected).toMatchObject({
      max: expect.closeTo(100),
      across: { min: expect.closeTo(0) },
    });
    expect(draws(one, other)?.scene.shapes).toEqual(scene.shapes);
  });

  test("has no effect without the option zoomType", () => {
    const scene = draw("scatter", data);
    expect(scene.startDrag(at(scene, 20, 40), at(scene, 60, 10))).toBeUndefined();
  });
});

test('columns use the colour axis only in a chart of the type "coloredColumn"', () => {
  const colorAxis = {
    stops: [
      [0, "#000000"],
      [1, "#ffffff"],
    ] as const,
    min: 0,
    max: 1,
  };
  const fillsOf = (type: string) =>
    draw("coloredColumn", [{ y: 1, colorValue: 1 }], { colorAxis, chart: { type } }).shapes.map(
      (shape) => (shape.kind === "path" ? shape.fill : ""),
    );
  expect(fillsOf("coloredColumn")).toContain("#ffffff");
  expect(fillsOf("column")).not.toContain("#ffffff");
});
