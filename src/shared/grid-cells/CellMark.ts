import type { Place } from "./moveByKey.ts";

/** The rows and columns of a grid, and their order. */
export interface GridOrder {
  /** From left to right. */
  readonly columnIds: readonly string[];
  /** Without the header row. */
  readonly rowCount: number;
  /**
   * Returns an id by which the row can be found after it has moved. Returns "" if the row has not loaded yet,
   * and undefined if rows never move.
   */
  rowIdAt?(row: number): string | undefined;
  findRow?(id: string): number | undefined;
  /** Whether the grid is loading other rows, or the same rows in another order. */
  readonly areRowsLoading?: boolean;
}

/** A cell that can be found again after an answer has moved its row or column. */
export interface CellMark {
  readonly row: AxisMark;
  readonly column: AxisMark;
}

/** The last known position of a row or column, and how to find it again. */
interface AxisMark {
  readonly place: number;
  /**
   * Empty if the row has not loaded yet. Undefined if the position stays the same when another row appears
   * there.
   */
  readonly id: string | undefined;
  /**
   * The nearest loaded row or column before this one. A row that has not loaded yet is found by its distance
   * from there.
   */
  readonly before: Pick<AxisMark, "place" | "id">;
}

/** The rows or the columns of a grid, so that the same functions can be used for both. */
interface Axis {
  readonly last: number;
  idAt(place: number): string | undefined;
  find(id: string): number | undefined;
}

/** The position after the last row or column, even if others are added later. */
const AFTER_LAST = Number.POSITIVE_INFINITY;

/** The first cell below the headers. Doesn't follow its row when that moves. */
export const FIRST_CELL: CellMark = {
  row: { place: 1, id: undefined, before: { place: 0, id: undefined } },
  column: { place: 0, id: undefined, before: { place: -1, id: undefined } },
};

const rowAxis = (grid: GridOrder): Axis => ({
  last: grid.rowCount,
  idAt: (row) => grid.rowIdAt?.(row),
  find: (id) => grid.findRow?.(id),
});

const columnAxis = ({ columnIds }: GridOrder): Axis => ({
  last: columnIds.length - 1,
  idAt: (column) => columnIds[column],
  find(id) {
    const column = columnIds.indexOf(id);
    return column < 0 ? undefined : column;
  },
});

/**
 * Returns the cell to which the user points. If it is in the same row or column as the previous cell, it
 * keeps the id of that row or column.
 */
export function markAt(place: Place, grid: GridOrder, from: CellMark): CellMark {
  return {
    row: moveOnAxis(place.row, rowAxis(grid), from.row),
    column: moveOnAxis(place.column, columnAxis(grid), from.column),
  };
}

/**
 * Returns the cell to which a key leads. While other rows are loading, the key applies to their new order:
 * the down arrow leads to the row that will be below the current one.
 */
export function moveMark(place: Place, grid: GridOrder, from: CellMark): CellMark {
  const mark = markAt(place, grid, from);
  return grid.areRowsLoading
    ? { ...mark, row: moveByDistance(place.row, rowAxis(grid), from.row) }
    : mark;
}

/** Returns the current position of the cell. */
export function locateMark({ row, column }: CellMark, grid: GridOrder): Place {
  return { row: locateOnAxis(row, rowAxis(grid)), column: locateOnAxis(column, columnAxis(grid)) };
}

/** Call after an answer. If the row of the cell has just loaded, the cell follows that row from now on. */
export function updateMark(mark: CellMark, grid: GridOrder): CellMark {
  const { row, column } = mark;
  if (grid.rowCount === 0) return mark;
  return {
    row: grid.areRowsLoading ? row : updateOnAxis(row, rowAxis(grid)),
    column: updateOnAxis(column, columnAxis(grid)),
  };
}

function moveOnAxis(place: number, axis: Axis, from: AxisMark): AxisMark {
  return place === locateOnAxis(from, axis) ? updateOnAxis(from, axis) : markOnAxis(place, axis);
}

function moveByDistance(place: number, axis: Axis, from: AxisMark): AxisMark {
  const start = locateOnAxis(from, axis);
  if (place === start) return from;
  const { id, before } = from;
  const known = { place: locateLoaded(before, axis) ?? before.place, id: before.id };
  return {
    place: place < axis.last + 1 ? place : AFTER_LAST,
    id: "",
    before: id === "" ? known : { place: start, id },
  };
}

function markOnAxis(place: number, axis: Axis): AxisMark {
  let before = Math.ceil(place) - 1;
  while (axis.idAt(before) === "") before -= 1;
  return {
    place: place < axis.last + 1 ? place : AFTER_LAST,
    id: Number.isInteger(place) ? axis.idAt(place) : "",
    before: { place: before, id: axis.idAt(before) },
  };
}

function updateOnAxis(spot: AxisMark, axis: Axis): AxisMark {
  const now = markOnAxis(locateOnAxis(spot, axis), axis);
  // Keep the id of a row that was removed, because the row may come back.
  return { ...now, id: spot.id || now.id };
}

/**
 * Returns the current position of a row or column. A removed one is between its neighbours, such as at 4.5,
 * so that no key changes these by mistake. One that is loading stays where it was.
 */
function locateOnAxis(spot: AxisMark, axis: Axis): number {
  const { place, id, before } = spot;
  if (place === AFTER_LAST) return axis.last + 1;
  const own = locateLoaded(spot, axis);
  if (own !== undefined) return Math.min(own, axis.last);
  const start = locateLoaded(before, axis);
  const next = start === undefined ? place : start + place - before.place;
  const isThere = axis.idAt(next) === "" || (id === "" && start !== undefined);
  if (isThere && Number.isInteger(next)) return Math.min(next, axis.last);
  return Math.max(1, Math.min(Math.ceil(next), axis.last + 1)) - 0.5;
}

function locateLoaded({ place, id }: AxisMark["before"], axis: Axis): number | undefined {
  if (id === "") return undefined;
  return id === undefined || axis.idAt(place) === id ? place : axis.find(id);
}
