/** In degrees: `x` to the east, and `y` to the north. */
export type Point = readonly [x: number, y: number];

export interface Box {
  readonly west: number;
  readonly south: number;
  readonly east: number;
  readonly north: number;
}

/** Returns the part of an area inside the box. Empty if they don't overlap. */
export function clipToBox(area: readonly Point[], box: Box): readonly Point[] {
  const sides: readonly (readonly [axis: 0 | 1, limit: number, sign: 1 | -1])[] = [
    [0, box.west, 1],
    [0, box.east, -1],
    [1, box.south, 1],
    [1, box.north, -1],
  ];
  return sides.reduce((remaining, [axis, limit, sign]) => {
    const isInside = (point: Point) => sign * (point[axis] - limit) >= 0;
    return remaining.flatMap((point, index) => {
      const previous = remaining.at(index - 1) ?? point;
      const keptPoint = isInside(point) ? [point] : [];
      if (isInside(previous) === isInside(point)) return keptPoint;
      return [
        interpolate(previous, point, (limit - previous[axis]) / (point[axis] - previous[axis])),
        ...keptPoint,
      ];
    });
  }, area);
}

function interpolate(from: Point, to: Point, share: number): Point {
  return [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share];
}

export function widenBox({ west, south, east, north }: Box, distance: number): Box {
  return {
    west: west - distance,
    south: south - distance,
    east: east + distance,
    north: north + distance,
  };
}

export function isPointInArea(area: readonly Point[], [x, y]: Point): boolean {
  const crossed = area.filter(([x1, y1], index) => {
    const [x2, y2] = area.at(index - 1) ?? [x1, y1];
    return y1 > y !== y2 > y && x < x1 + ((x2 - x1) * (y - y1)) / (y2 - y1);
  });
  return crossed.length % 2 === 1;
}
