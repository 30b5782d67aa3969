import { expect, test } from "vitest";
import { type Alignment, type Box, chooseSide, placeLayer } from "./placeLayer.ts";

const screen = { width: 400, height: 800 };
const menu = { width: 200, height: 100 };
const inMiddle = { x: 100, y: 300, width: 100, height: 40 };
const atBottomRight = { x: 340, y: 740, width: 44, height: 44 };

const open = (layer: typeof menu, target: Box, alignment: Alignment, on = screen) =>
  placeLayer(layer, target, on, chooseSide(layer, target, on, alignment));

test.each<[string, Box, Alignment, { left: number; top: number }]>([
  ["hangs below, left edges in line", inMiddle, "tl-bl", { left: 100, top: 344 }],
  ["hangs below, centred", inMiddle, "tc-bc", { left: 50, top: 344 }],
  ["covers the target's corner", inMiddle, "tl-tl", { left: 100, top: 300 }],
  ["turns to the other side without room", atBottomRight, "tl-bl", { left: 184, top: 636 }],
  ["moves in from the rim when centred", atBottomRight, "bc-tc", { left: 192, top: 636 }],
])("a layer %s", (_, target, alignment, expected) => {
  expect(open(menu, target, alignment)).toMatchObject(expected);
});

test("a layer that grows keeps its side and its edge there, and ends at the rim", () => {
  const target = { x: 100, y: 380, width: 100, height: 40 };
  const side = chooseSide(menu, target, screen, "tc-bc");
  const { room } = placeLayer({ width: 200, height: 900 }, target, screen, side);
  expect(placeLayer({ width: 200, height: room }, target, screen, side).top).toBe(424);
  expect(424 + room).toBe(792);
});

test("a layer above its target grows upwards", () => {
  const side = chooseSide(menu, atBottomRight, screen, "tl-bl");
  const { top, room } = placeLayer({ width: 200, height: 400 }, atBottomRight, screen, side);
  expect(top + 400).toBe(736);
  expect(room).toBe(728);
});

test("a layer too high for either side takes the roomier one", () => {
  const sheet = { width: 200, height: 600 };
  expect(open(sheet, { x: 0, y: 420, width: 400, height: 40 }, "tc-bc")).toMatchObject({
    top: 8,
    room: 408,
  });
});

test("in a low window a layer covers its target rather than being a slit", () => {
  const low = { width: 800, height: 360 };
  const target = { x: 300, y: 150, width: 200, height: 44 };
  expect(open({ width: 360, height: 500 }, target, "tc-bc", low)).toMatchObject({
    top: 8,
    room: 344,
  });
});

test.each([-900, 1500])("a layer stays on the screen with its target at %i", (y) => {
  const target = { ...inMiddle, y };
  const { room, top } = open({ width: 360, height: 900 }, target, "tl-bl");
  expect([top, top + room]).toEqual([8, 792]);
});

test("a layer wider than the screen keeps its beginning in view", () => {
  expect(open({ width: 500, height: 100 }, inMiddle, "tl-bl").left).toBe(8);
});

test("in a low window a layer goes beside a narrow target", () => {
  const low = { width: 800, height: 360 };
  const column = { x: 500, y: 100, width: 40, height: 46 };
  expect(open({ width: 360, height: 280 }, column, "tc-bc", low)).toMatchObject({ left: 136 });
});
