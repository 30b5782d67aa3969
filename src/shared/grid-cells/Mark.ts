import type { Place } from "./moveByKey.ts";

/** Which rows and columns a grid has, and where they stand. */
export interface Arrangement {
  /** The ids of all columns from the left edge to the right. */
  readonly columnIds: readonly string[];
  /** Without that of the headers. */
  readonly rowCount: number;
  /** By which a row is known wherever it stands; empty until it has come, undefined where it stays. */
  rowIdAt?(row: number): string | undefined;
  findRow?(id: string): number | undefined;
  /** The rows on show give way to others soon, or to another order of the same. */
  readonly isTurning?: boolean;
}

/** A marked cell. It belongs to its row and its column, wherever an answer puts these. */
export interface Mark {
  readonly row: Spot;
  readonly column: Spot;
}

/** One row or column, and where it stood when it was last seen. */
interface Spot {
  readonly place: number;
  /** Empty until it has come; undefined where its place counts. */
  readonly id: string | undefined;
  /** The next one before it that is known. From there, what has not come is found again. */
  readonly before: Pick<Spot, "place" | "id">;
}

/** All rows, or all columns. */
interface Axis {
  readonly last: number;
  idAt(place: number): string | undefined;
  find(id: string): number | undefined;
}

/** In place of a row or column behind the last one, however many there are. */
const BEHIND = Number.POSITIVE_INFINITY;

/** The first cell, whichever row comes there. */
export const FIRST: Mark = {
  row: { place: 1, id: undefined, before: { place: 0, id: undefined } },
  column: { place: 0, id: undefined, before: { place: -1, id: undefined } },
};

const rowsOf = (grid: Arrangement): Axis => ({
  last: grid.rowCount,
  idAt: (row) => grid.rowIdAt?.(row),
  find: (id) => grid.findRow?.(id),
});

const columnsOf = ({ columnIds }: Arrangement): Axis => ({
  last: columnIds.length - 1,
  idAt: (column) => columnIds[column],
  find(id) {
    const column = columnIds.indexOf(id);
    return column < 0 ? undefined : column;
  },
});

/** Somebody points there. Whoever comes from another cell of the same row or column stays in that. */
export function markAt(place: Place, grid: Arrangement, from: Mark): Mark {
  return {
    row: lead(place.row, rowsOf(grid), from.row),
    column: lead(place.column, columnsOf(grid), from.column),
  };
}

/** A key leads there. While other rows are on their way, it counts on among these. */
export function leadMark(place: Place, grid: Arrangement, from: Mark): Mark {
  const mark = markAt(place, grid, from);
  return grid.isTurning ? { ...mark, row: countOn(place.row, rowsOf(grid), from.row) } : mark;
}

/** Where a marked cell stands by now. */
export function findMarked({ row, column }: Mark, grid: Arrangement): Place {
  return { row: find(row, rowsOf(grid)), column: find(column, columnsOf(grid)) };
}

/** The same mark after an answer. What has come only now is known from now on. */
export function keepMark(mark: Mark, grid: Arrangement): Mark {
  const { row, column } = mark;
  if (grid.rowCount === 0) return mark;
  return {
    row: grid.isTurning ? row : keep(row, rowsOf(grid)),
    column: keep(column, columnsOf(grid)),
  };
}

function lead(place: number, axis: Axis, from: Spot): Spot {
  return place === find(from, axis) ? keep(from, axis) : look(place, axis);
}

function countOn(place: number, axis: Axis, from: Spot): Spot {
  const start = find(from, axis);
  if (place === start) return from;
  const { id, before } = from;
  const known = { place: findKnown(before, axis) ?? before.place, id: before.id };
  return {
    place: place < axis.last + 1 ? place : BEHIND,
    id: "",
    before: id === "" ? known : { place: start, id },
  };
}

function look(place: number, axis: Axis): Spot {
  let before = Math.ceil(place) - 1;
  while (axis.idAt(before) === "") before -= 1;
  return {
    place: place < axis.last + 1 ? place : BEHIND,
    id: Number.isInteger(place) ? axis.idAt(place) : "",
    before: { place: before, id: axis.idAt(before) },
  };
}

function keep(spot: Spot, axis: Axis): Spot {
  const now = look(find(spot, axis), axis);
  // What has gone may come back.
  return { ...now, id: spot.id || now.id };
}

/**
 * What has gone leaves a place between two others: no key does to these what was meant for it. What is to come
 * again does so where it stood.
 */
function find(spot: Spot, axis: Axis): number {
  const { place, id, before } = spot;
  if (place === BEHIND) return axis.last + 1;
  const own = findKnown(spot, axis);
  if (own !== undefined) return Math.min(own, axis.last);
  const start = findKnown(before, axis);
  const next = start === undefined ? place : start + place - before.place;
  const isThere = axis.idAt(next) === "" || (id === "" && start !== undefined);
  if (isThere && Number.isInteger(next)) return Math.min(next, axis.last);
  return Math.max(1, Math.min(Math.ceil(next), axis.last + 1)) - 0.5;
}

function findKnown({ place, id }: Spot["before"], axis: Axis): number | undefined {
  if (id === "") return undefined;
  return id === undefined || axis.idAt(place) === id ? place : axis.find(id);
}
