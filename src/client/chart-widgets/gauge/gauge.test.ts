import { describe, expect, test } from "vitest";
import { composeChart } from "../../../shared/charts/composeChart.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import type { TappedMember } from "../../widgets/TappedMember.ts";
import { Widget } from "../../widgets/Widget.ts";
import { ChartContent } from "../ChartContent.ts";
import { toPlotBands } from "./createGaugeOptions.ts";
import { readNumericGauge } from "./readNumericGauge.ts";
import { createRingScale } from "./ringScale.ts";

const texts = await loadTexts("english");

function open(widget: object) {
  const host = createSampleHost(texts);
  const content = new ChartContent(new Widget({ id: 7, type: "gauge", ...widget }), host);
  content.resize(400, 300);
  return { host, content };
}

test.each([
  ["upwards", { min: 0, max: 100 }],
  ["downwards", { min: 100, max: 0 }],
])("the coloured ranges end with the scale, which runs %s", (_, scale) => {
  const ranges = {
    red: { display: true, min: -20, max: 30 },
    yellow: { display: false, min: 30, max: 80 },
    green: { display: true, min: 80, max: 150 },
  };
  expect(toPlotBands(scale, ranges)).toEqual([
    { from: 0, to: 30, color: "red" },
    { from: 80, to: 100, color: "green" },
  ]);
});

describe("the scale of a ring", () => {
  test.each([
    // Each row contains whether the ring is a full circle, the given `y`, `min`, `max` and `uncappedY`, and
    // the expected `y`, `min`, `max` and `threshold`.
    [true, [20, -50, 50, 20], [20, 50, 0, 0]],
    [true, [-20, -50, 50, -20], [-20, 0, -50, 0]],
    [true, [0, -50, 50, 0], [0, -50, 50, 0]],
    [true, [-70, -100, -50, -70], [-70, -50, -100, null]],
    [true, [-50, -100, -50, 30], [30, -100, -50, 0]],
    [true, [70, 50, 100, 70], [70, 100, 50, 50]],
    [true, [50, 50, 100, -10], [50, 50, 100, null]],
    [false, [20, -50, 50, 20], [20, 0, 50, 0]],
    [false, [-20, -50, 50, -20], [-20, -50, 0, 0]],
    [false, [-70, -100, -50, -70], [-70, -100, -50, 0]],
    [false, [70, 50, 100, 70], [70, 50, 100, null]],
  ] as const)(
    "depends on the value (full ring: %s): %j becomes %j",
    (isCircle, given, expected) => {
      const [y, min, max, uncappedY] = given;
      const scale = createRingScale({ y, min, max, uncappedY }, isCircle);
      expect([scale.y, scale.min, scale.max, scale.threshold]).toEqual(expected);
    },
  );

  /** Returns which share of a ring is filled. Negative if it is filled counterclockwise. */
  function filled(y: number): number {
    const { content } = open({
      properties: { chartSeriesType: "solidgauge", graphOrientation: "circle" },
      chart: { yAxis: [{ min: -50, max: 50 }], series: [{ data: [{ y, color: "#123456" }] }] },
    });
    const { drawingInput } = content;
    if (!drawingInput) throw new Error("There is nothing to draw.");
    const { shapes } = composeChart({ ...drawingInput, measure: () => 10 });
    const ring = shapes.find((shape) => shape.kind === "path" && shape.fill === "#123456");
    const d = ring?.kind === "path" ? ring.d : "";
    // The first arc ends halfway along the outer edge of the filled part.
    const [, sweep, x, end] = /A\S+ \S+ 0 0 (\d) (\S+?) ([\d.]+)/.exec(d) ?? [];
    const angle = Math.atan2(Number(x) - 200, 150 - Number(end)) / (2 * Math.PI);
    expect(sweep).toBe(y > 0 ? "1" : "0");
    return angle * 2;
  }

  test("fills 40 % clockwise for 20 of 50, and counterclockwise for -20", () => {
    // The arc is up to 0.02 shorter, because the end of the ring is rounded.
    expect(filled(20)).toBeCloseTo(0.4, 1);
    expect(filled(-20)).toBeCloseTo(-0.4, 1);
  });
});

