import { describe, expect, test } from "vitest";
import { changeColorOpacity, getContrastingColor, hexToRgb } from "./colors.ts";
import { preparePlotBandsAndLines, rotateLabel } from "./preparePlotBandsAndLines.ts";

test("converts the colours of bands, and finds a readable text colour for them", () => {
  expect(hexToRgb("#CCC")).toEqual({ red: 204, green: 204, blue: 204 });
  expect(hexToRgb("#ccc")).toBeUndefined();
  expect(changeColorOpacity("#ccc", 0.5)).toBe("#ccc");
  expect(changeColorOpacity("8000ff", 0.3)).toBe("rgba(128,0,255,0.3)");
  expect(["#808080", "#7FFFFF", "#808080 solid"].map(getContrastingColor)).toEqual([
    "black",
    "white",
    "black",
  ]);
});

describe("a label that was saved while the chart had the other orientation", () => {
  const orientation = { width: 400, height: 200, isInverted: true };

  test("rotates with the chart, and back", () => {
    const saved = { text: "Plan", x: 10, y: 0, isChartInvertedOnLabelSave: false };
    const turned = rotateLabel(saved, orientation);
    expect(turned).toMatchObject({ x: 0, y: 5, rotation: 90, oldX: 10, oldY: 0, oldRotation: 0 });
    expect(rotateLabel(turned, orientation)).toMatchObject({ x: 10, y: 0, rotation: 0 });
  });

  test.each([
    [true, 90, 0],
    [true, -120, 150],
    [false, 90, 0],
    [false, 120, -150],
  ])(
    "rotates if the chart is inverted: %s, from %d to %d degrees",
    (isInverted, rotation, expected) => {
      const label = { rotation, isChartInvertedOnLabelSave: !isInverted };
      const turned = rotateLabel(label, { ...orientation, isInverted });
      expect(turned.rotation).toBeCloseTo(expected);
    },
  );
});

test("bands and lines have readable labels, and are visible on hidden axes", () => {
  const orientation = { width: 400, height: 200, isInverted: false };
  const band = { from: 1, to: 2, color: "#CCC", zIndex: 5, label: { text: "Range" } };
  const axis = { visible: false, plotOriginLine: true, plotBands: [band] };
  const axes = { yAxis: [axis, { plotOriginLine: false }], xAxis: [{ visible: false }] };
  const { yAxis, xAxis } = preparePlotBandsAndLines(axes, orientation);
  expect(yAxis?.[0]).toMatchObject({
    visible: "partial",
    plotLines: [{ value: 0, originLine: true }],
    plotBands: [{ color: "rgba(204,204,204,0.8)", label: { style: { color: "#000000" } } }],
  });
  expect(yAxis?.[1]).not.toHaveProperty("plotLines");
  expect(xAxis?.[0]?.visible).toBe(false);
  // The original must not change, because the next drawing starts with it again.
  expect(axis).not.toHaveProperty("plotLines");
});
