import { describe, expect, test } from "vitest";
import { findVisibleMembers, getNumPointsThatFit, type MemberSpace } from "./memberWindow.ts";

const space: MemberSpace = { length: 300, isVertical: false, seriesCount: 1, maxLabelLength: 50 };

test.each([
  [{}, false, 5],
  [{}, true, 10],
  [{ isVertical: true, length: 150, maxLabelLength: 400 }, false, 10],
  [{ seriesCount: 30 }, true, 2],
  [{ maxLabelLength: 0 }, false, 60],
  [{ length: 0 }, false, 0],
])("%o (staggered: %s) holds %d members", (part, stagger, expected) => {
  expect(getNumPointsThatFit({ ...space, ...part }, stagger)).toBe(expected);
});

describe("the window", () => {
  const from = { min: 0, max: 11 };

  test("holds as many members as fit on two lines", () => {
    expect(findVisibleMembers({ member: 0, from }, 12, space, true)).toEqual({
      min: 0,
      max: 9,
      staggerLines: 2,
    });
    expect(findVisibleMembers({ member: 0, from }, 12, space, false)).toEqual({
      min: 0,
      max: 4,
      staggerLines: 1,
    });
    expect(findVisibleMembers({ member: 0, from }, 5, space, true)).toEqual({
      min: 0,
      max: 4,
      staggerLines: 1,
    });
    expect(findVisibleMembers({ member: 0, from }, 8, space, true)).toEqual({
      min: 0,
      max: 7,
      staggerLines: 2,
    });
  });

  test.each([
    ["forward puts the member last", 25, { min: 0, max: 9 }, { min: 16, max: 25 }],
    [
      "forward within the first window stays at the start",
      8,
      { min: 0, max: 4 },
      { min: 0, max: 9 },
    ],
    ["back puts the member first", 12, { min: 20, max: 29 }, { min: 12, max: 21 }],
    ["back near the end stays at the end", 35, { min: 30, max: 39 }, { min: 30, max: 39 }],
    ["a member beyond the list is its last", 99, { min: 0, max: 9 }, { min: 30, max: 39 }],
  ])("%s", (_, member, shown, expected) => {
    expect(findVisibleMembers({ member, from: shown }, 40, space, true)).toMatchObject(expected);
  });

  test("without any room still shows members", () => {
    const none = { ...space, length: 0 };
    expect(findVisibleMembers({ member: 3, from }, 12, none, true)).toMatchObject({
      min: 3,
      max: 4,
    });
  });
});
