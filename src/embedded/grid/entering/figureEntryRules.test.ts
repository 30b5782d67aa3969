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
  type SimulatedUser,
  startAt,
  type,
} from "./simulatedUserFixture.ts";

/** The number of events in each sequence. `EVENTS=6` tries longer sequences than usual. */
const TURNS = Number(process.env.EVENTS ?? 5);

const START: Grid = { rows: ["1", "2", "3"], columns: ["A", "B"], sid: "", shown: "1" };

type Event = readonly [name: string, happen: (user: SimulatedUser) => Next];

const plain = { shiftKey: false, ctrlKey: false, metaKey: false, altKey: false, repeat: false };
const KEYS = [
  ...["-", "Backspace", "Enter", "Tab", "Escape", "F2", "k", "PageUp", "PageDown"],
  ...["ArrowDown", "ArrowUp", "ArrowRight", "ArrowLeft"],
].map((key): Event => [key, (user) => type(user, { ...plain, key })]);

const toggle = (ids: readonly string[], id: string): readonly string[] =>
  ids.includes(id) ? ids.filter((each) => each !== id) : [id, ...ids];

const CHANGES: Readonly<Record<string, (grid: Grid) => Partial<Grid>>> = {
  "an answer": () => ({}),
  "a refused figure, or one from another user": ({ shown }) => ({
    shown: shown === "1" ? "2" : "1",
  }),
  "another row": ({ rows }) => ({ rows: toggle(rows, "0") }),
  "a row removed or added again": ({ rows }) => ({ rows: toggle(rows, "1") }),
  "another page": ({ rows }) => ({ rows: rows.includes("4") ? START.rows : ["4", "5"] }),
  "the other rows loading again": ({ rows: [first = "", ...others] }) => ({
    rows: [first, ...others.map((row) => `?${row}`)],
  }),
  "a column removed or added again": ({ columns }) => ({ columns: toggle(columns, "A") }),
  "the requested rows": ({ rows, coming }) => ({ rows: coming ?? rows, coming: undefined }),
  "another dashboard": ({ sid }) => ({ sid: sid ? "" : "next " }),
};

/** Changes of the order that the user has not requested. */
const ORDERS: typeof CHANGES = {
  "another order of rows": ({ rows }) => ({ rows: rows.toReversed() }),
  "another order of columns": ({ columns }) => ({ columns: columns.toReversed() }),
};

/** What the user requests with a click on a header or on the paging toolbar. */
const WISHES: typeof CHANGES = {
  "another order of rows requested": ({ rows }) => ({ coming: rows.toReversed() }),
  "another page requested": () => ({ coming: ["4", "5"] }),
  "another order of columns requested": ({ columns }) => ({ columns: columns.toReversed() }),
};

const EVENTS: readonly Event[] = [
  ["a digit", (user) => type(user, { ...plain, key: nextDigit(user) })],
  ...KEYS,
  ["Shift+Tab", (user) => type(user, { ...plain, key: "Tab", shiftKey: true })],
  ["ArrowDown, held", (user) => type(user, { ...plain, key: "ArrowDown", repeat: true })],
  ["a pasted digit", paste],
  ["a click", (user) => click(user, { row: 1, column: 0 })],
  ["a click where nothing can be entered", (user) => click(user, { row: 2, column: 1 })],
  ["a click through a mask", (user) => clickThroughMask(user, { row: 2, column: 0 })],
  ["a double click", (user) => doubleClick(user, { row: 1, column: 0 })],
  ["a click outside of the grid", pressElsewhere],
  ["the on-screen keyboard closed", closeKeyboard],
  ...Object.entries({ ...CHANGES, ...ORDERS }).map(
    ([name, change]): Event => [name, (user) => answer(user, change)],
  ),
  ...Object.entries(WISHES).map(([name, change]): Event => [name, (user) => askFor(user, change)]),
];

interface Reached {
  readonly typist: SimulatedUser;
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
function search(starts: readonly SimulatedUser[]): string | undefined {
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

test("in all sequences of events, each digit is saved in the cell that was marked, or in none", () => {
  const starts = [
    { row: 1, column: 0 },
    { row: 1, column: 1 },
    { row: 2, column: 0 },
  ];
  expect(search(starts.map((place) => startAt(START, place)))).toBeUndefined();
});
