import type { Box } from "../shapes.ts";

/** Divides a box among sizes, so that each part's area is in the ratio of its size. */
export type Arrange = (sizes: readonly number[], box: Box, depth: number) => readonly Box[];

function sum(sizes: readonly number[]): number {
  return sizes.reduce((total, size) => total + size, 0);
}

/** Side by side from left to right, or one below the other. */
function slice(sizes: readonly number[], box: Box, isAcross: boolean): Box[] {
  const total = sum(sizes);
  const length = isAcross ? box.width : box.height;
  let at = isAcross ? box.left : box.top;
  return sizes.map((size) => {
    const start = at;
    const extent = (size / total) * length;
    at += extent;
    return isAcross
      ? { ...box, left: start, width: extent }
      : { ...box, top: start, height: extent };
  });
}

/** Stripes along the longer side, each of which is divided the other way. */
const stripes: Arrange = (sizes, box, depth) => slice(sizes, box, depth % 2 === 0);

/** The outermost stripes have room above them, each its own or, side by side, all the same. */
export function stripesBelow(room: number, outermost: number): Arrange {
  return (sizes, box, depth) => {
    if (depth !== outermost) return stripes(sizes, box, depth);
    const areRows = depth % 2 === 1;
    const height = Math.max(box.height - (areRows ? sizes.length : 1) * room, 0);
    const parts = stripes(sizes, { ...box, top: box.top + room, height }, depth);
    return areRows ? parts.map((part, row) => ({ ...part, top: part.top + row * room })) : parts;
  };
}

/** How far the least square part of a row is from a square: 1 is one. */
function worstRatio(smallest: number, largest: number, rowArea: number, side: number): number {
  const squared = side * side;
  const area = rowArea * rowArea;
  return Math.max((squared * largest) / area, area / (squared * smallest));
}

/** How many of the next parts make up a row along this side whose parts are as square as can be. */
function rowLength(areas: readonly number[], start: number, side: number): number {
  const largest = areas[start] ?? 0;
  let total = largest;
  let worst = worstRatio(largest, largest, total, side);
  let end = start + 1;
  for (; end < areas.length; end++) {
    const area = areas[end] ?? 0;
    const next = worstRatio(area, largest, total + area, side);
    if (next > worst) break;
    total += area;
    worst = next;
  }
  return end - start;
}

/** Rows of parts that are nearly square, the largest first. */
export const squarified: Arrange = (sizes, box) => {
  const order = [...sizes.keys()].sort((one, other) => (sizes[other] ?? 0) - (sizes[one] ?? 0));
  const scale = (box.width * box.height) / sum(sizes);
  const areas = order.map((index) => (sizes[index] ?? 0) * scale);
  const boxes = new Array<Box>(sizes.length);
  let rest = box;
  for (let start = 0; start < areas.length; ) {
    const isUpright = rest.width >= rest.height;
    const side = isUpright ? rest.height : rest.width;
    const row = areas.slice(start, start + rowLength(areas, start, side));
    const depth = sum(row) / side;
    const strip = isUpright ? { ...rest, width: depth } : { ...rest, height: depth };
    slice(row, strip, !isUpright).forEach((part, place) => {
      boxes[order[start + place] ?? 0] = part;
    });
    rest = isUpright
      ? { ...rest, left: rest.left + depth, width: Math.max(rest.width - depth, 0) }
      : { ...rest, top: rest.top + depth, height: Math.max(rest.height - depth, 0) };
    start += row.length;
  }
  return boxes;
};
