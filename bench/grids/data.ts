export const ROWS = 5000;
export const COLUMNS = 60;

export interface Column {
  readonly dataIndex: string;
  readonly text: string;
}

export type Row = Record<string, unknown>;

/** Values below this limit are marked as bad. */
const LOW_VALUE = 1000;

/**
 * Returns the same columns and rows for both grids, in the format of the dashboard server. Only our grid uses
 * the fields for marked values and for expandable members.
 */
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
    const row: Row = {
      member: `Customer ${String(index + 1).padStart(4, "0")}`,
      hostcode: `C-${index + 1}`,
      rowId: `C-${index + 1}`,
      path: [{ hostCode: `C-${index + 1}` }],
      groupBy: 1,
      leaf: false,
    };
    for (const { dataIndex } of columns.slice(1)) {
      const value = Math.round(next() ** 3 * 900000);
      row[dataIndex] = value.toLocaleString("en-US");
      if (value >= LOW_VALUE) continue;
      row[`${dataIndex}_color`] = "red";
      row[`${dataIndex}_style`] = "highstyle-arrow-swapped";
      row[`${dataIndex}_styleWidth`] = 15;
    }
    return row;
  });
  return { columns, rows };
}
