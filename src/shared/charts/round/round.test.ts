import { describe, expect, test } from "vitest";
import { composeChart } from "../composeChart.ts";
import type { ChartOptions, PointOptions, SeriesOptions } from "../options.ts";
import type { ChartInput, Scene } from "../scene.ts";
import { type Box, overlaps } from "../shapes.ts";
import { fitGauge, getUsualSemicircle } from "./gauge/fitGauge.ts";
import { addEndTick, makeScaleTicks } from "./gauge/scale.ts";

const measure: ChartInput["measure"] = (text, font) => text.length * font.size * 0.55;

function draw(options: ChartOptions, input: Partial<ChartInput> = {}): Scene {
  return composeChart({ options, width: 300, height: 200, measure, ...input });
}

/** Returns the position of each text. */
function boxesOf({ shapes }: Scene): (Box & { text: string })[] {
  return shapes.flatMap((shape) => {
    if (shape.kind !== "texts") return [];
    const { font, anchor } = shape;
    return shape.texts.map(({ text, x, y }) => {
      const width = measure(text, font);
      const left = x - { start: 0, middle: width / 2, end: width }[anchor];
      return { text, left, top: y - font.size * 0.75, width, height: font.size * 0.75 };
    });
  });
}

function expectReadable(scene: Scene, { width, height }: { width: number; height: number }): void {
  const boxes = boxesOf(scene).filter(({ text }) => text !== "");
  for (const [index, box] of boxes.entries()) {
    const isInside =
      box.left >= -0.1 &&
      box.top >= -0.1 &&
      box.left + box.width <= width + 0.1 &&
      box.top + box.height <= height + 0.1;
    expect(isInside, `${box.text} lies inside`).toBe(true);
    for (const other of boxes.slice(index + 1))
      expect(overlaps(box, other), `${box.text} and ${other.text}`).toBe(false);
  }
}

describe("a gauge", () => {
  test("has its centre near the lower edge if it is half a circle", () => {
    const { x, y, radius } = getUsualSemicircle({ width: 394, height: 185 }, 25);
    expect([x, y]).toEqual([197, 178.5]);
    expect(radius * 2).toBeCloseTo(354.6, 9);
  });

  test.each([
    ["semicircle", false, 400, 200],
    ["semicircle", true, 400, 210],
    ["circle", true, 300, 300],
    ["vertical", false, 150, 300],
    ["vertical", true, 171, 300],
    ["horizontal", true, 400, 100],
    ["unknown", true, 400, 300],
  ])(
    'with the form "%s" (label: %s) takes up %d x %d of 400 x 300 pixels',
    (form, isLabelled, ...size) => {
      const { width, height } = fitGauge({ width: 400, height: 300 }, form, isLabelled);
      expect([width, height]).toEqual(size);
    },
  );

  test("uses the aspect ratios from the options", () => {
    const size = fitGauge({ width: 300, height: 300 }, "semicircle", false, { semicircle: 3 });
    expect(size).toEqual({ width: 300, height: 100 });
  });

  test.each([
    [90, [0, 20, 40, 60, 80, 90]],
    [85, [0, 20, 40, 60, 85]],
    [100, [0, 20, 40, 60, 80, 100]],
  ])("has its last tick at the end of its scale: %d", (max, expected) => {
    expect(addEndTick([0, 20, 40, 60, 80, 100], 20, max)).toEqual(expected);
  });

  test("labels the ends of its scale with as many decimals as the other ticks", () => {
    const texts = makeScaleTicks({ min: 0, max: 100 / 3 }, 360, "en").map(({ text }) => text);
    expect([texts[0], texts.at(-1)]).toEqual(["0.000", "33.333"]);
  });

  const point = { y: 72, dataLabelString: "72,000,000 pieces" };
  const axis = {
    min: 0,
    max: 1e7,
    plotBands: [{ from: 0, to: 5e6, color: "red" }],
  };
  test.each([
    ["gauge", "semi-circle", false],
    ["gauge", "circle", false],
    ["solidgauge", "semi-circle", false],
    ["solidgauge", "circle", false],
    ["lineargauge", "", true],
    ["lineargauge", "", false],
  ])(
    'is readable in any size (type: %s, shape: "%s", inverted: %s)',
    (type, secondaryShape, inverted) => {
      for (const [width, height] of [
        [360, 300],
        [160, 120],
        [110, 300],
        [700, 90],
      ] as const) {
        const chart = { secondaryShape, inverted };
        const scene = draw(
          { chart, yAxis: [axis], series: [{ type, data: [point] }] },
          { width, height },
        );
        expectReadable(scene, { width, height });
        expect(JSON.stringify(scene.shapes)).not.toContain("NaN");
        expect(scene.findTarget({ x: 1, y: 1 })).toMatchObject({
          kind: "point",
          series: 0,
          index: 0,
        });
      }
    },
  );
});

