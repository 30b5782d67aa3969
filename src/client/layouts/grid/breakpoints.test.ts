import { expect, test } from "vitest";
import {
  type BreakpointConfig,
  calculateCurrentBreakpoint,
} from "../../../shared/dashboard-grid/breakpoints.ts";
import { filterMobileBreakpoints, maxGridWidthOf, readBreakpoints } from "./breakpoints.ts";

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
])("with the breakpoints %j, a page of %i px uses the breakpoint %s", (configs, width, name) => {
  expect(calculateCurrentBreakpoint(configs, width)?.name).toBe(name);
});

test.each<[string, BreakpointConfig, string | undefined, boolean]>([
  [
    "a breakpoint that isn't enabled for phones and tablets is left out",
    { ...phone, enabledForMobile: false },
    undefined,
    false,
  ],
  [
    "a desktop breakpoint that starts at its maximum width is left out",
    { ...desktop, maxWidth: 900, minWidthBeforeScrolling: 1024 },
    "",
    false,
  ],
  [
    "a desktop breakpoint with only one limit applies",
    { ...desktop, minWidthBeforeScrolling: 900 },
    "",
    true,
  ],
  ["the desktop breakpoint of an absolute layout is left out", desktop, "absolute", false],
  ["the phone breakpoint of an absolute layout applies", phone, "absolute", true],
])("%s", (_, config, layoutMode, isKept) => {
  expect(filterMobileBreakpoints([config], layoutMode)).toEqual(isKept ? [config] : []);
});

test("breakpoints may contain numbers as texts, and invalid values are left out", () => {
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
])("with the breakpoint %j, the grid is at most %d px wide", (config, width) => {
  expect(maxGridWidthOf(config)).toBe(width);
});
