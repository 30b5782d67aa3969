import type { Locator, Page } from "playwright";
import { expect, onTestFinished, test } from "vitest";
import { serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { signIn } from "./signIn.ts";

const button = (page: Page, name: string): Locator =>
  page.getByRole("button", { name, exact: true }).filter({ visible: true }).first();

async function saveInNewFolder(page: Page, folder: string): Promise<void> {
  const hand = handOn(page);
  await hand.tap(button(page, "Save As"));
  await hand.tap(page.getByText("Offline", { exact: true }));
  await hand.tap(button(page, "New Folder"));
  const name = page.getByRole("dialog", { name: "New Folder" }).getByRole("textbox");
  await hand.fill(name, folder);
  await hand.press("Enter");
  await hand.tap(button(page, "Save"));
  await page.getByRole("dialog", { name: "Save As" }).waitFor({ state: "detached" });
}

/** Shows a widget as a grid or as a chart, and waits until it is drawn. */
async function switchView(
  page: Page,
  title: string,
  to: "Grid View" | "Graph View",
): Promise<void> {
  const widget = page.locator(".widget-placeholder", { hasText: title }).first();
  await handOn(page).tap(widget.getByRole("button", { name: title }).first());
  await handOn(page).tap(button(page, to));
  const content = to === "Grid View" ? ".regular-grid" : ".orvane-chart svg";
  await widget.locator(content).first().waitFor();
}

test("a dashboard that was saved on the device opens without a connection, with its charts and grids", async () => {
  const built = await serveBuiltClient();
  onTestFinished(built.close);
  const page = await built.newPage({ viewport: { width: 1024, height: 768 } });
  const hand = handOn(page);
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  await signIn(page);
  await hand.tap(button(page, "Close"));
  await hand.tap(button(page, "Sales Overview"));
  await hand.tap(button(page, "Close"));
  await saveInNewFolder(page, "Cellar");
  // The page was loaded before there was a service worker, and may still need other files. Only the service
  // worker can provide them without a server.
  await page.waitForFunction(() => navigator.serviceWorker.controller);

  await built.stopServer();
  const browser = await page.context().newCDPSession(page);
  await browser.send("Network.clearBrowserCache");
  await page.goto(built.address);
  // Without a server, the page for the server's address soon replaces the sign-in page. Both have an
  // "Offline" button.
  await hand.tap(page.locator('[data-item-id="offlineButton"]').last());
  await button(page, "Cellar").waitFor();
  // The button also contains the time at which the copy was saved.
  await hand.tap(page.getByRole("button", { name: /^Sales Overview .*\d:\d\d$/ }));
  await switchView(page, "Sales and Plan by Region", "Grid View");
  await switchView(page, "Sales and Plan by Region", "Graph View");
  await switchView(page, "Best-Selling Products", "Graph View");
  await switchView(page, "Best-Selling Products", "Grid View");
  await page.reload();
  await page.locator(".widget-placeholder", { hasText: "Best-Selling Products" }).first().waitFor();
  expect(errors).toEqual([]);

  // The service worker only provides the client's own files. Without a server, all other requests must fail.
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
