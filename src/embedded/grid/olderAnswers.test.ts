import { afterEach, expect, test, vi } from "vitest";
import { startGrid, startGridPage } from "./gridFixture.ts";
import { selectMember } from "./members/selectMember.ts";

const GRIDS = ["Regions with a Forecast", "Customers in Pages", "Customers without End"];
const WAIT = { timeout: 10_000, interval: 5 };

afterEach(() => vi.unstubAllGlobals());

/** A grid in which figures are entered. What is asked and answered is on its way until it is let through. */
async function start(title: string) {
  const { grid } = await startGridPage("Grids on Large Screens", title);
  const onTheWay = new Map<string, () => void>();
  const wait = (name: string) => new Promise<void>((resolve) => onTheWay.set(name, resolve));
  const { fetch } = globalThis;
  vi.stubGlobal("fetch", async (address: string, init: RequestInit) => {
    const { value = "selection" } = JSON.parse(String(init.body));
    await wait(`${value} there`);
    const answer = await fetch(address, init);
    await wait(`${value} back`);
    return answer;
  });
  const { getDataHandlerData } = grid.host;
  vi.spyOn(grid.host, "getDataHandlerData").mockImplementation(async (request) => {
    const answer = await getDataHandlerData(request);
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
  return {
    grid,
    find,
    letThrough,
    /** Each row gets the figure of its place. */
    enter(row: number) {
      const line = grid.rows.lines[row];
      const column = grid.columns.shown.find(({ def }) => def.colId === "own_figure");
      if (!line || !column) throw new Error("There is no such cell.");
      grid.actions.onEdited({ line, def: column.def, isTotal: false }, row);
    },
    /** The server has the figure, and its answer is on its way. */
    async reach(row: number) {
      await letThrough(`${row} there`);
      await find(`${row} back`);
    },
    /** The first figures once nothing is on its way any more. */
    async readAtRest(count: number) {
      await vi.waitFor(() => {
        for (const name of onTheWay.keys()) void letThrough(name);
        expect(grid.isResting && !grid.sentFigures.isWaiting).toBe(true);
      }, WAIT);
      return grid.rows.lines.slice(0, count).map(({ row }) => row?.own_figure);
    },
  };
}

test.each(GRIDS)("figures stay that reached the server in another order: %s", async (title) => {
  const { enter, letThrough, reach, readAtRest } = await start(title);
  for (const row of [0, 1]) enter(row);
  for (const row of [1, 0]) await reach(row);
  for (const row of [0, 1]) await letThrough(`${row} back`);
  expect(await readAtRest(2)).toEqual(["0", "1"]);
});

test.each(GRIDS)("figures stay that are entered while the grid is sorted: %s", async (title) => {
  const { grid, enter, find, letThrough, reach, readAtRest } = await start(title);
  void grid.source.sort({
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
    await vi.waitFor(() => expect(grid.sentFigures.isWaiting).toBe(false), WAIT);
    await letThrough("rows back");
  }
  expect(await readAtRest(4)).toEqual(["0", "1", "2", "3"]);
});

test.each(GRIDS)("totals stay that come back while a member is selected: %s", async (title) => {
  const { grid, find, letThrough } = await start(title);
  const hide = (isHidden: boolean) =>
    Promise.all([grid.hide("hideGridTotals", isHidden), letThrough("rows back")]);
  await hide(true);
  const [line] = grid.rows.lines;
  const [column] = grid.columns.shown;
  if (!line || !column) throw new Error("There is no such cell.");
  const selecting = selectMember(grid, { line, def: column.def, isTotal: false });
  await letThrough("selection there");
  await find("selection back");
  await hide(false);
  await letThrough("selection back");
  await selecting;
  expect(grid.listTotals("").map(({ rowId }) => rowId)).toContain("total");
});

test("a page that shows news all the time does not have its grid ask without end", async () => {
  const { grid, apply, sent } = await startGrid("Grids on Large Screens", "Customers without End");
  const { getDataHandlerData } = grid.host;
  vi.spyOn(grid.host, "getDataHandlerData").mockImplementation(async (request) => {
    const answer = await getDataHandlerData(request);
    if (sent.length < 50) apply(answer);
    return answer;
  });
  void grid.hide("hideGridTotals", true);
  await vi.waitFor(() => expect(grid.isResting).toBe(true), WAIT);
  expect(sent.length).toBeLessThan(10);
});
