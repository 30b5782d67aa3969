import { expect, test } from "vitest";
import {
  answer,
  askFor,
  click,
  clickThroughMask,
  closeKeyboard,
  doubleClick,
  type Grid,
  judgeNow,
  type Next,
  nextDigit,
  paste,
  pressElsewhere,
  startAt,
  type Typist,
  type,
} from "./typistFixture.ts";

/** The length of the sequences that are tried. `EVENTS=6` tries longer ones than usual. */
const TURNS = Number(process.env.EVENTS ?? 5);

const START: Grid = { rows: ["1", "2", "3"], columns: ["A", "B"], sid: "", shown: "1" };

type Event = readonly [name: string, happen: (typist: Typist) => Next];

const plain = { shiftKey: false, ctrlKey: false, metaKey: false, altKey: false, repeat: false };
const KEYS = [
  ...["-", "Backspace", "Enter", "Tab", "Escape", "F2", "k", "PageUp", "PageDown"],
  ...["ArrowDown", "ArrowUp", "ArrowRight", "ArrowLeft"],
].map((key): Event => [key, (typist) => type(typist, { ...plain, key })]);

const toggle = (ids: readonly string[], id: string): readonly string[] =>
  ids.includes(id) ? ids.filter((each) => each !== id) : [id, ...ids];

const CHANGES: Readonly<Record<string, (grid: Grid) => Partial<Grid>>> = {
  "an answer": () => ({}),
  "a refused figure, or that of somebody else": ({ shown }) => ({
    shown: shown === "1" ? "2" : "1",
  }),
  "another row": ({ rows }) => ({ rows: toggle(rows, "0") }),
  "a row gone or back": ({ rows }) => ({ rows: toggle(rows, "1") }),
  "another page": ({ rows }) => ({ rows: rows.includes("4") ? START.rows : ["4", "5"] }),
  "rows asked for anew": ({ rows: [first = "", ...others] }) => ({
    rows: [first, ...others.map((row) => `?${row}`)],
  }),
  "a column gone or back": ({ columns }) => ({ columns: toggle(columns, "A") }),
  "what was asked for": ({ rows, coming }) => ({ rows: coming ?? rows, coming: undefined }),
  "another dashboard": ({ sid }) => ({ sid: sid ? "" : "next " }),
};

/** Other orders that the user has not requested. */
const ORDERS: typeof CHANGES = {
  "another order of rows": ({ rows }) => ({ rows: rows.toReversed() }),
  "another order of columns": ({ columns }) => ({ columns: columns.toReversed() }),
};

/** What the user requests with a click on a header or on the paging toolbar. */
const WISHES: typeof CHANGES = {
  "another order of rows asked for": ({ rows }) => ({ coming: rows.toReversed() }),
  "another page asked for": () => ({ coming: ["4", "5"] }),
  "other columns put first": ({ columns }) => ({ columns: columns.toReversed() }),
};

const EVENTS: readonly Event[] = [
  ["a digit", (typist) => type(typist, { ...plain, key: nextDigit(typist) })],
  ...KEYS,
  ["Shift+Tab", (typist) => type(typist, { ...plain, key: "Tab", shiftKey: true })],
  ["ArrowDown, held", (typist) => type(typist, { ...plain, key: "ArrowDown", repeat: true })],
  ["a pasted digit", paste],
  ["a click", (typist) => click(typist, { row: 1, column: 0 })],
  ["a click where nothing can be entered", (typist) => click(typist, { row: 2, column: 1 })],
  ["a click through a mask", (typist) => clickThroughMask(typist, { row: 2, column: 0 })],
  ["a double click", (typist) => doubleClick(typist, { row: 1, column: 0 })],
  ["a press elsewhere", pressElsewhere],
  ["the keyboard on the screen closed", closeKeyboard],
  ...Object.entries({ ...CHANGES, ...ORDERS }).map(
    ([name, change]): Event => [name, (typist) => answer(typist, change)],
  ),
  ...Object.entries(WISHES).map(
    ([name, change]): Event => [name, (typist) => askFor(typist, change)],
  ),
];

interface Reached {
  readonly typist: Typist;
  /** The events that have led to this state. */
  readonly path: string;
}

function* listNext(reached: readonly Reached[]) {
  for (const { typist, path } of reached) {
    for (const [name, happen] of EVENTS) {
      const next = happen(typist);
      const judged = typeof next === "object" ? (judgeNow(next) ?? next) : next;
      yield { next: judged, path: `${path}, ${name}` };
    }
  }
}

/** Tries all events in all orders. Returns the first events that lead to a fault. */
function search(starts: readonly Typist[]): string | undefined {
  const known = new Set<string>();
  let reached = starts.map((typist): Reached => ({ typist, path: typist.marked.join("") }));
  for (let turn = 1; turn <= TURNS; turn++) {
    const others: Reached[] = [];
    for (const { next, path } of listNext(reached)) {
      if (typeof next === "string") return `${path}: ${next}`;
      const text = next && turn < TURNS && JSON.stringify(next);
      if (!text || known.has(text)) continue;
      known.add(text);
      others.push({ typist: next, path });
    }
    reached = others;
  }
  return undefined;
}

test("whatever happens meanwhile, each digit is for the cell that was marked, or for nobody", () => {
  const starts = [
    { row: 1, column: 0 },
    { row: 1, column: 1 },
    { row: 2, column: 0 },
  ];
  expect(search(starts.map((place) => startAt(START, place)))).toBeUndefined();
});
