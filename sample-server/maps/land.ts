import type { Point } from "./geometry.ts";
import { OUTLINES } from "./outlines.ts";

interface Land {
  /** The region of the company that it belongs to. */
  readonly region?: string;
  readonly areas: readonly (readonly Point[])[];
}

const REGIONS: readonly (readonly [region: string, ...countries: (keyof typeof OUTLINES)[]])[] = [
  ["Ireland", "Ireland"],
  ["Benelux", "Netherlands", "Belgium", "Luxembourg"],
  ["Germany", "Germany"],
  ["France", "France"],
  ["Iberia", "Spain", "Portugal"],
];

export const LAND: readonly Land[] = [
  { areas: readOutlines("other") },
  ...REGIONS.map(([region, ...countries]) => ({
    region,
    areas: countries.flatMap(readOutlines),
  })),
];

function readOutlines(country: keyof typeof OUTLINES): Point[][] {
  const lines = OUTLINES[country].trim().split("\n");
  return lines.map((line) => {
    let [x, y] = [0, 0];
    return line.split(" ").map((step) => {
      const [east = 0, north = 0] = step.split(",").map(Number);
      x += east;
      y += north;
      return [x / 100, y / 100];
    });
  });
}
