import { expect, test } from "vitest";
import { type Alignment, place } from "./place.ts";

const screen = { width: 400, height: 800 };
const menu = { width: 200, height: 100 };
const inMiddle = { left: 100, top: 300, width: 100, height: 40 };
const atBottomRight = { left: 340, top: 740, width: 44, height: 44 };

test.each<[string, typeof inMiddle, Alignment, { left: number; top: number }]>([
  ["hangs below, left edges in line", inMiddle, "tl-bl", { left: 100, top: 344 }],
  ["hangs below, centred", inMiddle, "tc-bc", { left: 50, top: 344 }],
  ["covers the target's corner", inMiddle, "tl-tl", { left: 100, top: 300 }],
  ["turns to the other side without room", atBottomRight, "tl-bl", { left: 184, top: 636 }],
  ["moves in from the rim when centred", atBottomRight, "bc-tc", { left: 192, top: 636 }],
])("a layer %s", (_, target, alignment, expected) => {
  expect(place(menu, target, screen, alignment)).toEqual(expected);
});

test("a layer larger than the screen keeps its beginning in view", () => {
  const sheet = { width: 500, height: 900 };
  expect(place(sheet, inMiddle, screen, "tl-bl")).toEqual({ left: 8, top: 8 });
});
