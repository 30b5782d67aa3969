import { makeData, type Row } from "../grids/data.ts";

const BLOCK = 100;
/** As quick as a server can be, so that little else than the drawing counts. */
const ANSWER_MS = 5;
const BELOW = 20;

const { columns, rows: members } = makeData();
/** The viewer's server writes the path of a member as a text. */
const rows = members.map((row) => ({ ...row, path: JSON.stringify(row.path) }));

/** Made beforehand, as that takes longer than to draw them. */
const children = rows.slice(BLOCK, BLOCK + BELOW).map((row, index) => ({
  ...row,
  rowId: `below ${index}`,
  member: `Below ${index}`,
  groupBy: 2,
  leaf: true,
}));

/** What both grids ask for their rows. */
export const server = {
  columns,
  blockSize: BLOCK,
  count: rows.length,
  first: rows.slice(0, BLOCK),

  async loadBlock(first: number): Promise<readonly Row[]> {
    await wait();
    return rows.slice(first, first + BLOCK);
  },

  async loadChildren(): Promise<readonly Row[]> {
    await wait();
    return children;
  },
};

const wait = () => new Promise((resolve) => setTimeout(resolve, ANSWER_MS));
