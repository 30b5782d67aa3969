import { afterEach, describe, expect, test, vi } from "vitest";
import { type JsonObject, toObject, toObjects } from "../../shared/core/json.ts";
import { startGrid, startGridPage } from "./gridFixture.ts";
import { selectMember } from "./members/selectMember.ts";

/** The title of a grid, and that of another grid with the same figures, if there is one. */
const GRIDS = [
  ["Regions with a Forecast", ""],
  ["Customers in Pages", "Customers without End"],
  ["Customers without End", "Customers in Pages"],
] as const;
/** The server saves this figure, but its answer is lost. */
const LOST = 404;
const WAIT = { timeout: 10_000, interval: 5 };

afterEach(() => vi.unstubAllGlobals());

/**
 * Starts a grid in which figures can be entered. Requests and answers wait until the test calls `letThrough`.
 */
async function start(title: string, titleOfOther = "") {
  const started = await startGridPage("Grids on Large Screens", title);
  const { grid, addGrid } = started;
  const { grid: other, end } = titleOfOther ? addGrid(titleOfOther) : started;
  /** The members that both grids contain. */
  const members = grid.rows.lines.map(({ key }) => key).filter((key) => other.findLine(key));
  const onTheWay = new Map<string, () => void>();
  const wait = (name: string) => new Promise<void>((resolve) => onTheWay.set(name, resolve));
  const { fetch } = globalThis;
  vi.stubGlobal("fetch", async (address: string, init: RequestInit) => {
    const { value = "selection" } = JSON.parse(String(init.body));
    await wait(`${value} there`);
    const answer = await fetch(address, init);
    await wait(`${value} back`);
    if (value === LOST) throw new TypeError("Failed to fetch");
    return answer;
  });
  const { sendRequest } = other.host;
  vi.spyOn(other.host, "sendRequest").mockImplementation(async (request) => {
    const answer = await sendRequest(request);
    await wait("rows back");
    return answer;
  });
  const find = (name: string) =>
    vi.waitFor(() => {
      const resolve = onTheWay.get(name);
      if (!resolve) throw new Error(`${name} is not on its way.`);
      return resolve;
    }, WAIT);
  const letThrough = async (name: string) => {
    (await find(name))();
    onTheWay.delete(name);
  };
  /** Waits until the server has saved the figure. Its answer still waits. */
  const reach = async (value: number) => {
    await letThrough(`${value} there`);
    await find(`${value} back`);
  };
  const isSettled = () => !grid.sentFigures.hasPendingFigures;
  return {
    grid,
    /** Another grid of the same page. Without `titleOfOther`, this is the same grid. */
    other,
    hideOther: end,
    find,
    letThrough,
    reach,
    /** Enters a figure for a member. By default, the figure is the number of its row. */
    enter(row: number, value = row, into = grid) {
      const line = into.findLine(String(members[row]));
      const column = into.columns.shownColumns.find(({ def }) => def.colId === "own_figure");
      if (!line || !column) throw new Error("There is no such cell.");
      void into.sentFigures.save({ line, def: column.def, isTotal: false }, value);
    },
    /**
     * The figures reach the server in reverse order, and the answers arrive in reverse order, too. So the
     * answer that contains the fewest figures arrives last.
     */
    async overtake() {
      while (!isSettled()) {
        await new Promise((resolve) => setTimeout(resolve));
        const sent = [...onTheWay.keys()]
          .filter((name) => name.endsWith("there"))
          .map(Number.parseFloat);
        for (const value of sent.toReversed()) await reach(value);
        for (const value of sent) await letThrough(`${value} back`);
      }
    },
    isSettled: () => vi.waitFor(() => expect(isSettled()).toBe(true), WAIT),
    /** Waits until everything has loaded. Returns the figures of the first members in both grids. */
    async readAtRest(count: number) {
      await vi.waitFor(() => {
        for (const name of onTheWay.keys()) void letThrough(name);
        expect(grid.isIdle && other.isIdle && isSettled()).toBe(true);
      }, WAIT);
      const read = (each: typeof grid) => (key: string) => each.findLine(key)?.row?.own_figure;
      return [grid, other].map((each) => members.slice(0, count).map(read(each)));
    },
  };
}

describe.each(GRIDS)('entering figures in "%s"', (title, titleOfOther) => {
  test.each<[string, readonly [row: number, value: number, isInOther?: true][], readonly string[]]>(
    [
      [
        "figures that reach the server in another order are all shown",
        [
          [0, 1],
          [1, 2],
        ],
        ["1", "2"],
      ],
      [
        "figures that are entered in two grids are shown in both",
        [
          [0, 1],
          [1, 2, true],
        ],
        ["1", "2"],
      ],
      [
        "the last figure for a member replaces the earlier ones",
        [
          [0, 1],
          [0, 2, true],
          [1, 3],
        ],
        ["2", "3"],
      ],
      [
        "a refused figure doesn't affect the earlier ones",
        [
          [0, 1],
          [1, 2],
          [2, -1],
        ],
        ["1", "2", ""],
      ],
      ["a figure whose answer is lost is shown", [[0, LOST]], ["404"]],
    ],
  )("%s", async (_, figures, expected) => {
    const { grid, other, enter, overtake, readAtRest } = await start(title, titleOfOther);
    for (const [row, value, isInOther] of figures) enter(row, value, isInOther ? other : grid);
    await overtake();
    expect(await readAtRest(expected.length)).toEqual([expected, expected]);
  });

  test("figures that are entered while the grid is being sorted are shown", async () => {
    const page = await start(title, titleOfOther);
    const { other, enter, find, isSettled, letThrough, reach, readAtRest } = page;
    void other.rowLoader.sort({
      colId: "this_1",
      direction: "desc",
      isHostCode: false,
      isUserSet: true,
    });
    for (const row of [0, 1, 2, 3]) {
      await find("rows back");
      enter(row);
      await reach(row);
      await letThrough(`${row} back`);
      await isSettled();
      await letThrough("rows back");
    }
    const expected = ["0", "1", "2", "3"];
    expect(await readAtRest(4)).toEqual([expected, expected]);
  });
});

