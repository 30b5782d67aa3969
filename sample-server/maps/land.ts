import { type Box, clipToBox, type Point } from "./geometry.ts";
import { OUTLINES } from "./outlines.ts";

interface Land {
  /** The company's region to which the land belongs. */
  readonly region?: string;
  readonly areas: readonly (readonly Point[])[];
}

const WORLD: Box = { west: -180, south: -90, east: 180, north: 90 };
/** The latitude that separates the regions Germany North and Germany South. */
const GERMAN_BORDER_LATITUDE = 50.6;

type Country = keyof typeof OUTLINES;

const REGIONS: readonly (readonly [region: string, within: Box, ...countries: Country[]])[] = [
  ["Ireland", WORLD, "Ireland"],
  ["Benelux", WORLD, "Netherlands", "Belgium", "Luxembourg"],
  ["Germany North", { ...WORLD, south: GERMAN_BORDER_LATITUDE }, "Germany"],
  ["Germany South", { ...WORLD, north: GERMAN_BORDER_LATITUDE }, "Germany"],
  ["France", WORLD, "France"],
  ["Iberia", WORLD, "Spain", "Portugal"],
];

export const LAND: readonly Land[] = [
  { areas: readOutlines("other") },
  ...REGIONS.map(([region, within, ...countries]) => ({
    region,
    areas: countries.flatMap(readOutlines).map((area) => clipToBox(area, within)),
  })),
];

function readOutlines(country: Country): Point[][] {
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
