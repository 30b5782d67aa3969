import { expect, test } from "vitest";
import { type CellToPlace, placeCells } from "./placeCells.ts";

const config = {
  name: "mobile",
  cols: 4,
  rowHeight: 60,
  margin: { x: 10, y: 8 },
  containerPadding: { x: 5, y: 6 },
};
const cell = (x: number, y: number, width: number, height: number, leastHeight = 0) => ({
  layoutConfig: [{ breakpointName: "mobile", position: { x, y }, size: { width, height } }],
  leastHeight,
});
/** With this width each column has 90 px. */
const place = (...cells: CellToPlace[]) => placeCells(cells, config, 400);

test("cells take columns and rows, with the gaps between them", () => {
  expect(place(cell(0, 0, 1, 1), cell(1, 1, 3, 2))).toEqual({
    places: [
      { left: 5, top: 6, width: 90, height: 60 },
      { left: 105, top: 74, width: 290, height: 128 },
    ],
    height: 208,
  });
});

test("a cell that needs more height moves what lies below, and what stands beside keeps in line", () => {
  const { places } = place(
    cell(0, 0, 2, 1, 200),
    cell(2, 0, 2, 2),
    cell(0, 1, 2, 1),
    cell(0, 2, 4, 1),
  );
  expect(places.map(({ top, height }) => [top, height])).toEqual([
    [6, 200],
    [6, 268],
    [214, 60],
    [282, 60],
  ]);
});

test("untidy places stay on the grid", () => {
  const { places } = place(cell(3, 0, 2, 1), cell(0, 0, 9, 1), {
    layoutConfig: [{ breakpointName: "desktop", size: { width: 4, height: 4 } }],
    leastHeight: 0,
  });
  expect(places.map(({ left, width }) => [left, width])).toEqual([
    [205, 190],
    [5, 390],
    [5, 90],
  ]);
});
