import type { HeaderInfo, HeaderStructure } from "./swapGrid.ts";

/** What the server says of a column, or of a row, by its id in the grid. The first that knows it counts. */
export function findHeader(
  id: string,
  ...structures: readonly (HeaderStructure | undefined)[]
): HeaderInfo | undefined {
  for (const structure of structures) {
    const headers = structure?.headerMap ?? {};
    const found = headers[id] ?? Object.values(headers).find(({ dataIndex }) => dataIndex === id);
    if (found) return found;
  }
  return undefined;
}
