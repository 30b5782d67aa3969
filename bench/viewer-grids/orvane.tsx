import { configure } from "mobx";
import { createRoot } from "react-dom/client";
import { ViewerRecord } from "../../sample-viewer/dashboard/ViewerRecord.ts";
import "../../src/embedded/styles/base.css";
import "../../src/shared/ui/design.css";
import "../../src/embedded/styles/design.css";
import { GridBody } from "../../src/embedded/grid/drawing/GridBody.tsx";
import { GridWidget } from "../../src/embedded/grid/GridWidget.ts";
import { EmbeddedTextsProvider } from "../../src/embedded/text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../src/embedded/text/embeddedTexts.ts";
import { server } from "./rows.ts";
import "../../src/embedded/grid/grid-widget.css";

configure({ enforceActions: "never" });
const texts = await loadEmbeddedTexts("english");
// Don't measure the loading of the font. In the viewer, it is loaded long before the user opens a grid.
await document.fonts.load('11px "Open Sans Variable"');

const { columns, blockSize, count } = server;
let grid: GridWidget | undefined;

const pagingOf = (currentPage: number) => ({
  currentPage,
  pageSize: blockSize,
  totalRecords: count,
  totalPages: count / blockSize,
});

function makeRecord(): ViewerRecord {
  const headers = columns.map((column, index) => ({
    ...column,
    align: index ? "right" : "left",
    width: index ? 80 : 170,
    sortable: true,
  }));
  return new ViewerRecord({
    id: 1,
    type: "comparative",
    properties: { infiniteGridScrolling: true },
    swapGrid: {
      columns: {
        headerTrees: columns.map(({ dataIndex }) => ({ id: dataIndex })),
        headerMap: Object.fromEntries(headers.map((header) => [header.dataIndex, header])),
      },
      records: server.first,
      paging: pagingOf(1),
    },
  });
}

export function show(element: HTMLElement): void {
  grid = new GridWidget({
    widgetRecord: makeRecord(),
    widgetId: 1,
    updateWidget: () => undefined,
    invokeApi: () => undefined,
    async sendRequest({ action, newGridPage }) {
      if (action === "expandrow") return { children: await server.loadChildren() };
      const page = Number(newGridPage);
      const records = await server.loadBlock((page - 1) * blockSize);
      return { swapGrid: { records, paging: pagingOf(page) } };
    },
  });
  element.classList.add("embedded-view");
  createRoot(element).render(
    <EmbeddedTextsProvider texts={texts}>
      <div className="grid-container widgetgrid-theme" style={{ height: 860 }}>
        <GridBody grid={grid} />
      </div>
    </EmbeddedTextsProvider>,
  );
}

export function expandFirst(): void {
  const [first] = grid?.rows.lines ?? [];
  if (first) void grid?.rowExpansion.expand(first);
}
