import { expect, test } from "vitest";
import {
  type BreakpointConfig,
  calculateCurrentBreakpoint,
} from "../../../shared/dashboard-grid/breakpoints.ts";
import { filterBreakpoints, maxWidthOf, readBreakpoints } from "./breakpoints.ts";

const phone = { name: "mobile", breakpoint: 0, enabledForMobile: true };
const middle = { name: "tablet", breakpoint: 768, enabledForMobile: true };
const desktop = { name: "desktop", breakpoint: 1024, enabledForMobile: true };

test.each([
  [[phone, middle, desktop], 800, "tablet"],
  [[phone, middle, desktop], 768, "mobile"],
  [[phone, middle, desktop], 2000, "desktop"],
  [[middle, phone], 0, "tablet"],
  [[phone, middle, { ...middle, name: "other" }], 800, "tablet"],
  [[], 800, undefined],
])("of %j, the width %i takes %s", (configs, width, name) => {
  expect(calculateCurrentBreakpoint(configs, width)?.name).toBe(name);
});

test.each<[string, BreakpointConfig, string | undefined, boolean]>([
  ["is not meant for phones and tablets", { ...phone, enabledForMobile: false }, undefined, false],
  ["is never reached", { ...desktop, maxWidth: 900, minWidthBeforeScrolling: 1024 }, "", false],
  ["has only one limit", { ...desktop, minWidthBeforeScrolling: 900 }, "", true],
  ["belongs to a desktop with fixed places", desktop, "absolute", false],
  ["belongs to a phone beside such a desktop", phone, "absolute", true],
])("a breakpoint that %s", (_, config, layoutMode, isKept) => {
  expect(filterBreakpoints([config], layoutMode)).toEqual(isKept ? [config] : []);
});

test("breakpoints of odd servers are read as far as they make sense", () => {
  const odd = {
    ...phone,
    breakpoint: "600",
    cols: "4",
    rowHeight: "",
    margin: { x: "8", y: null },
  };
  expect(readBreakpoints([null, odd])).toEqual([
    { ...phone, breakpoint: 600, cols: 4, margin: { x: 8 } },
  ]);
  expect(readBreakpoints({ mobile: odd })).toBeUndefined();
});

test.each<[BreakpointConfig, number]>([
  [{ ...desktop, maxWidth: 800, minWidthBeforeScrolling: 1000 }, 1000],
  [{ ...desktop, maxWidth: 1000 }, 1000],
  [{ ...desktop, minWidthBeforeScrolling: 1000 }, Number.POSITIVE_INFINITY],
  [{ ...phone, maxWidth: 300 }, Number.POSITIVE_INFINITY],
])("with %j the grid is no wider than %d", (config, width) => {
  expect(maxWidthOf(config)).toBe(width);
});
