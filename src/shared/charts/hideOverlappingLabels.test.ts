import { expect, test } from "vitest";
import { hideOverlappingLabels } from "./hideOverlappingLabels.ts";

function label(name: string, left: number, rank?: number) {
  return { name, rank, box: { left, top: 0, width: 10, height: 10 } };
}

test.each([
  ["labels that only touch are both shown", [label("a", 0), label("b", 10)], "ab"],
  [
    "of two overlapping labels, the one with the higher rank is shown",
    [label("a", 0, 1), label("b", 9, 2)],
    "b",
  ],
  [
    "of two overlapping labels with equal ranks, the earlier one is shown",
    [label("a", 0), label("b", 9, 0)],
    "a",
  ],
  [
    "a hidden label doesn't hide others",
    [label("a", 0, 3), label("b", 8, 2), label("c", 16, 1)],
    "ac",
  ],
])("%s", (_, labels, expected) => {
  expect(
    hideOverlappingLabels(labels)
      .map(({ name }) => name)
      .join(""),
  ).toBe(expected);
});