test.each(["semi-circle", "circle"])(
  "a ring in the shape of a %s labels both ends of its scale",
  (secondaryShape) => {
    const yAxis = [{ min: 20, max: 50 }];
    const series = [{ type: "solidgauge", data: [{ y: 30, dataLabelString: "30 %" }] }];
    const size = { width: 300, height: 200 };
    const texts = boxesOf(draw({ chart: { secondaryShape }, yAxis, series }, size));
    expect(texts.map(({ text }) => text)).toEqual(["20", "50", "30 %"]);
  },
);

test.each(["semi-circle", "circle"])(
  "a dial in the shape of a %s labels both ends of its scale, or none if it is too small",
  (secondaryShape) => {
    const yAxis = [{ min: 20, max: 50 }];
    const series = [{ type: "gauge", data: [{ y: 30, dataLabelString: "30 %" }] }];
    const endsAt = (height: number) => {
      const scene = draw({ chart: { secondaryShape }, yAxis, series }, { width: 300, height });
      const ends = boxesOf(scene).filter(({ text }) => text === "20" || text === "50");
      return ends.toSorted((one, other) => one.left - other.left).map(({ text }) => text);
    };
    expect([30, 200].map(endsAt)).toEqual([[], ["20", "50"]]);
    for (let height = 35; height < 200; height += 5)
      expect(["", "20,50"]).toContain(endsAt(height).join());
  },
);

test.each(["gauge", "solidgauge", "lineargauge"])(
  "a %s shows the real value, even if it is beyond the scale",
  (type) => {
    const options = {
      yAxis: [{ min: 0, max: 50 }],
      series: [{ type, data: [{ y: 50, uncappedY: 70 }] }],
    };
    const texts = boxesOf(draw(options, { width: 300, height: 200 })).map(({ text }) => text);
    expect(texts).toContain("70");
  },
);

