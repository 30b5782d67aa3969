import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { hand } from "../../../../tests/hand.ts";
import { openFigures } from "./figurePageFixture.ts";

test("whoever types on while a message comes and goes writes the figure in its order", async () => {
  const { findCells } = await openFigures({ title: "Regions with a Forecast" });
  const [cell] = await findCells();
  await hand.click(cell as Element);
  await userEvent.keyboard("31");
  MessageBox.error("The month is closed.");
  await expect.element(page.getByRole("alertdialog")).toBeVisible();
  await userEvent.keyboard("6");
  // A keypad in another country writes another decimal sign.
  const keypad = { code: "NumpadDecimal", key: ",", bubbles: true, cancelable: true };
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", keypad));
  await userEvent.keyboard("5{Escape}");
  await expect.element(page.getByRole("alertdialog")).not.toBeInTheDocument();
  await userEvent.keyboard("2");
  const field = page.getByRole("textbox", { name: "Forecast" }).element() as HTMLInputElement;
  const { value } = field;
  // An open figure keeps the browser from leaving the page.
  await userEvent.keyboard("{Escape}");
  expect(value).toBe("316.52");
});

test("a figure that nobody can read looks wrong, also to who sees no red", async () => {
  const { findCells } = await openFigures({ title: "Regions with a Forecast" });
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
