import { makeData, type Row } from "../grids/data.ts";

const BLOCK = 100;
/** The answers are this fast, so that mostly the drawing is measured. */
const ANSWER_MS = 5;
const BELOW = 20;

const { columns, rows: members } = makeData();
/** The viewer's server sends the path of a member as a text. */
const rows = members.map((row) => ({ ...row, path: JSON.stringify(row.path) }));

/** The rows are created beforehand, because that takes longer than drawing them. */
const children = rows.slice(BLOCK, BLOCK + BELOW).map((row, index) => ({
  ...row,
  rowId: `below ${index}`,
  member: `Below ${index}`,
  groupBy: 2,
  leaf: true,
}));

/** Both grids call this function to get their rows. */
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