describe("a pie or funnel", () => {
  const pie = (data: readonly PointOptions[], more: SeriesOptions = {}): ChartOptions => ({
    series: [{ type: "pie", startAngle: 0, data, ...more }],
  });
  const hit = (scene: Scene, x: number, y: number) => {
    const target = scene.findTarget({ x, y });
    return target?.kind === "point" ? target.index : undefined;
  };

  test("selects the part that the user taps, and has no parts for values of 0 or less", () => {
    const scene = draw(pie([1, 0, null, -4, 1, 2]));
    expect([hit(scene, 170, 80), hit(scene, 170, 120), hit(scene, 130, 100)]).toEqual([0, 4, 5]);
    expect(hit(scene, 5, 5)).toBeUndefined();
  });

  test("is filled by the visible parts if others are hidden", () => {
    const scene = draw(pie([1, 1, 2]), { hidden: new Map([[0, new Set([2])]]) });
    expect([hit(scene, 170, 100), hit(scene, 130, 100)]).toEqual([0, 1]);
  });

  test("is a doughnut if it has an innerSize", () => {
    const scene = draw(pie([1], { innerSize: "50%" }));
    const inRow = Array.from({ length: 150 }, (_, x) => hit(scene, 150 + x, 100));
    const [start, end] = [inRow.indexOf(0), inRow.lastIndexOf(0)];
    expect(start / end).toBeCloseTo(0.5, 1);
  });

  test("has its parts on top of each other if it is a funnel, which becomes narrower towards its neck", () => {
    const options = pie([1, 1], { type: "funnel", neckWidth: "20%" });
    const scene = draw(options);
    expect([hit(scene, 150, 50), hit(scene, 150, 150)]).toEqual([0, 1]);
    expect([hit(scene, 60, 15), hit(scene, 60, 185)]).toEqual([0, undefined]);
  });

  const names = [
    "Garden Furniture",
    "Knives & Boards",
    "台所用品と食器のすべて",
    "Tea",
    "X".repeat(60),
  ];
  test.each(["pie", "funnel"])(
    "has readable labels in any size, and a tap on a label selects its part (%s)",
    (type) => {
      const data = Array.from({ length: 14 }, (_, index) => ({
        name: names[index % names.length] ?? "",
        y: 1.6 ** index,
        dataLabelString: `${index}.5%`,
      }));
      const dataLabels = { enabled: true, nameLabelsEnabled: true };
      for (const [width, height] of [
        [340, 220],
        [180, 140],
        [900, 500],
      ] as const) {
        const scene = draw(pie(data, { type, dataLabels }), { width, height });
        expect(boxesOf(scene).length).toBeGreaterThan(2);
        expectReadable(scene, { width, height });
        const found = boxesOf(scene).map(({ text, left, top, ...size }) => {
          const index = hit(scene, left + size.width / 2, top + size.height / 2);
          // If a label has two lines, only the second line contains the index of its point.
          return text.endsWith(`${index}.5%`) || (index !== undefined && !text.endsWith("%"));
        });
        expect(found).not.toContain(false);
      }
    },
  );

  test.each(["pie", "funnel"])("shows values completely or not at all (%s)", (type) => {
    const data = [3, 2, 1].map((y) => ({
      name: `Member ${y}`,
      y,
      dataLabelString: `€${y},234,567`,
    }));
    const dataLabels = { enabled: true, nameLabelsEnabled: true };
    for (let width = 80; width < 400; width += 10) {
      const room = { width, height: width < 200 ? 120 : 250 };
      const scene = draw(pie(data, { type, dataLabels }), room);
      const cut = boxesOf(scene).filter(({ text }) => /€.*…|^…/.test(text));
      expect(cut).toEqual([]);
      expect(boxesOf(draw(pie(data, { type }), room))).toEqual([]);
    }
  });

  test.each(["", "Tea", "Garden Furniture"])(
    "becomes smaller if values then have room (name of the parts: %j)",
    (name) => {
      const data = [3, 2, 1].map((y) => ({ name, y, dataLabelString: `€${y},234,567` }));
      const dataLabels = { enabled: true, nameLabelsEnabled: true };
      const figuresIn = (width: number) => {
        const scene = draw(pie(data, { dataLabels }), { width, height: 100 });
        const size = Array.from({ length: 100 }, (_, y) => hit(scene, width / 2, y)).filter(
          (slice) => slice !== undefined,
        ).length;
        const count = boxesOf(scene).filter(({ text }) => text.includes("€")).length;
        // If there is no room for the values, the pie must not be smaller because of them.
        if (count === 0) expect(size).toBeGreaterThan(50);
        return count;
      };
      expect([160, 200, 230, 260].map(figuresIn)).toEqual([0, 3, 3, 3]);
    },
  );

  test("has no lines that lead across a slice to the label of another one", () => {
    const data = Array.from({ length: 150 }, (_, index) => ({
      y: 1 / (index + 1),
      dataLabelString: `${index}%`,
    }));
    const scene = draw(pie(data, { dataLabels: { enabled: true } }));
    expect(boxesOf(scene).length).toBeGreaterThan(5);
    const lines = scene.shapes.flatMap((shape) =>
      shape.kind === "path" && !shape.fill ? shape.d.split("M").slice(1) : [],
    );
    const middles = lines.flatMap((line) => {
      const places = line.split("L").map((place) => place.split(" ").map(Number));
      return places.slice(1).map(([x = 0, y = 0], index) => {
        const [fromX = 0, fromY = 0] = places[index] ?? [];
        return hit(scene, (x + fromX) / 2, (y + fromY) / 2);
      });
    });
    expect(new Set(middles)).toEqual(new Set([undefined]));
  });
});

test.each(["pie", "funnel", "treemap"])("a %s shows its title only if it has no data", (type) => {
  const show = (value: number, text: string) =>
    draw({ title: { text }, series: [{ type, data: [{ y: value, value }] }] });
  expect(show(1, "Sales by region").shapes).toEqual(show(1, "").shapes);
  expect(boxesOf(show(0, "No sales"))).toMatchObject([{ text: "No sales" }]);
});

test("the title of a gauge replaces the gauge, and is wrapped", () => {
  const text = "None of the selected measures are graphable with the current settings";
  const scene = draw({ title: { text }, series: [{ type: "gauge", data: [1] }] });
  expect(
    boxesOf(scene)
      .map((box) => box.text)
      .join(" "),
  ).toBe(text);
  expectReadable(scene, { width: 300, height: 200 });
});
