import { expect, test } from "vitest";
import type { ServerRow } from "../state/serverGrid.ts";
import { rowKeyOf } from "./changeRows.ts";
import { NextRowsSearch } from "./NextRowsSearch.ts";

const PAGE_SIZE = 10;
const members = Array.from({ length: 95 }, (_, index): ServerRow => ({ rowId: `member ${index}` }));

type Rows = readonly ServerRow[];
type Move = (others: Rows, member: ServerRow) => Rows;

const toEnd: Move = (others, member) => [...others, member];
const toStart: Move = (others, member) => [member, ...others];
const nowhere: Move = () => members;

test.each([
  ["to the end", 3, toEnd],
  ["to the end", 9, toEnd],
  ["to the start", 3, toStart],
  ["to the start", 9, toStart],
  ["nowhere", 3, nowhere],
])(
  "if new figures move their members %s, and %i are entered per request, all rows follow in their order",
  (_, figuresPerRequest, move) => {
    let atServer: Rows = members;
    let shown = members.slice(0, PAGE_SIZE);
    let page = 2;
    let entered = 0;
    const enterFigures = () => {
      for (const member of shown.slice(entered, entered + figuresPerRequest)) {
        const others = atServer.filter((other) => other !== member);
        atServer = move(others, member);
        entered += 1;
      }
    };
    while (shown.length < members.length) {
      const search = new NextRowsSearch(shown.length, page, 10, rowKeyOf(shown.at(-1) ?? {}));
      const knownKeys = new Set(shown.map(rowKeyOf));
      let found: Rows | undefined;
      for (let request = 0; !found && request < 20; request++) {
        const first = (search.page - 1) * PAGE_SIZE;
        found = search.addPage(atServer.slice(first, first + PAGE_SIZE), knownKeys);
        enterFigures();
      }
      shown = [...shown, ...(found ?? [])];
      page = search.page + 1;
      if (!found) break;
    }
    expect(shown).toEqual(members);
  },
);

test.each([
  { lastKnownPage: 1, newPage: 5, requestedPages: [1, 2, 3, 4, 5, 4] },
  { lastKnownPage: 5, newPage: 1, requestedPages: [5, 1] },
  { lastKnownPage: 5, newPage: undefined, requestedPages: [5, 1, 2, 3, 4, 5] },
])(
  "the next rows are found wherever new figures have moved the last known row: $lastKnownPage, $newPage",
  ({ lastKnownPage, newPage = 0, requestedPages }) => {
    const readPage = (page: number) => members.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE);
    const newRows = newPage ? readPage(newPage) : [];
    const knownRows = members.filter((member) => !newRows.includes(member));
    const lastKnownKey = rowKeyOf(readPage(lastKnownPage).at(-1) ?? {});
    const search = new NextRowsSearch(40, lastKnownPage, 5, lastKnownKey);
    const pages: number[] = [];
    let found: Rows | undefined;
    while (!found && pages.length < 20) {
      pages.push(search.page);
      found = search.addPage(readPage(search.page), new Set(knownRows.map(rowKeyOf)));
    }
    expect(pages).toEqual(requestedPages);
    expect(found).toEqual(newRows);
  },
);
