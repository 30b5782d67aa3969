import type { GridData, HeaderDescriptor } from "../gridData.ts";
import type { GridLayout } from "../layout.ts";

/** Where a swapped grid names its members: above the headers of the rows. */
export const CORNER_ID = "member";

interface TappedHeader {
  readonly header: HeaderDescriptor;
  readonly canSort: boolean;
  readonly hasMenu: boolean;
}

/** What can be done with the header of a column, a group of columns or a row. */
export function findHeader(
  id: string,
  layout: GridLayout,
  { byName, columns }: GridData,
): TappedHeader | undefined {
  const { main, locked, pinnedColumns, rowHeaders } = layout;
  if (rowHeaders && id === CORNER_ID) {
    const header = { dataIndex: "member", type: "field" };
    return { header, canSort: byName !== undefined, hasMenu: false };
  }
  const row = rowHeaders?.headers.find((each) => each.id === id)?.header;
  if (row) {
    const hasMenu = Boolean(row.mobileMenuItems?.length);
    const areMeasures = columns.some(({ header }) => header.headerType === "measureField");
    const canSort = Boolean(row.sortable) && byName !== undefined;
    return { header: row, canSort, hasMenu: hasMenu && (Boolean(row.sortable) || areMeasures) };
  }
  const bands = [locked, pinnedColumns, main];
  const all = bands.flatMap((band) => (band ? [...band.groups, ...band.columns] : []));
  const header = all.find((each) => each.id === id)?.header;
  if (!header) return undefined;
  // In a swapped grid the columns are members, which have no order of their own.
  const canSort = !rowHeaders && Boolean(header.dataIndex) && header.sortable !== false;
  return { header, canSort, hasMenu: Boolean(header.mobileMenuItems?.length) };
}
