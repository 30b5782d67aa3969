import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { Toolbar } from "./Toolbar.tsx";
import "../../../shared/ui/design.css";

const texts = await loadTexts("english");

async function show(widthPx: number) {
  await page.viewport(widthPx, 700);
  const onPress = vi.fn();
  const items = [
    { itemId: "shareButton", icon: "shareg.svg", text: "Share", onPress },
    { itemId: "layoutSaveBtnId", text: "Save", onPress: vi.fn() },
  ];
  await render(
    <TextsProvider texts={texts}>
      <Toolbar items={items} label="Dashboard" />
    </TextsProvider>,
  );
  return onPress;
}

test("on a wide screen, the toolbar contains all buttons", async () => {
  const onPress = await show(625);
  expect(page.getByText("Menu").elements()).toEqual([]);
  await page.getByRole("button", { name: "Share" }).click();
  expect(onPress).toHaveBeenCalledOnce();
});

test("on a narrow screen, the buttons are in a menu, which closes after a tap on one of them", async () => {
  const onPress = await show(620);
  expect(page.getByRole("button", { name: "Share" }).elements()).toEqual([]);
  await page.getByText("Menu").click();
  await expect.element(page.getByText("Save")).toBeVisible();
  await page.getByRole("button", { name: "Share" }).click();
  expect(onPress).toHaveBeenCalledOnce();
  expect(page.getByRole("dialog").elements()).toEqual([]);
});