test.each([
  ["linear", undefined, false],
  ["gauge", {}, false],
  ["solidgauge", { enabled: false }, false],
  ["solidgauge", { enabled: true }, true],
])(
  "a %s gauge with the labels %o shows its value as text: %s",
  (chartSeriesType, dataLabels, isThere) => {
    const series = { data: [{ y: 3, dataLabelString: "3 M" }], dataLabels };
    const { drawingInput } = open({
      properties: { chartSeriesType },
      chart: { series: [series] },
    }).content;
    if (!drawingInput) throw new Error("There is nothing to draw.");
    const { shapes } = composeChart({ ...drawingInput, measure: () => 10 });
    const words = shapes.flatMap((shape) => (shape.kind === "texts" ? shape.texts : []));
    expect(words.some(({ text }) => text === "3 M")).toBe(isThere);
  },
);

test("a tap on a gauge reports the figures from the server's description", () => {
  const { host, content } = open({
    memberList: { selectedMember: { hostCode: "N", name: "North" } },
    chart: {
      series: [
        { data: [{ y: 3, description: "Sales<br />x<br />Now: 3: 4<br />Año Éste 5<br />6" }] },
      ],
    },
  });
  const taps: TappedMember[] = [];
  host.events.on("membertap", (_, member) => taps.push(member));
  content.handleTap({ kind: "point", series: 0, index: 0, x: 0, y: 0 }, { x: 0, y: 0 });
  expect(taps).toMatchObject([
    {
      hostCode: "N",
      name: "North",
      dataFields: [
        { fieldName: "Measure", fieldValue: "Sales" },
        { fieldName: "Now", fieldValue: " 3: 4" },
        { fieldName: "Año Éste", fieldValue: " 5" },
        { fieldName: "", fieldValue: "6" },
      ],
    },
  ]);
});

test.each([
  [{}, ["N", "North"]],
  [{ hostCode: "N" }, ["N", "North"]],
  [{ hostCode: "S", name: "South" }, ["S", "South"]],
])("a tap on a gauge with the point %o reports the member %j", (own, expected) => {
  const { host, content } = open({
    memberList: { selectedMember: { hostCode: "N", name: "North" } },
    chart: { series: [{ data: [{ y: 3, ...own }] }] },
  });
  const taps: unknown[] = [];
  host.events.on("membertap", (_, { hostCode, name }) => taps.push([hostCode, name]));
  content.handleTap({ kind: "point", series: 0, index: 0, x: 0, y: 0 }, { x: 0, y: 0 });
  expect(taps).toEqual([expected]);
});

test.each([
  [{ y: 60, dataLabelString: "60 €" }, "Margin: 60 €"],
  [{ y: 100, uncappedY: 112.5 }, "Margin: 112.5"],
])("screen readers get the actual value of the gauge: %o", (point, label) => {
  const { content } = open({ title: "Margin", chart: { series: [{ data: [point] }] } });
  expect(content.accessibleName).toBe(label);
});

describe("a gauge that shows a number", () => {
  const point = { y: 5, dataLabelString: "5 M", thisValue: "+2%", changeValue: "vs. last year" };
  const read = (more: object, isNew: boolean) =>
    readNumericGauge({ series: [{ data: [{ ...point, ...more }] }] }, isNew);

  test("only contains comparisons that have a value", () => {
    const texts = (more: object, isNew: boolean) => {
      const gauge = read(more, isNew);
      return [
        gauge?.value.text,
        ...(gauge?.changes ?? []).map(({ text }) => text),
        gauge?.previousValue?.text,
      ];
    };
    expect(texts({ firstValue: "a", secondValue: null, thirdValue: 0 }, true)).toEqual([
      "5 M",
      "a",
      "0",
      undefined,
    ]);
    expect(texts({ lastValue: "4 M" }, false)).toEqual(["5 M", "+2%", "4 M"]);
    expect(texts({ thisValue: null }, false)).toEqual(["5 M", undefined]);
  });

  test("shows the actual value if the server has limited it to the scale", () => {
    expect(read({ dataLabelString: null, uncappedY: 7 }, true)?.value.text).toBe("7");
    expect(read({ changeValue: 3 }, false)?.changes[0]?.comparedWith).toBe("3");
  });

  test("keeps the server's style classes, except for those of grid cells", () => {
    const marks = { firstValue: "a", firstHighlightClass: "x", firstHighlightColor: "green" };
    expect(read(marks, true)?.changes[0]?.highlightClasses).toBe("x green");
    expect(
      read({ secondHighlightClass: "tabstyle-cell" }, false)?.changes[0]?.highlightClasses,
    ).toBe("");
  });
});
