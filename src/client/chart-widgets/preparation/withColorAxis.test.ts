import { expect, test } from "vitest";
import { withColorAxis } from "./withColorAxis.ts";

const [low, middle, high] = ["#f00", "#fff", "#0f0"] as const;

function setUp(stops: readonly unknown[], thresholds?: object) {
  const colorStyle = { manualAlign: thresholds !== undefined, userColorThresholds: thresholds };
  const colorAxis = { stops: stops as [] };
  const { colorAxis: axis } = withColorAxis(
    { colorAxis },
    { colorStyleParameters: [{ colorStyle }] },
  );
  return {
    places: axis?.stops?.map(([place]) => place),
    min: axis?.min,
    ticks: axis?.tickPositions,
  };
}

test.each([
  ["one colour", [low], undefined, { places: [0] }],
  ["two colours", [low, high], undefined, { places: [0, 1] }],
  ["three colours", [low, middle, high], undefined, { places: [0, 0.5, 1] }],
  ["five colours", [low, low, middle, high, high], undefined, { places: [0, 0.25, 0.5, 0.75, 1] }],
  [
    "positions from the server",
    [
      [0, low],
      [0.9, high],
    ],
    undefined,
    { places: [0, 0.9] },
  ],
  [
    "fixed ends",
    [low, high],
    { min: 12.3456, max: 98.7649 },
    { min: 12.35, ticks: [12.35, 98.76] },
  ],
  [
    "a middle value near an end",
    [low, middle, high],
    { min: 0, max: 100, center: 15 },
    { places: [0, 0.15, 1], ticks: [0, 100] },
  ],
  [
    "a middle value",
    [low, middle, high],
    { min: 0, max: 100, center: 40 },
    { places: [0, 0.4, 1], ticks: [0, 40, 100] },
  ],
  ["two equal ends", [low, high], { min: 5, max: 5 }, { places: [0, 1], min: undefined }],
])(
  "calculates the positions and ticks of a colour scale with %s",
  (_, stops, thresholds, expected) => {
    expect(setUp(stops, thresholds)).toMatchObject(expected);
  },
);
