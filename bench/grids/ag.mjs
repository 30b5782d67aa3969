import {
  ClientSideRowModelModule,
  createGrid,
  ModuleRegistry,
  themeQuartz,
} from "ag-grid-community";

ModuleRegistry.registerModules([ClientSideRowModelModule]);

export function show(element, { columns, rows }) {
  createGrid(element, {
    theme: themeQuartz,
    rowHeight: 22,
    headerHeight: 40,
    columnDefs: columns.map(({ dataIndex, text }, index) => ({
      field: dataIndex,
      headerName: text,
      width: index === 0 ? 140 : 95,
      pinned: index === 0 ? "left" : null,
    })),
    rowData: rows,
    // These features are off, because the client's grid doesn't have them either.
    suppressRowHoverHighlight: true,
    suppressCellFocus: true,
    animateRows: false,
  });
}
