import { expect, test } from "vitest";
import { type Alignment, type Box, chooseSide, getLayerPosition } from "./layerPosition.ts";

const screen = { width: 400, height: 800 };
const menu = { width: 200, height: 100 };
const inMiddle = { x: 100, y: 300, width: 100, height: 40 };
const atBottomRight = { x: 340, y: 740, width: 44, height: 44 };

const open = (layer: typeof menu, target: Box, alignment: Alignment, on = screen) =>
  getLayerPosition(layer, target, on, chooseSide(layer, target, on, alignment));

test.each<[string, Box, Alignment, { left: number; top: number }]>([
  ["is below its target, with aligned left edges", inMiddle, "tl-bl", { left: 100, top: 344 }],
  ["is below its target, with aligned centres", inMiddle, "tc-bc", { left: 50, top: 344 }],
  ["covers the top left corner of its target", inMiddle, "tl-tl", { left: 100, top: 300 }],
  ["is on the opposite side if there is no room", atBottomRight, "tl-bl", { left: 184, top: 636 }],
  [
    "moves away from the edge of the screen if it is centred",
    atBottomRight,
    "bc-tc",
    { left: 192, top: 636 },
  ],
])("a layer %s", (_, target, alignment, expected) => {
  expect(open(menu, target, alignment)).toMatchObject(expected);
});

test("a layer that grows stays on its side, and ends at the edge of the screen", () => {
  const target = { x: 100, y: 380, width: 100, height: 40 };
  const side = chooseSide(menu, target, screen, "tc-bc");
  const { maxHeight } = getLayerPosition({ width: 200, height: 900 }, target, screen, side);
  expect(getLayerPosition({ width: 200, height: maxHeight }, target, screen, side).top).toBe(424);
  expect(424 + maxHeight).toBe(792);
});

test("a layer above its target grows upwards", () => {
  const side = chooseSide(menu, atBottomRight, screen, "tl-bl");
  const { top, maxHeight } = getLayerPosition(
    { width: 200, height: 400 },
    atBottomRight,
    screen,
    side,
  );
  expect(top + 400).toBe(736);
  expect(maxHeight).toBe(728);
});

test("a layer that is too high for both sides is on the side with more room", () => {
  const sheet = { width: 200, height: 600 };
  expect(open(sheet, { x: 0, y: 420, width: 400, height: 40 }, "tc-bc")).toMatchObject({
    top: 8,
    maxHeight: 408,
  });
});

test("in a low window, a layer covers its target, because it would otherwise be too low", () => {
  const low = { width: 800, height: 360 };
  const target = { x: 300, y: 150, width: 200, height: 44 };
  expect(open({ width: 360, height: 500 }, target, "tc-bc", low)).toMatchObject({
    top: 8,
    maxHeight: 344,
  });
});

test.each([-900, 1500])("a layer stays on the screen if its target is at %i px", (y) => {
  const target = { ...inMiddle, y };
  const { maxHeight, top } = open({ width: 360, height: 900 }, target, "tl-bl");
  expect([top, top + maxHeight]).toEqual([8, 792]);
});

test("a layer that is wider than the screen shows its start", () => {
  expect(open({ width: 500, height: 100 }, inMiddle, "tl-bl").left).toBe(8);
});

test("in a low window, a layer is to the side of a narrow target", () => {
  const low = { width: 800, height: 360 };
  const column = { x: 500, y: 100, width: 40, height: 46 };
  expect(open({ width: 360, height: 280 }, column, "tc-bc", low)).toMatchObject({ left: 136 });
});
