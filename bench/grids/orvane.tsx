import { createRoot } from "react-dom/client";
import { GridContentView } from "../../src/client/grid-widgets/GridContentView.tsx";
import { createSampleHost } from "../../src/client/widgets/createSampleHost.ts";
import { loadTexts } from "../../src/shared/text/texts.ts";
import "../../src/shared/ui/design.css";
import { Widget } from "../../src/client/widgets/Widget.ts";
import type { makeData } from "./data.ts";

const texts = await loadTexts("english");
// Don't measure the loading of the font. In the client, it is loaded long before the user opens a grid.
await document.fonts.load('12px "Open Sans Variable"');

export function show(element: HTMLElement, { columns, rows }: ReturnType<typeof makeData>): void {
  const headers = columns.map((column, index) => ({ ...column, align: index ? "right" : "left" }));
  const swapGrid = {
    columns: {
      headerTrees: columns.map(({ dataIndex }) => ({ id: dataIndex })),
      headerMap: Object.fromEntries(headers.map((header) => [header.dataIndex, header])),
    },
    records: rows,
  };
  createRoot(element).render(
    <GridContentView
      widget={new Widget({ id: 1, swapGrid })}
      host={createSampleHost(texts, { gridExpansion: true })}
    />,
  );
}
