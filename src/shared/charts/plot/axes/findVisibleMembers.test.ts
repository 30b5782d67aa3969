import { describe, expect, test } from "vitest";
import { countFittingMembers, findVisibleMembers, type MemberSpace } from "./findVisibleMembers.ts";

const space: MemberSpace = { length: 300, isVertical: false, seriesCount: 1, maxLabelWidth: 50 };

test.each([
  [{}, false, 5],
  [{}, true, 10],
  [{ isVertical: true, length: 150, maxLabelWidth: 400 }, false, 10],
  [{ seriesCount: 30 }, true, 2],
  [{ maxLabelWidth: 0 }, false, 60],
  [{ length: 0 }, false, 0],
])("%j (in two rows: %s) leaves room for %d members", (part, stagger, expected) => {
  expect(countFittingMembers({ ...space, ...part }, stagger)).toBe(expected);
});

describe("the range of visible members", () => {
  const visibleRange = { min: 0, max: 11 };

  test("contains as many members as fit, with their names in two rows if necessary", () => {
    expect(findVisibleMembers({ member: 0, visibleRange }, 12, space, true)).toEqual({
      min: 0,
      max: 9,
      labelRows: 2,
    });
    expect(findVisibleMembers({ member: 0, visibleRange }, 12, space, false)).toEqual({
      min: 0,
      max: 4,
      labelRows: 1,
    });
    expect(findVisibleMembers({ member: 0, visibleRange }, 5, space, true)).toEqual({
      min: 0,
      max: 4,
      labelRows: 1,
    });
    expect(findVisibleMembers({ member: 0, visibleRange }, 8, space, true)).toEqual({
      min: 0,
      max: 7,
      labelRows: 2,
    });
  });

  test.each([
    [
      "ends with the target if the target comes after the visible members",
      25,
      { min: 0, max: 9 },
      { min: 16, max: 25 },
    ],
    [
      "starts with the first member if the target is also in that range",
      8,
      { min: 0, max: 4 },
      { min: 0, max: 9 },
    ],
    [
      "starts with the target if the target comes before the visible members",
      12,
      { min: 20, max: 29 },
      { min: 12, max: 21 },
    ],
    [
      "ends with the last member if the target is near the end",
      35,
      { min: 30, max: 39 },
      { min: 30, max: 39 },
    ],
    [
      "ends with the last member if the target doesn't exist",
      99,
      { min: 0, max: 9 },
      { min: 30, max: 39 },
    ],
  ])("%s", (_, member, shown, expected) => {
    expect(findVisibleMembers({ member, visibleRange: shown }, 40, space, true)).toMatchObject(
      expected,
    );
  });

  test("contains members even if there is no room for them", () => {
    const none = { ...space, length: 0 };
    expect(findVisibleMembers({ member: 3, visibleRange }, 12, none, true)).toMatchObject({
      min: 3,
      max: 4,
    });
  });
});
