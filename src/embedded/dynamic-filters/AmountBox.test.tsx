import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { AmountBox } from "./AmountBox.tsx";

function Box({ start = "12,345" }) {
  const [value, setValue] = useState(start);
  return <AmountBox label="Value" value={value} onChange={setValue} />;
}

test("the cursor stays after the typed digit when commas are added or removed", async () => {
  await render(<Box />);
  const box = page.getByRole("textbox", { name: "Value" });
  await hand.click(box);
  await hand.press("Home", "ArrowRight");
  await hand.type("99x");
  await expect.element(box).toHaveValue("1,992,345");
  await hand.type("0");
  await expect.element(box).toHaveValue("19,902,345");
});

test("the first click selects the number, so that typing replaces it", async () => {
  await render(<Box start="1" />);
  const box = page.getByRole("textbox", { name: "Value" });
  await hand.click(box);
  await hand.type("500");
  await expect.element(box).toHaveValue("500");
  await hand.click(box);
  await hand.press("End");
  await hand.type("0");
  await expect.element(box).toHaveValue("5,000");
});

test("a number with unusual separators stays as typed, and is marked as invalid", async () => {
  await render(<Box />);
  const box = page.getByRole("textbox", { name: "Value" });
  await hand.click(box);
  await userEvent.keyboard("{Control>}a{/Control}37,5");
  await expect.element(box).toHaveValue("37,5");
  await expect.element(box).toBeInvalid();
  await hand.press("Backspace", "Backspace");
  await hand.type(".5");
  await expect.element(box).toHaveValue("37.5");
  await expect.element(box).toBeValid();
  await userEvent.keyboard("{Control>}a{/Control}1.234.567");
  await expect.element(box).toHaveValue("1.234.567");
  await expect.element(box).toBeInvalid();
});

test("Backspace and Delete remove the digit next to a comma", async () => {
  await render(<Box />);
  const box = page.getByRole("textbox", { name: "Value" });
  await hand.click(box);
  await userEvent.keyboard("{End}{ArrowLeft}{ArrowLeft}{ArrowLeft}{Backspace}");
  await expect.element(box).toHaveValue("1,345");
  await hand.press("Home", "ArrowRight", "Delete");
  await expect.element(box).toHaveValue("145");
  // A minus between digits is ignored, and the cursor stays where it was.
  await hand.type("-7");
  await expect.element(box).toHaveValue("1,745");
});

test("the first digit can be replaced if a zero follows", async () => {
  await render(<Box start="10,500" />);
  const box = page.getByRole("textbox", { name: "Value" });
  await hand.click(box);
  await hand.press("Home", "Delete");
  await expect.element(box).toBeValid();
  await hand.type("2");
  await expect.element(box).toHaveValue("20,500");
});

test("the decimal key of the number pad always types a decimal point", async () => {
  await render(<Box start="" />);
  const box = page.getByRole("textbox", { name: "Value" });
  await hand.click(box);
  await hand.type("1");
  const key = { key: ",", code: "NumpadDecimal", bubbles: true, cancelable: true };
  expect(box.element().dispatchEvent(new KeyboardEvent("keydown", key))).toBe(false);
  await hand.type("125");
  await expect.element(box).toHaveValue("1.125");
});

test("on a page with a decimal comma, points separate the thousands", async () => {
  vi.stubGlobal("RESOURCES", { NUMBER_DECIMAL_SEPARATOR: "," });
  await render(<Box start="12.345" />);
  const box = page.getByRole("textbox", { name: "Value" });
  await hand.click(box);
  await userEvent.keyboard("{Home}{ArrowRight}99{End},5");
  await expect.element(box).toHaveValue("1.992.345,5");
  await userEvent.keyboard("{Control>}a{/Control}0.125");
  await expect.element(box).toBeInvalid();
  vi.unstubAllGlobals();
});

test.each([
  [[["12"], ["500"]], "12\t500"],
  [[["123", "456"]], "123\t456"],
  [[["1.2K"]], "1.2K"],
])(
  "pasted cells that are not a number stay as they are, and are marked as invalid: %j",
  async (cells, expected) => {
    await render(<Box start="" />);
    const box = page.getByRole("textbox", { name: "Value" });
    await hand.click(box);
    await hand.paste(cells);
    await expect.element(box).toBeInvalid();
    await expect.element(box).toHaveValue(expected);
  },
);
