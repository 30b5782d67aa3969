import type { Box } from "../shapes.ts";

/** Divides a box into parts whose areas are proportional to `sizes`. */
export type DivideBox = (sizes: readonly number[], box: Box, depth: number) => readonly Box[];

function sum(sizes: readonly number[]): number {
  return sizes.reduce((total, size) => total + size, 0);
}

/** Divides a box into columns or, if `areColumns` is false, into rows. */
function divideInOneDirection(sizes: readonly number[], box: Box, areColumns: boolean): Box[] {
  const total = sum(sizes);
  const length = areColumns ? box.width : box.height;
  let at = areColumns ? box.left : box.top;
  return sizes.map((size) => {
    const start = at;
    const extent = (size / total) * length;
    at += extent;
    return areColumns
      ? { ...box, left: start, width: extent }
      : { ...box, top: start, height: extent };
  });
}

/** Divides a box into columns on the outermost level, into rows on the next one, and so on. */
const divideIntoStripes: DivideBox = (sizes, box, depth) =>
  divideInOneDirection(sizes, box, depth % 2 === 0);

/**
 * Returns a function that divides a box into stripes, and leaves room for the names above the outermost ones.
 * If these are rows, there is room above each of them.
 */
export function createStripeDivider(nameHeight: number, outermostDepth: number): DivideBox {
  return (sizes, box, depth) => {
    if (depth !== outermostDepth) return divideIntoStripes(sizes, box, depth);
    const areRows = depth % 2 === 1;
    const height = Math.max(box.height - (areRows ? sizes.length : 1) * nameHeight, 0);
    const parts = divideIntoStripes(sizes, { ...box, top: box.top + nameHeight, height }, depth);
    return areRows
      ? parts.map((part, row) => ({ ...part, top: part.top + row * nameHeight }))
      : parts;
  };
}

/**
 * Returns the ratio of the longer to the shorter side for the least square part in a row. 1 means that all
 * parts are squares.
 */
function getWorstRatio(smallest: number, largest: number, rowArea: number, side: number): number {
  const squared = side * side;
  const area = rowArea * rowArea;
  return Math.max((squared * largest) / area, area / (squared * smallest));
}

/**
 * Returns how many parts to put into the next row, so that they are as square as possible. `side` is the
 * length of the row.
 */
function countPartsInRow(areas: readonly number[], start: number, side: number): number {
  const largest = areas[start] ?? 0;
  let total = largest;
  let worst = getWorstRatio(largest, largest, total, side);
  let end = start + 1;
  for (; end < areas.length; end++) {
    const area = areas[end] ?? 0;
    const next = getWorstRatio(area, largest, total + area, side);
    if (next > worst) break;
    total += area;
    worst = next;
  }
  return end - start;
}

/** Divides a box into nearly square parts, the largest ones first. */
export const squarify: DivideBox = (sizes, box) => {
  const order = [...sizes.keys()].sort((one, other) => (sizes[other] ?? 0) - (sizes[one] ?? 0));
  const scale = (box.width * box.height) / sum(sizes);
  const areas = order.map((index) => (sizes[index] ?? 0) * scale);
  const boxes = new Array<Box>(sizes.length);
  let rest = box;
  for (let start = 0; start < areas.length; ) {
    const isColumn = rest.width >= rest.height;
    const side = isColumn ? rest.height : rest.width;
    const row = areas.slice(start, start + countPartsInRow(areas, start, side));
    const depth = sum(row) / side;
    const strip = isColumn ? { ...rest, width: depth } : { ...rest, height: depth };
    divideInOneDirection(row, strip, !isColumn).forEach((part, place) => {
      boxes[order[start + place] ?? 0] = part;
    });
    rest = isColumn
      ? { ...rest, left: rest.left + depth, width: Math.max(rest.width - depth, 0) }
      : { ...rest, top: rest.top + depth, height: Math.max(rest.height - depth, 0) };
    start += row.length;
  }
  return boxes;
};