test("a hidden grid has the entered figures when it is shown again", async () => {
  const [, titles] = GRIDS;
  const { other, hideOther, enter, overtake, readAtRest } = await start(...titles);
  hideOther();
  for (const row of [0, 1]) enter(row);
  await overtake();
  other.mount();
  expect((await readAtRest(2))[1]).toEqual(["0", "1"]);
});

test("if the user turns the page while a figure is being saved, the answer doesn't turn it back", async () => {
  const { grid, enter, isSettled, letThrough, reach } = await start("Customers in Pages");
  enter(0);
  await reach(0);
  await Promise.all([grid.rowLoader.loadPage(2), letThrough("rows back")]);
  await letThrough("0 back");
  await isSettled();
  expect(grid.state.gridData.pageData?.currentPage).toBe(2);
});

test("if a figure is answered while other rows are loading, no row appears twice", async () => {
  const { grid, enter, find, isSettled, letThrough } = await start("Customers without End");
  const { fetch } = globalThis;
  // Simulates a server that sends only what a figure has changed.
  vi.stubGlobal("fetch", async (...args: Parameters<typeof fetch>) => {
    const { widgets }: JsonObject = await (await fetch(...args)).json();
    const bare = toObjects(widgets).map(({ id, swapGrid }) => {
      return { id, swapGrid: { paging: toObject(swapGrid).paging } };
    });
    return Response.json({ widgets: bare });
  });
  grid.rows.setVisibleRange(60, 70);
  await find("rows back");
  enter(0);
  await letThrough("0 there");
  await letThrough("0 back");
  await isSettled();
  expect(grid.rows.lines.filter(({ key }) => key === grid.rows.lines[0]?.key)).toHaveLength(1);
});

test("a figure without an answer doesn't block the next one", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { enter, find } = await start("Regions with a Forecast");
  for (const row of [0, 1]) enter(row);
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await find("1 there");
});

test("a figure is shown even if its answer takes a minute", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { enter, letThrough, readAtRest } = await start("Regions with a Forecast");
  for (const row of [0, 1]) enter(row, row + 1);
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await letThrough("2 there");
  await letThrough("2 back");
  // The grid was loaded again, but the server doesn't have the late figure yet.
  await letThrough("rows back");
  expect(await readAtRest(2)).toEqual([
    ["1", "2"],
    ["1", "2"],
  ]);
});

test("a member stays selected when the answer to an earlier figure arrives", async () => {
  const { grid, enter, isSettled, letThrough, reach } = await start("Regions with a Forecast");
  const [line] = grid.rows.lines;
  const [column] = grid.columns.shownColumns;
  if (!line || !column) throw new Error("There is no such cell.");
  enter(0);
  await reach(0);
  const selecting = selectMember(grid, { line, def: column.def, isTotal: false });
  await letThrough("selection there");
  await letThrough("selection back");
  await selecting;
  await letThrough("0 back");
  await isSettled();
  expect(grid.selection.selectedLine?.key).toBe(line.key);
});

test.each(GRIDS)(
  "totals that the user shows while a selection is being saved stay visible: %s",
  async (title) => {
    const { grid, find, letThrough } = await start(title);
    const hide = (isHidden: boolean) =>
      Promise.all([grid.setTotalsHidden("hideGridTotals", isHidden), letThrough("rows back")]);
    await hide(true);
    const [line] = grid.rows.lines;
    const [column] = grid.columns.shownColumns;
    if (!line || !column) throw new Error("There is no such cell.");
    const selecting = selectMember(grid, { line, def: column.def, isTotal: false });
    await letThrough("selection there");
    await find("selection back");
    await hide(false);
    await letThrough("selection back");
    await selecting;
    expect(grid.listTotals().map(({ rowId }) => rowId)).toContain("total");
  },
);

test("if the page changes the grid all the time, the grid stops repeating its request", async () => {
  const { grid, apply, sent } = await startGrid("Grids on Large Screens", "Customers without End");
  const { sendRequest } = grid.host;
  vi.spyOn(grid.host, "sendRequest").mockImplementation(async (request) => {
    const answer = await sendRequest(request);
    if (sent.length < 50) apply(answer);
    return answer;
  });
  void grid.setTotalsHidden("hideGridTotals", true);
  await vi.waitFor(() => expect(grid.isIdle).toBe(true), WAIT);
  expect(sent.length).toBeLessThan(10);
});
