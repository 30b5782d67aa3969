import { createGrid, InfiniteRowModelModule, ModuleRegistry, themeQuartz } from "ag-grid-community";
import { server } from "./rows.ts";

ModuleRegistry.registerModules([InfiniteRowModelModule]);

const { columns, blockSize, count } = server;
let grid;
/**
 * The free edition doesn't support nested rows, so the rows of an expanded member are inserted into the list
 * of all rows.
 */
let expandedRows = [];

export function show(element) {
  grid = createGrid(element, {
    theme: themeQuartz,
    rowModelType: "infinite",
    cacheBlockSize: blockSize,
    blockLoadDebounceMillis: 100,
    rowHeight: 24,
    headerHeight: 25,
    columnDefs: columns.map(({ dataIndex, text }, index) => ({
      field: dataIndex,
      headerName: text,
      width: index === 0 ? 170 : 80,
      pinned: index === 0 ? "left" : null,
    })),
    datasource: { getRows },
    suppressCellFocus: true,
    animateRows: false,
  });
}

async function getRows({ startRow, successCallback }) {
  const rows =
    startRow === 0 ? server.first : await server.loadBlock(startRow - expandedRows.length);
  const shown =
    startRow === 0 ? [rows[0], ...expandedRows, ...rows.slice(1)].slice(0, blockSize) : rows;
  successCallback(shown, count + expandedRows.length);
}

export async function expandFirst() {
  expandedRows = await server.loadChildren();
  grid.refreshInfiniteCache();
}
