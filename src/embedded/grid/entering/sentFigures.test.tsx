import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { hand } from "../../../../tests/hand.ts";
import { openFigures } from "./figurePageFixture.ts";

/** Somebody types figures below each other. Nothing is answered yet. */
async function type(...figures: readonly string[]) {
  const grid = await openFigures({ title: "Regions with a Forecast" });
  const cells = await grid.findCells();
  await hand.click(cells[0] as HTMLElement);
  for (const figure of figures) await userEvent.keyboard(`${figure}{Enter}{ArrowDown}`);
  return { ...grid, read: () => cells.map((cell) => cell.textContent).slice(0, figures.length) };
}

test("a figure is on show from its entry on, and the one before again if it is refused", async () => {
  const { line, read } = await type("1234", "70");
  await expect.poll(read).toEqual(["1234", "70"]);
  const letThrough = () => {
    line.letThrough(0);
    return read();
  };
  await expect.poll(letThrough).toEqual(["1,234", ""]);
  await hand.click(page.getByRole("alertdialog").getByRole("button"));
});

test("who turns to another window leaves no figure behind", async () => {
  const { line } = await type("11", "12");
  // The click has selected a member.
  await expect.poll(() => line.length).toBe(2);
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(() => line.length).toBe(3);
});
