import { expect, test } from "vitest";
import { findRoom } from "./places.ts";

const size = { width: 4, height: 4 };

test.each([
  ["on an empty dashboard", [], { x: 0, y: 0 }],
  ["beside others", [{ x: 0, y: 0, ...size }], { x: 4, y: 0 }],
  ["in a gap", [0, 8].map((x) => ({ x, y: 0, ...size })), { x: 4, y: 0 }],
  ["below a full row", [0, 4, 8].map((x) => ({ x, y: 0, ...size })), { x: 0, y: 4 }],
])("a new widget stands where there is room: %s", (_, taken, place) => {
  expect(findRoom(taken, size)).toEqual({ ...place, ...size });
});
