/**
 * A position in the whole grid. Row 0 contains the column headers. A removed row or column has a position
 * between two others, such as 4.5.
 */
export interface CellPosition {
  readonly row: number;
  readonly column: number;
}

export interface GridSize {
  /** Without the header row. */
  readonly rowCount: number;
  readonly columnCount: number;
  readonly rowsInView: number;
}

const FAR = Number.MAX_SAFE_INTEGER;

/**
 * Returns the position to which a key leads. It may be outside of the grid. Returns undefined for keys that
 * don't move the cursor.
 */
export function moveByKey(
  { row, column }: CellPosition,
  { key, ctrlKey }: { readonly key: string; readonly ctrlKey: boolean },
  rowsInView: number,
): CellPosition | undefined {
  switch (key) {
    case "ArrowUp":
      return { row: Math.ceil(row) - 1, column };
    case "ArrowDown":
      return { row: Math.floor(row) + 1, column };
    case "ArrowLeft":
      return { row, column: Math.ceil(column) - 1 };
    case "ArrowRight":
      return { row, column: Math.floor(column) + 1 };
    case "PageUp":
      // From the first row, Page Up leads to the column headers.
      return { row: row > 1 ? Math.max(1, Math.ceil(row) - rowsInView) : 0, column };
    case "PageDown":
      return { row: Math.floor(row) + rowsInView, column };
    case "Home":
      return { row: ctrlKey ? 0 : row, column: 0 };
    case "End":
      return { row: ctrlKey ? FAR : row, column: FAR };
    default:
      return undefined;
  }
}

/** Like `moveByKey`, but the returned position is always that of a cell. */
export function moveByKeyWithinGrid(
  from: CellPosition,
  key: Parameters<typeof moveByKey>[1],
  { rowCount, columnCount, rowsInView }: GridSize,
): CellPosition | undefined {
  const { row, column } = moveByKey(from, key, rowsInView) ?? {};
  if (row === undefined || column === undefined) return undefined;
  const cell = { row: Math.round(row), column: Math.round(column) };
  return clampPosition(cell, { row: rowCount, column: columnCount - 1 });
}

export function clampPosition({ row, column }: CellPosition, last: CellPosition): CellPosition {
  const clamp = (value: number, max: number) => Math.max(0, Math.min(value, max));
  return { row: clamp(row, last.row), column: clamp(column, last.column) };
}
