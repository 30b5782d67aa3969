import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { AmountBox } from "./AmountBox.tsx";

function Box({ start = "12,345" }) {
  const [value, setValue] = useState(start);
  return <AmountBox label="Value" value={value} onChange={setValue} />;
}

test("the cursor stays where one types, whatever commas come and go", async () => {
  await render(<Box />);
  const box = page.getByRole("textbox", { name: "Value" });
  await box.click();
  await userEvent.keyboard("{Home}{ArrowRight}99x");
  await expect.element(box).toHaveValue("1,992,345");
  await userEvent.keyboard("0");
  await expect.element(box).toHaveValue("19,902,345");
});

test("what is parted in another way stays, and is marked", async () => {
  await render(<Box />);
  const box = page.getByRole("textbox", { name: "Value" });
  await box.click();
  await userEvent.keyboard("{Control>}a{/Control}37,5");
  await expect.element(box).toHaveValue("37,5");
  await expect.element(box).toBeInvalid();
  await userEvent.keyboard("{Backspace}{Backspace}.5");
  await expect.element(box).toHaveValue("37.5");
  await expect.element(box).toBeValid();
  await userEvent.keyboard("{Control>}a{/Control}1.234.567");
  await expect.element(box).toHaveValue("1.234.567");
  await expect.element(box).toBeInvalid();
});

test("commas are in the way of no key", async () => {
  await render(<Box />);
  const box = page.getByRole("textbox", { name: "Value" });
  await box.click();
  await userEvent.keyboard("{End}{ArrowLeft}{ArrowLeft}{ArrowLeft}{Backspace}");
  await expect.element(box).toHaveValue("1,345");
  await userEvent.keyboard("{Home}{ArrowRight}{Delete}");
  await expect.element(box).toHaveValue("145");
  // A second sign is none, and leaves the cursor where it was.
  await userEvent.keyboard("-7");
  await expect.element(box).toHaveValue("1,745");
});

test("the first digit can be replaced where a zero follows", async () => {
  await render(<Box start="10,500" />);
  const box = page.getByRole("textbox", { name: "Value" });
  await box.click();
  await userEvent.keyboard("{Home}{Delete}");
  await expect.element(box).toBeValid();
  await userEvent.keyboard("2");
  await expect.element(box).toHaveValue("20,500");
});

test("the point of the keypad parts decimals, whatever the keyboard writes with it", async () => {
  await render(<Box start="" />);
  const box = page.getByRole("textbox", { name: "Value" });
  await box.click();
  await userEvent.keyboard("1");
  const key = { key: ",", code: "NumpadDecimal", bubbles: true, cancelable: true };
  expect(box.element().dispatchEvent(new KeyboardEvent("keydown", key))).toBe(false);
  await userEvent.keyboard("125");
  await expect.element(box).toHaveValue("1.125");
});

test("a page with a decimal comma parts thousands by points", async () => {
  vi.stubGlobal("RESOURCES", { NUMBER_DECIMAL_SEPARATOR: "," });
  await render(<Box start="12.345" />);
  const box = page.getByRole("textbox", { name: "Value" });
  await box.click();
  await userEvent.keyboard("{Home}{ArrowRight}99{End},5");
  await expect.element(box).toHaveValue("1.992.345,5");
  await userEvent.keyboard("{Control>}a{/Control}0.125");
  await expect.element(box).toBeInvalid();
  vi.unstubAllGlobals();
});

test.each(["12\r\n500\r\n", "123\t456", "1.2K"])(
  "what is pasted and can't be told stays, and is marked: %j",
  async (copied) => {
    await render(<Box start="" />);
    const box = page.getByRole("textbox", { name: "Value" });
    await box.click();
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", copied);
    const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    // The browser would put this in itself, had it sent the event.
    if (box.element().dispatchEvent(paste)) document.execCommand("insertText", false, copied);
    await expect.element(box).toBeInvalid();
    expect((box.element() as HTMLInputElement).value).toBe(copied.trim().replace("\r\n", "\t"));
  },
);
