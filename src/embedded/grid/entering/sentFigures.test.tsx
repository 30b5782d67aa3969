import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { hand } from "../../../../tests/hand.ts";
import { openFigureGrid } from "./figurePageFixture.ts";

/** Types figures, starting in the first cell. The server has not answered any request yet. */
async function type(keys: string) {
  const grid = await openFigureGrid({ title: "Regions with a Forecast" });
  const cells = await grid.findCells();
  await hand.click(cells[0] as HTMLElement);
  await userEvent.keyboard(keys);
  return { ...grid, read: () => cells.map((cell) => cell.textContent).slice(0, 2) };
}

test("a figure is visible at once, and if the server refuses it, the previous one returns", async () => {
  const { line, read } = await type("1234{ArrowDown}70{Enter}");
  await expect.poll(read).toEqual(["1234", "70"]);
  const letThrough = () => {
    line.release(0);
    return read();
  };
  await expect.poll(letThrough).toEqual(["1,234", ""]);
  await hand.click(page.getByRole("alertdialog").getByRole("button"));
});

/** Returns all texts that the cell shows until everything is answered. */
async function listShown(
  cell: Element | undefined,
  grid: Awaited<ReturnType<typeof openFigureGrid>>,
) {
  const seen = new Set<string | null>();
  const look = () => {
    seen.add(cell?.textContent ?? "");
    grid.line.release(0);
    return grid.isIdle;
  };
  await expect.poll(look).toBe(true);
  return [...seen];
}

test("a figure stays visible if its answer contains only other rows", async () => {
  const grid = await openFigureGrid({ title: "Customers without End" });
  const { line, scroller } = grid;
  // The grid loads the rows below the visible ones last. The answer to a figure contains only the rows that
  // were loaded last.
  scroller.scrollTo({ top: 24 * 138 });
  await expect.poll(() => line.length).toBe(1);
  await listShown(undefined, grid);
  const [cell] = await grid.findCells();
  await hand.click(cell as HTMLElement);
  await userEvent.keyboard("1234{Enter}");
  expect(await listShown(cell, grid)).toEqual(["1234", "1,234"]);
});

test("a figure stays visible if the user checks a member before the server answers", async () => {
  const grid = await openFigureGrid({ title: "Regions with a Forecast" });
  const { line, element } = grid;
  const [cell] = await grid.findCells();
  await hand.click(cell as HTMLElement);
  // The click on the cell also sends a request, which selects the member.
  await expect.poll(() => line.length).toBe(1);
  await userEvent.keyboard("1234{Enter}");
  await hand.click(element.querySelector(".grid-checkbox-input") as Element);
  await expect.poll(() => line.length).toBe(3);
  line.release(0);
  const bringOthers = () => {
    line.release(1);
    return grid.isGridIdle;
  };
  await expect.poll(bringOthers).toBe(true);
  // The total of the checked members has appeared, and the rows were drawn again.
  const [drawn] = await grid.findCells();
  expect(await listShown(drawn, grid)).toEqual(["1234", "1,234"]);
});

test.each<[string, string, readonly number[], (element: Element) => unknown]>([
  [
    "the user switches to another window",
    "11{ArrowDown}12{Enter}",
    [11, 12],
    () => document.dispatchEvent(new Event("visibilitychange")),
  ],
  // The host page may now request other dates.
  [
    "the user clicks outside of the grid",
    "11{ArrowDown}12",
    [11, 12],
    () => hand.click(document.body),
  ],
  [
    "the user corrects a figure and closes the page",
    "57{Enter}60{Enter}75",
    [57, 75],
    () => dispatchEvent(new PageTransitionEvent("pagehide")),
  ],
  [
    "the user closes the page, which has just removed the grid",
    "57{ArrowDown}75",
    [57, 75],
    async (element) => {
      EmbeddedViews.unmount(element);
      await expect.poll(() => element.childElementCount).toBe(0);
      await new Promise((resolve) => setTimeout(resolve));
      dispatchEvent(new PageTransitionEvent("pagehide"));
    },
  ],
])("all entered figures are sent at once when %s", async (_, keys, figures, leave) => {
  const { line, element } = await type(keys);
  await leave(element);
  // Don't wait, because the page may be gone by now.
  expect(line.sent).toEqual(figures);
});
