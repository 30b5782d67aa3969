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
  await pages.looksAlike();
  await pages.act(signIn);
  await pages.looksAlike();
  await pages.act(tapOn(button(name)));
  await pages.act((page) => page.locator(".orvane-chart svg").first().waitFor());
  await pages.looksAlike();
  return pages;
}

test("charts, grids, filters and maps on a tablet look the same in the oldest supported browser", async () => {
  const { act, looksAlike } = await openDashboard("Sales Overview", TABLET);
  await act(tapOn(button("Filters")));
  await act(tapOn(button("Department All")));
  await act(tapOn((page) => page.getByRole("checkbox", { name: "Garden" })));
  await looksAlike();
  await act(tapOn(button("Done")));
  await act(tapOn(button("Apply")));
  await act((page) => page.getByText("Department: Garden").waitFor());
  await looksAlike();

  const map = encodeURIComponent(JSON.stringify({ path: "/Published/Samples/Map+of+the+Stores" }));
  await act((page) => page.evaluate((hash) => location.assign(hash), `#dashboards/${map}`));
  await act((page) => page.locator(".map-button").first().waitFor());
  await looksAlike();
});

test("cards, comments and offline dashboards on a phone look the same in the oldest supported browser", async () => {
  const { act, looksAlike } = await openDashboard("Sales Overview", PHONE);
  await act(tapOn((page) => page.getByRole("img", { name: "Sales and Plan by Region" })));
  await act((page) => button("Downlevel")(page).waitFor());
  await looksAlike();
  await act(tapOn(button("Downlevel")));

  await act(tapOn(button("Menu: Dashboard")));
  await act(tapOn(button("Knowledge Manager")));
  await act(tapOn(button("Add: Comments")));
  await act((page) => handOn(page).type("Well done"));
  await act(tapOn(button("Save")));
  await act((page) => page.getByText("Well done").waitFor());
  await looksAlike();
  await act(tapOn(button("Done")));

  await act(tapOn(button("Menu: Dashboard")));
  await act(tapOn(button("Save As")));
  await act(tapOn((page) => page.getByText("Offline", { exact: true })));
  await act(tapOn(button("New Folder")));
  await act((page) => handOn(page).type("Cellar"));
  await act((page) => handOn(page).press("Enter"));
  await act(tapOn(button("Save")));
  await act((page) => page.getByText("Saved in Cellar").first().waitFor());
  await act((page) => page.waitForFunction(() => navigator.serviceWorker.controller));

  await act((_, built) => built.stopServer());
  await act((page) => page.reload());
  await act(tapOn((page) => page.locator('[data-item-id="offlineButton"]').last()));
  await act(tapOn(button(/^Sales Overview .*\d:\d\d$/)));
  await act((page) => page.locator(".orvane-chart svg").first().waitFor());
  await looksAlike();
});
