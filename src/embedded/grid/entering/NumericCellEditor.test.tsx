import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { hand } from "../../../../tests/hand.ts";
import { openFigureGrid } from "./figurePageFixture.ts";

test("digits that are typed while a message opens and closes stay in the right order", async () => {
  const { findCells } = await openFigureGrid({ title: "Regions with a Forecast" });
  const [cell] = await findCells();
  await hand.click(cell as Element);
  await userEvent.keyboard("31");
  MessageBox.error("The month is closed.");
  await expect.element(page.getByRole("alertdialog")).toBeVisible();
  await userEvent.keyboard("6");
  // In some countries, the decimal key of the number pad writes a comma.
  const keypad = { code: "NumpadDecimal", key: ",", bubbles: true, cancelable: true };
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", keypad));
  await userEvent.keyboard("5{Escape}");
  await expect.element(page.getByRole("alertdialog")).not.toBeInTheDocument();
  await userEvent.keyboard("2");
  const field = page.getByRole("textbox", { name: "Forecast" }).element() as HTMLInputElement;
  const { value } = field;
  // Close the figure, because the browser would ask the user before it leaves the page.
  await userEvent.keyboard("{Escape}");
  expect(value).toBe("316.52");
});

test("an invalid figure is underlined, so that users who can't see red notice it, too", async () => {
  const { findCells } = await openFigureGrid({ title: "Regions with a Forecast" });
  const [cell] = await findCells();
  await hand.click(cell as Element);
  await userEvent.keyboard("3-1");
  const field = page.getByRole("textbox", { name: "Forecast" });
  const lineBelow = () => getComputedStyle(field.element()).textDecorationLine;
  expect(lineBelow()).toBe("none");
  await userEvent.keyboard("{Enter}");
  await expect.poll(lineBelow).toBe("underline");
  await userEvent.keyboard("{Escape}");
});

test("the rows are not redrawn when the user types further digits of a figure", async () => {
  const { findCells, element } = await openFigureGrid({ title: "Regions with a Forecast" });
  const [cell] = await findCells();
  await hand.click(cell as Element);
  let drawn = 0;
  const count = new MutationObserver(() => {
    drawn += 1;
  });
  const rows = element.querySelector(".widgetgrid-rows") as Element;
  count.observe(rows, { subtree: true, childList: true, attributes: true });
  await userEvent.keyboard("1");
  const countSince = () => {
    const before = drawn;
    drawn = 0;
    return before;
  };
  // Shortly after the first digit, the rows are put in order for screen readers. Wait for that.
  await expect.poll(countSince, { interval: 300 }).toBe(0);
  await userEvent.keyboard("234");
  expect(drawn).toBe(0);
});
