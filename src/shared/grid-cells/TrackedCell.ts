import type { CellPosition } from "./moveByKey.ts";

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

/** A cell that can be found again after the server's answer has moved its row or column. */
export interface TrackedCell {
  readonly row: TrackedIndex;
  readonly column: TrackedIndex;
}

/** The last known position of a row or column, and how to find it again. */
interface TrackedIndex {
  readonly position: number;
  /** Empty if the row has not loaded yet. Undefined for a fixed position, whichever row is there. */
  readonly id: string | undefined;
  /**
   * The nearest loaded row or column before this one. A row that has not loaded yet is found by its distance
   * from there.
   */
  readonly loadedBefore: Pick<TrackedIndex, "position" | "id">;
}

/** The rows or the columns of a grid, so that the same functions can be used for both. */
interface Axis {
  readonly last: number;
  idAt(position: number): string | undefined;
  find(id: string): number | undefined;
}

/** The position after the last row or column, even if others are added later. */
const AFTER_LAST = Number.POSITIVE_INFINITY;

/** The first cell below the headers, whichever row is there. */
export const FIRST_CELL: TrackedCell = {
  row: { position: 1, id: undefined, loadedBefore: { position: 0, id: undefined } },
  column: { position: 0, id: undefined, loadedBefore: { position: -1, id: undefined } },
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
 * Returns the cell at this position in a form that can be found again. If it is in the same row or column as
 * the previous cell, it keeps the id of that row or column.
 */
export function trackCell(
  position: CellPosition,
  grid: GridOrder,
  previous: TrackedCell,
): TrackedCell {
  return {
    row: trackUnlessSame(position.row, rowAxis(grid), previous.row),
    column: trackUnlessSame(position.column, columnAxis(grid), previous.column),
  };
}

/**
 * Returns the cell to which a key leads. While other rows are loading, the key applies to their new order:
 * the down arrow leads to the row that will be below the current one.
 */
export function trackCellAfterKey(
  position: CellPosition,
  grid: GridOrder,
  previous: TrackedCell,
): TrackedCell {
  const cell = trackCell(position, grid, previous);
  return grid.areRowsLoading
    ? { ...cell, row: trackByDistance(position.row, rowAxis(grid), previous.row) }
    : cell;
}

export function locateTrackedCell({ row, column }: TrackedCell, grid: GridOrder): CellPosition {
  return { row: locateOnAxis(row, rowAxis(grid)), column: locateOnAxis(column, columnAxis(grid)) };
}

/**
 * Call when rows have loaded. If the row of the cell is among them, the cell follows that row from now on.
 */
export function syncTrackedCell(cell: TrackedCell, grid: GridOrder): TrackedCell {
  const { row, column } = cell;
  if (grid.rowCount === 0) return cell;
  return {
    row: grid.areRowsLoading ? row : updateOnAxis(row, rowAxis(grid)),
    column: updateOnAxis(column, columnAxis(grid)),
  };
}

function trackUnlessSame(position: number, axis: Axis, previous: TrackedIndex): TrackedIndex {
  return position === locateOnAxis(previous, axis)
    ? updateOnAxis(previous, axis)
    : trackOnAxis(position, axis);
}

function trackByDistance(position: number, axis: Axis, previous: TrackedIndex): TrackedIndex {
  const start = locateOnAxis(previous, axis);
  if (position === start) return previous;
  const { id, loadedBefore } = previous;
  const known = {
    position: locateLoaded(loadedBefore, axis) ?? loadedBefore.position,
    id: loadedBefore.id,
  };
  return {
    position: position < axis.last + 1 ? position : AFTER_LAST,
    id: "",
    loadedBefore: id === "" ? known : { position: start, id },
  };
}

function trackOnAxis(position: number, axis: Axis): TrackedIndex {
  let before = Math.ceil(position) - 1;
  while (axis.idAt(before) === "") before -= 1;
  return {
    position: position < axis.last + 1 ? position : AFTER_LAST,
    id: Number.isInteger(position) ? axis.idAt(position) : "",
    loadedBefore: { position: before, id: axis.idAt(before) },
  };
}

function updateOnAxis(tracked: TrackedIndex, axis: Axis): TrackedIndex {
  const current = trackOnAxis(locateOnAxis(tracked, axis), axis);
  // Keep the id of a row that was removed, because the row may come back.
  return { ...current, id: tracked.id || current.id };
}

/**
 * Returns the current position of a row or column. A removed one is between its neighbours, such as at 4.5,
 * so that the next key doesn't change a neighbour by mistake. One that is loading stays where it was.
 */
function locateOnAxis(tracked: TrackedIndex, axis: Axis): number {
  const { position, id, loadedBefore } = tracked;
  if (position === AFTER_LAST) return axis.last + 1;
  const loadedPosition = locateLoaded(tracked, axis);
  if (loadedPosition !== undefined) return Math.min(loadedPosition, axis.last);
  const start = locateLoaded(loadedBefore, axis);
  const expected = start === undefined ? position : start + position - loadedBefore.position;
  const isLoading = axis.idAt(expected) === "" || (id === "" && start !== undefined);
  if (isLoading && Number.isInteger(expected)) return Math.min(expected, axis.last);
  return Math.max(1, Math.min(Math.ceil(expected), axis.last + 1)) - 0.5;
}

function locateLoaded(
  { position, id }: TrackedIndex["loadedBefore"],
  axis: Axis,
): number | undefined {
  if (id === "") return undefined;
  return id === undefined || axis.idAt(position) === id ? position : axis.find(id);
}
