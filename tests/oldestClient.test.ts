import type { Page } from "playwright";
import { test } from "vitest";
import { handOn } from "./handOn.ts";
import { openSideBySide } from "./sideBySide.ts";
import { signIn } from "./signIn.ts";

const TABLET = { width: 1024, height: 768 };
const PHONE = { width: 390, height: 844 };

const button = (name: string | RegExp) => (page: Page) =>
  page.getByRole("button", { name }).filter({ visible: true }).last();
const tapOn = (find: ReturnType<typeof button>) => (page: Page) => handOn(page).tap(find(page));

async function openDashboard(name: string, device: typeof TABLET) {
  const pages = await openSideBySide("client", device);
  await pages.expectSameLook();
  await pages.runOnBoth(signIn);
  await pages.expectSameLook();
  await pages.runOnBoth(tapOn(button(name)));
  await pages.runOnBoth((page) => page.locator(".orvane-chart svg").first().waitFor());
  await pages.expectSameLook();
  return pages;
}

test("charts, grids, filters and maps on a tablet look the same in the oldest supported browser", async () => {
  const { runOnBoth, expectSameLook } = await openDashboard("Sales Overview", TABLET);
  await runOnBoth(tapOn(button("Filters")));
  await runOnBoth(tapOn(button("Department All")));
  await runOnBoth(tapOn((page) => page.getByRole("checkbox", { name: "Garden" })));
  await expectSameLook();
  await runOnBoth(tapOn(button("Done")));
  await runOnBoth(tapOn(button("Apply")));
  await runOnBoth((page) => page.getByText("Department: Garden").waitFor());
  await expectSameLook();

  const map = encodeURIComponent(JSON.stringify({ path: "/Published/Samples/Map+of+the+Stores" }));
  await runOnBoth((page) => page.evaluate((hash) => location.assign(hash), `#dashboards/${map}`));
  await runOnBoth((page) => page.locator(".map-button").first().waitFor());
  await expectSameLook();
});

test("cards, comments and offline dashboards on a phone look the same in the oldest supported browser", async () => {
  const { runOnBoth, expectSameLook } = await openDashboard("Sales Overview", PHONE);
  await runOnBoth(tapOn((page) => page.getByRole("img", { name: "Sales and Plan by Region" })));
  await runOnBoth((page) => button("Downlevel")(page).waitFor());
  await expectSameLook();
  await runOnBoth(tapOn(button("Downlevel")));

  await runOnBoth(tapOn(button("Menu: Dashboard")));
  await runOnBoth(tapOn(button("Knowledge Manager")));
  await runOnBoth(tapOn(button("Add: Comments")));
  await runOnBoth((page) => handOn(page).type("Well done"));
  await runOnBoth(tapOn(button("Save")));
  await runOnBoth((page) => page.getByText("Well done").waitFor());
  await expectSameLook();
  await runOnBoth(tapOn(button("Done")));

  await runOnBoth(tapOn(button("Menu: Dashboard")));
  await runOnBoth(tapOn(button("Save As")));
  await runOnBoth(tapOn((page) => page.getByText("Offline", { exact: true })));
  await runOnBoth(tapOn(button("New Folder")));
  await runOnBoth((page) => handOn(page).type("Cellar"));
  await runOnBoth((page) => handOn(page).press("Enter"));
  await runOnBoth(tapOn(button("Save")));
  await runOnBoth((page) => page.getByText("Saved in Cellar").first().waitFor());
  await runOnBoth((page) => page.waitForFunction(() => navigator.serviceWorker.controller));

  await runOnBoth((_, built) => built.stopServer());
  await runOnBoth((page) => page.reload());
  await runOnBoth(tapOn((page) => page.locator('[data-item-id="offlineButton"]').last()));
  await runOnBoth(tapOn(button(/^Sales Overview .*\d:\d\d$/)));
  await runOnBoth((page) => page.locator(".orvane-chart svg").first().waitFor());
  await expectSameLook();
});
