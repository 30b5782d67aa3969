import type { Page } from "playwright";
import { onTestFinished, test } from "vitest";
import { startForeignHost } from "./foreignHost.ts";
import { handOn } from "./handOn.ts";
import { openSideBySide } from "./sideBySide.ts";

const DESK = { width: 1366, height: 768 };

const button = (name: string) => (page: Page) =>
  page.getByRole("button", { name, exact: true }).last();
const clickOn = (find: ReturnType<typeof button>) => (page: Page) => handOn(page).click(find(page));

test("grids, a dialog and typed figures of the viewer look the same in the oldest supported browser", async () => {
  const { runOnBoth, expectSameLook } = await openSideBySide("views", DESK);
  await runOnBoth((page, { address }) => page.goto(`${address}server/viewer/`));
  await runOnBoth(clickOn(button("Sign in")));
  await runOnBoth((page) => page.getByRole("rowheader", { name: "Desk Compact" }).waitFor());
  await expectSameLook();
  await runOnBoth(clickOn(button("Image Manager")));
  await runOnBoth((page) => page.getByRole("button", { name: "returns.svg" }).waitFor());
  await expectSameLook();

  await runOnBoth(async (page) => {
    const id = await page.evaluate(async () => {
      const dashboards = await (await fetch("api/dashboards")).json();
      return dashboards.find(({ name }: { name: string }) => name === "Grids on Large Screens").id;
    });
    await page.goto(new URL(`?dashboard=${id}`, page.url()).href);
  });
  const grid = (page: Page) => page.getByRole("treegrid", { name: "Regions with a Forecast" });
  const cell = "[data-pane=middle-rows] .grid-row:nth-child(2) > :last-child";
  await runOnBoth(clickOn((page) => grid(page).locator(cell)));
  await runOnBoth((page) => handOn(page).type("1500"));
  await expectSameLook();
  await runOnBoth((page) => handOn(page).press("Enter"));
  await runOnBoth((page) => grid(page).getByText("1,500").last().waitFor());
  await expectSameLook();
});

test("a grid, its menu and a dialog on a page with other styles look the same in the oldest supported browser", async () => {
  const { runOnBoth, expectSameLook } = await openSideBySide("views", DESK);
  await runOnBoth(async (page, built) => {
    const host = await startForeignHost(built.address);
    onTestFinished(host.close);
    await page.goto(host.address);
  });
  await runOnBoth((page) => page.getByRole("rowheader", { name: "Dining Table Alder" }).waitFor());
  await expectSameLook();
  const menu = (page: Page) => page.getByRole("button", { name: "Units", exact: true }).first();
  await runOnBoth((page) => menu(page).hover());
  await runOnBoth(clickOn(menu));
  await expectSameLook();
  await runOnBoth(clickOn((page) => page.getByRole("menuitem", { name: "Decimal Places" })));
  await runOnBoth(clickOn((page) => page.getByRole("combobox")));
  await expectSameLook();
  await runOnBoth(clickOn((page) => page.getByRole("option", { name: "2", exact: true })));
  await runOnBoth(clickOn(button("OK")));
  await runOnBoth((page) =>
    page
      .getByText(/^18,757?\d*\.\d\d$/)
      .first()
      .waitFor(),
  );
  await expectSameLook();
});
