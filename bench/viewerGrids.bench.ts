import { scopeStyles } from "../embedded.config.ts";
import { compareGrids } from "./gridComparison.ts";

/** Measures a large grid in the web viewer, with rows that are loaded in blocks and can be expanded. */
export function run(print: (line: string) => void): Promise<void> {
  const root = `${import.meta.dirname}/viewer-grids`;
  const screen = { viewport: { width: 1400, height: 900 } };
  return compareGrids({ root, plugins: [scopeStyles()], screen, lines: LINES }, print);
}

const LINES = [
  ["firstPaint", "first paint", "ms"],
  ["opening", "opening a member", "ms"],
  ["longestTask", "longest task of the flings", "ms"],
  ["script", "script of the flings", "ms"],
  ["mainThread", "main thread in the flings", "ms"],
] as const;
