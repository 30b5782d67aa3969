import { compareGrids } from "./gridComparison.ts";

/** Measures a large grid on a phone. */
export function run(print: (line: string) => void): Promise<void> {
  const root = `${import.meta.dirname}/grids`;
  const screen = { viewport: { width: 390, height: 844 }, hasTouch: true };
  return compareGrids({ root, screen, lines: LINES }, print);
}

const LINES = [
  ["firstPaint", "first paint", "ms"],
  ["longestTask", "longest task of the flings", "ms"],
  ["script", "script of the flings", "ms"],
  ["mainThread", "main thread in the flings", "ms"],
  ["memory", "memory beside the data", "MB"],
  ["elements", "nodes in the page", ""],
] as const;
