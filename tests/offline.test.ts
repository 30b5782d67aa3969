import type { Locator, Page } from "playwright";
import { expect, onTestFinished, test } from "vitest";
import { buildClient } from "./builtClient.ts";
import { signIn } from "./signIn.ts";

const button = (page: Page, name: string): Locator =>
  page.getByRole("button", { name, exact: true }).filter({ visible: true }).first();

async function saveInNewFolder(page: Page, folder: string): Promise<void> {
  await button(page, "Save As").tap();
  await page.getByText("Offline", { exact: true }).tap();
  await button(page, "New Folder").tap();
  // Typed at once, the taps before and after would make a double tap.
  const name = page.getByRole("dialog", { name: "New Folder" }).getByRole("textbox");
  await name.pressSequentially(folder, { delay: 100 });
  await page.keyboard.press("Enter");
  await button(page, "Save").tap();
  await page.getByRole("dialog", { name: "Save As" }).waitFor({ state: "detached" });
}

/** Turns a widget to its other form, which is drawn then. */
async function turn(page: Page, title: string, to: "Grid View" | "Graph View"): Promise<void> {
  const widget = page.locator(".widget-placeholder", { hasText: title }).first();
  await widget.getByRole("button", { name: title }).first().tap();
  await button(page, to).tap();
  const content = to === "Grid View" ? ".regular-grid" : ".orvane-chart svg";
  await widget.locator(content).first().waitFor();
}

test("a dashboard that was saved opens without a line, in both forms", async () => {
  const built = await buildClient();
  onTestFinished(built.close);
  const page = await built.newPage({ viewport: { width: 1024, height: 768 } });
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  await signIn(page);
  await button(page, "Close").click();
  await button(page, "Sales Overview").tap();
  await button(page, "Close").click();
  await saveInNewFolder(page, "Cellar");
  // The page was here before the worker, and may need files that it has not loaded yet.
  await page.waitForFunction(() => navigator.serviceWorker.controller);

  await built.stopServer();
  const browser = await page.context().newCDPSession(page);
  await browser.send("Network.clearBrowserCache");
  await page.goto(built.address);
  // Without a server, the sign-in soon makes way for the choice of one, which offers the same.
  await page.locator('[data-item-id="offlineButton"]').last().tap();
  await button(page, "Cellar").waitFor();
  // Beside its name stands how old it is.
  await page.getByRole("button", { name: /^Sales Overview .*\d:\d\d$/ }).tap();
  await turn(page, "Sales and Plan by Region", "Grid View");
  await turn(page, "Sales and Plan by Region", "Graph View");
  await turn(page, "Best-Selling Products", "Graph View");
  await turn(page, "Best-Selling Products", "Grid View");
  await page.reload();
  await page.locator(".widget-placeholder", { hasText: "Best-Selling Products" }).first().waitFor();
  expect(errors).toEqual([]);

  // The worker holds the client alone, and speaks for nobody else.
  const others = ["server/mobile.ashx", "server/", "managed-settings.json", "assets/other.js"];
  const answered = await page.evaluate(
    (paths) =>
      Promise.all(
        paths.map((path) =>
          fetch(path).then(
            () => true,
            () => false,
          ),
        ),
      ),
    others,
  );
  expect(answered).toEqual(others.map(() => false));
});
