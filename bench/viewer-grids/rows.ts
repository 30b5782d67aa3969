import { makeData, type Row } from "../grids/data.ts";

const BLOCK_SIZE = 100;
/** The answers are this fast, so that mostly the drawing is measured. */
const ANSWER_MS = 5;
const CHILD_COUNT = 20;

const { columns, rows: members } = makeData();
/** The viewer's server sends the path of a member as a text. */
const rows = members.map((row) => ({ ...row, path: JSON.stringify(row.path) }));

/** The rows are created beforehand, because that takes longer than drawing them. */
const children = rows.slice(BLOCK_SIZE, BLOCK_SIZE + CHILD_COUNT).map((row, index) => ({
  ...row,
  rowId: `below ${index}`,
  member: `Below ${index}`,
  groupBy: 2,
  leaf: true,
}));

/** Both grids call this function to get their rows. */
export const server = {
  columns,
  blockSize: BLOCK_SIZE,
  count: rows.length,
  first: rows.slice(0, BLOCK_SIZE),

  async loadBlock(first: number): Promise<readonly Row[]> {
    await waitLikeServer();
    return rows.slice(first, first + BLOCK_SIZE);
  },

  async loadChildren(): Promise<readonly Row[]> {
    await waitLikeServer();
    return children;
  },
};

const waitLikeServer = () => new Promise((resolve) => setTimeout(resolve, ANSWER_MS));
