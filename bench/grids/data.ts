export const ROWS = 5000;
export const COLUMNS = 60;

export interface Column {
  readonly dataIndex: string;
  readonly text: string;
}

export type Row = Record<string, string>;

/** The same figures for both grids, as texts, as the dashboard server sends them. */
export function makeData(): { readonly columns: readonly Column[]; readonly rows: readonly Row[] } {
  const columns = [
    { dataIndex: "member", text: "Customer" },
    ...Array.from({ length: COLUMNS - 1 }, (_, index) => ({
      dataIndex: `c${index}`,
      text: `Week ${index + 1}`,
    })),
  ];
  let seed = 7;
  const next = () => {
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  const rows = Array.from({ length: ROWS }, (_, index) => {
    const row: Row = { member: `Customer ${String(index + 1).padStart(4, "0")}` };
    for (const { dataIndex } of columns.slice(1)) {
      row[dataIndex] = Math.round(next() ** 3 * 900000).toLocaleString("en-US");
    }
    return row;
  });
  return { columns, rows };
}
