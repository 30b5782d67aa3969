import { readList, readObject, readText } from "../../../shared/core/readers.ts";
import type { GridData, HeaderDescriptor } from "../gridData.ts";
import type { DataGridLayout } from "../layout.ts";

/** The id of the header in the upper left corner of the grid, above the row headers. */
export const CORNER_HEADER_ID = "member";

interface TappedHeader {
  readonly header: HeaderDescriptor;
  readonly canSort: boolean;
  /** The items of the header's menu, such as "sort". */
  readonly menu: readonly string[];
}

/**
 * Finds a header, and what the user can do with it. Needs `isRowHeader`, because a row and a column may have
 * the same id.
 */
export function findHeader(
  id: string,
  isRowHeader: boolean,
  layout: DataGridLayout,
  { byName, columns }: GridData,
): TappedHeader | undefined {
  const { main, locked, pinnedColumns, rowHeaders } = layout;
  if (rowHeaders && id === CORNER_HEADER_ID) {
    const header = { dataIndex: "member", type: "field" };
    return { header, canSort: byName !== undefined, menu: [] };
  }
  if (isRowHeader) {
    const row = rowHeaders?.headers.find((each) => each.id === id)?.header;
    if (!row) return undefined;
    const areMeasures = columns.some(({ header }) => header.headerType === "measureField");
    const menu = row.sortable || areMeasures ? readMenuItems(row) : [];
    const canSort = byName !== undefined && (Boolean(row.sortable) || menu.includes("sort"));
    return { header: row, canSort, menu };
  }
  const bands = [locked, pinnedColumns, main].flatMap((band) => band ?? []);
  const column = bands.flatMap(({ columns }) => columns).find((each) => each.id === id);
  const group = bands.flatMap(({ groups }) => groups).find((each) => each.id === id);
  const { header } = column ?? group ?? {};
  if (!header) return undefined;
  // Groups have no values to sort by, even if they have a `dataIndex`. If there are row headers, the columns
  // are members, by which the server can't sort.
  const canSort =
    !rowHeaders && column !== undefined && Boolean(header.dataIndex) && header.sortable !== false;
  return { header, canSort, menu: readMenuItems(header) };
}

const readEntries = readList(readObject<{ readonly name: string }>({ name: readText }, "name"));

function readMenuItems({ mobileMenuItems }: HeaderDescriptor): readonly string[] {
  return readEntries(mobileMenuItems)?.map(({ name }) => name) ?? [];
}
