import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { hand } from "../../../../tests/hand.ts";
import { openFigures } from "./figurePageFixture.ts";

/** Somebody types figures below each other. Nothing is answered yet. */
async function type(...figures: readonly string[]) {
  const page = await openFigures({ title: "Regions with a Forecast" });
  const cells = await page.findCells();
  await hand.click(cells[0] as HTMLElement);
  for (const figure of figures) await userEvent.keyboard(`${figure}{Enter}{ArrowDown}`);
  return { ...page, read: () => cells.map((cell) => cell.textContent).slice(0, figures.length) };
}

test("a figure is on show from its entry on, and the one before again if it is refused", async () => {
  const { line, read } = await type("1234", "70");
  await expect.poll(read).toEqual(["1234", "70"]);
  await vi.waitUntil(() => {
    line.letThrough(0);
    return read()[1] === "";
  });
  expect(read()).toEqual(["1,234", ""]);
  const close = await vi.waitUntil(() => document.querySelector("[role=alertdialog] button"));
  await hand.click(close);
});

test("who turns to another window leaves no figure behind", async () => {
  const { line } = await type("11", "12");
  // The click has selected a member.
  await expect.poll(() => line.length).toBe(2);
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(() => line.length).toBe(3);
});
