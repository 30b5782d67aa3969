import { expect, test } from "vitest";
import type { PlacedSeries } from "../placeSeries.ts";
import { formatRunCoordinates } from "./line.ts";

const WIDTH = 600;

test.each([false, true])(
  "a line with thousands of points keeps its ends and all peaks (backwards: %s)",
  (isBackwards) => {
    const count = 5000;
    const along = Array.from({ length: count }, (_, day) => (day / (count - 1)) * WIDTH);
    const across = along.map((_, day) => 100 + (day % 7));
    const peaks = [
      [3, 400],
      [1234, -500],
      [1235, 900],
      [4321, 20],
    ] as const;
    for (const [day, height] of peaks) across[day] = height;
    const placed = { mainPositions: along, isInverted: false } as unknown as PlacedSeries;
    const numbers = formatRunCoordinates(placed, across, [0, count - 1], isBackwards)
      .trim()
      .split(" ")
      .map(Number);
    const [xs, ys] = [0, 1].map((odd) => numbers.filter((_, place) => place % 2 === odd));
    expect(xs?.length).toBeLessThanOrEqual(2 * (WIDTH + 1) + 2);
    expect(xs).toEqual(xs?.toSorted((one, other) => (isBackwards ? other - one : one - other)));
    expect([xs?.[0], xs?.at(-1)]).toEqual(isBackwards ? [WIDTH, 0] : [0, WIDTH]);
    expect(ys).toEqual(expect.arrayContaining(peaks.map(([, height]) => height)));
  },
);
