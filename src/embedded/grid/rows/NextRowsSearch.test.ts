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
      const search = new NextRowsSearch(shown.length, page, rowKeyOf(shown.at(-1) ?? {}));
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
