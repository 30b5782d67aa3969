import { describe, expect, test } from "vitest";
import { composeChart } from "../composeChart.ts";
import type { Position } from "../gestures.ts";
import type { ChartOptions, PointOptions } from "../options.ts";
import type { Box } from "../shapes.ts";
import { PlotScene } from "./compose.ts";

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
  const { plot, main, values } = layout;
  const { min = 0, max = 1 } = values[0] ?? {};
  return {
    x: plot.left + ((x - main.range.min) / (main.range.max - main.range.min)) * plot.width,
    y: plot.top + ((max - y) / (max - min)) * plot.height,
  };
}

describe("points on two measures", () => {
  const data = [
    { x: 70, y: 31 },
    { x: -12, y: 38 },
    { x: 20, y: 33 },
  ];

  test("have round axes that hold them all, whatever their order", () => {
    const { main, values } = draw("scatter", data).layout;
    expect(main.range).toEqual({ min: -20, max: 80 });
    // If the axis started at zero, points with similar values would cover each other.
    expect(values[0]?.min).toBeGreaterThan(0);
  });

  test("are left out where either measure has no value", () => {
    const { main, series } = draw("scatter", [...data, { x: null, y: 900 }]).layout;
    expect(main.range).toEqual({ min: -20, max: 80 });
    expect(series[0]?.ys.at(-1)).toBeNaN();
  });

  test("are found where they are drawn", () => {
    const scene = draw("scatter", data);
    for (const [index, { x, y }] of data.entries())
      expect(scene.find(at(scene, x, y))).toMatchObject({ kind: "point", index });
  });

  test("get their names where these cover neither names nor points", () => {
    const crowd = Array.from({ length: 60 }, (_, index) => ({
      x: (index * 37) % 101,
      y: (index * 61) % 103,
      name: `Member ${index}`,
    }));
    const dataLabels = { enabled: true, format: "{point.name}" };
    const { places } = draw("scatter", crowd, { series: [{ dataLabels }] });
    const points = crowd.map(({ x, y }) => at(draw("scatter", crowd), x, y));
    expect(places.labels.length).toBeGreaterThan(20);
    for (const { box } of places.labels) {
      const covers = ({ x, y }: Position) =>
        x > box.left && x < box.left + box.width && y > box.top && y < box.top + box.height;
      expect(points.filter(covers)).toEqual([]);
    }
  });

  test("take the colours of the colour axis, but keep their own", () => {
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
    // The point without a value must not have the colour of its series, because that could stand for a value.
    const { shapes } = draw("scatter", colored, { colorAxis, series: [{ color: "#ff7f00" }] });
    const fills = shapes.flatMap((shape) => (shape.kind === "path" && shape.fill) || []);
    expect(fills).toEqual(expect.arrayContaining(["#000000", "#ffffff", "#123456"]));
    expect(fills).not.toContain("#ff7f00");
    // Low charts have no colour scale below the plot.
    const heightOf = ({ layout }: PlotScene) => layout.plot.height;
    expect(heightOf(draw("scatter", colored, { colorAxis }, 100))).toBe(
      heightOf(draw("scatter", colored, {}, 100)),
    );
  });
});

test("points can be seen on paper, whatever their colour stands for", () => {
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

  test("cover what they stand for, and nothing else", () => {
    const scene = draw("orvaneBlock", blocks);
    const boxes = [...scene.places.boxes.values()].flat() as Box[];
    const { plot } = scene.layout;
    expect(boxes.map(({ width, height }) => width * height)).toEqual([
      expect.closeTo((plot.width * plot.height) / 4, -3),
      expect.closeTo((plot.width * plot.height) / 4, -3),
    ]);
    expect(scene.find(at(scene, 5, 2))).toMatchObject({ index: 0 });
    expect(scene.find(at(scene, 15, 9))).toMatchObject({ index: 1 });
    expect(scene.find(at(scene, 2, 9))).toBeUndefined();
  });

  test("have labels only if all fit", () => {
    const series = [{ dataLabels: { enabled: true, format: "{point.colorValue}" } }];
    expect(textsIn(draw("orvaneBlock", blocks, { series }))).toEqual(
      expect.arrayContaining(["7", "123456"]),
    );
    const thin = { xmin: 20, xmax: 21, ymin: 0, ymax: 5, colorValue: 123 };
    expect(textsIn(draw("orvaneBlock", [...blocks, thin], { series }))).not.toContain("7");
  });
});

describe("a box drawn across the plot", () => {
  const options = { chart: { zoomType: "xy" } };
  const data = [
    { x: 0, y: 0 },
    { x: 100, y: 50 },
  ];

  test("gives the values at its edges, whichever way it was drawn, and stays in the plot", () => {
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

  test("means nothing where it is not asked for", () => {
    const scene = draw("scatter", data);
    expect(scene.startDrag(at(scene, 20, 40), at(scene, 60, 10))).toBeUndefined();
  });
});

test("columns are coloured by value only in a chart that is meant to be", () => {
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
