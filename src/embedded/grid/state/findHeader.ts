import type { HeaderInfo, HeaderStructure } from "./serverGrid.ts";

/** Finds the header of a column or row by its id or `dataIndex`. Searches the structures in their order. */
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
