import { expect, onTestFinished, test } from "vitest";
import { cdp, page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { startClient } from "../../../tests/startClient.ts";
import { PathTitle } from "./PathTitle.tsx";
import "../../shared/ui/design.css";
import "../../shared/ui/headers/standard-header.css";

test("a long line below the title is cut off on the screen, but not in print", async () => {
  const { app } = await startClient();
  await render(
    <header className="standard-header" style={{ inlineSize: 300 }}>
      <PathTitle
        catalogue={app.catalogue}
        title="Sales"
        detail={`Store: ${"Antwerp, ".repeat(20)}Cork`}
      />
    </header>,
  );
  const line = page.getByText("Store: Antwerp").element();
  const isWhole = () => line.scrollWidth <= line.clientWidth;
  expect(isWhole()).toBe(false);
  await cdp().send("Emulation.setEmulatedMedia", { media: "print" });
  onTestFinished(() => void cdp().send("Emulation.setEmulatedMedia", { media: "" }));
  expect(isWhole()).toBe(true);
});

test.each([
  { title: "Store Manager's Day", width: 146, textSize: "100%" },
  { title: "Own Choices of Members", width: 175, textSize: "200%" },
])("with text at $textSize, a whole title fits beside the buttons of a phone", async (given) => {
  const { innerHeight, innerWidth } = window;
  const { style } = document.documentElement;
  onTestFinished(async () => {
    style.fontSize = "";
    await page.viewport(innerWidth, innerHeight);
  });
  await page.viewport(390, 844);
  style.fontSize = given.textSize;
  const { app } = await startClient();
  await render(
    <header className="standard-header" style={{ inlineSize: given.width + 2 * 8 }}>
      <PathTitle catalogue={app.catalogue} title={given.title} />
    </header>,
  );
  await document.fonts.ready;
  const title = page.getByText(given.title).element();
  expect(title.scrollHeight).toBeLessThanOrEqual(title.clientHeight);
});
