import { expect, test } from "vitest";
import { hideOverlappingLabels } from "./overlap.ts";

function label(name: string, left: number, rank?: number) {
  return { name, rank, box: { left, top: 0, width: 10, height: 10 } };
}

test.each([
  ["touching labels both stay", [label("a", 0), label("b", 10)], "ab"],
  ["the higher rank stays", [label("a", 0, 1), label("b", 9, 2)], "b"],
  ["of equal ranks the earlier stays", [label("a", 0), label("b", 9, 0)], "a"],
  ["a hidden label hides no other", [label("a", 0, 3), label("b", 8, 2), label("c", 16, 1)], "ac"],
])("%s", (_, labels, expected) => {
  expect(
    hideOverlappingLabels(labels)
      .map(({ name }) => name)
      .join(""),
  ).toBe(expected);
});
