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
  const { act, looksAlike } = await openSideBySide("views", DESK);
  await act((page, { address }) => page.goto(`${address}server/viewer/`));
  await act(clickOn(button("Sign in")));
  await act((page) => page.getByRole("rowheader", { name: "Desk Compact" }).waitFor());
  await looksAlike();
  await act(clickOn(button("Image Manager")));
  await act((page) => page.getByRole("button", { name: "returns.svg" }).waitFor());
  await looksAlike();

  await act(async (page) => {
    const id = await page.evaluate(async () => {
      const dashboards = await (await fetch("api/dashboards")).json();
      return dashboards.find(({ name }: { name: string }) => name === "Grids on Large Screens").id;
    });
    await page.goto(new URL(`?dashboard=${id}`, page.url()).href);
  });
  const grid = (page: Page) => page.getByRole("treegrid", { name: "Regions with a Forecast" });
  const cell = "[data-pane=middle-rows] .grid-row:nth-child(2) > :last-child";
  await act(clickOn((page) => grid(page).locator(cell)));
  await act((page) => handOn(page).type("1500"));
  await looksAlike();
  await act((page) => handOn(page).press("Enter"));
  await act((page) => grid(page).getByText("1,500").last().waitFor());
  await looksAlike();
});

test("a grid, its menu and a dialog on a page with other styles look the same in the oldest supported browser", async () => {
  const { act, looksAlike } = await openSideBySide("views", DESK);
  await act(async (page, built) => {
    const host = await startForeignHost(built.address);
    onTestFinished(host.close);
    await page.goto(host.address);
  });
  await act((page) => page.getByRole("rowheader", { name: "Dining Table Alder" }).waitFor());
  await looksAlike();
  const menu = (page: Page) => page.getByRole("button", { name: "Units", exact: true }).first();
  await act((page) => menu(page).hover());
  await act(clickOn(menu));
  await looksAlike();
  await act(clickOn((page) => page.getByRole("menuitem", { name: "Decimal Places" })));
  await act(clickOn((page) => page.getByRole("combobox")));
  await looksAlike();
  await act(clickOn((page) => page.getByRole("option", { name: "2", exact: true })));
  await act(clickOn(button("OK")));
  await act((page) =>
    page
      .getByText(/^18,757?\d*\.\d\d$/)
      .first()
      .waitFor(),
  );
  await looksAlike();
});
