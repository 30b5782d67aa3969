import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../createSampleHost.ts";
import { Widget } from "../Widget.ts";
import { DashboardLinks } from "./DashboardLinks.tsx";

const host = {
  ...createSampleHost(await loadTexts("english")),
  canOpenLinks: true,
  reloadFailedWidget: async () => undefined,
  loadStateOf: () => undefined,
  openLink: () => undefined,
  toggleLinks: () => undefined,
};
const widget = new Widget({ id: 1, properties: { widgetContent: { isPinned: true } } });

test("a link is removed although another one leads to the same dashboard", async () => {
  const draw = (...titles: string[]) => (
    <DashboardLinks
      widget={widget}
      links={titles.map((title) => ({ title, name: "", dashboardId: title.slice(0, 5) }))}
      host={host}
    />
  );
  const { rerender } = await render(draw("Sales by store", "Sales by day"));
  await rerender(draw("Stock", "Sales by day"));
  const titles = page.getByRole("listitem").elements();
  expect(titles.map(({ textContent }) => textContent)).toEqual(["Stock", "Sales by day"]);
});

test("a long name without spaces is wrapped, not cut off", async () => {
  const name = "Benelux".repeat(8);
  await render(
    <div style={{ inlineSize: 200 }}>
      <DashboardLinks widget={widget} links={[{ name }]} host={host} />
    </div>,
  );
  const link = page.getByRole("button", { name }).element();
  expect(link.scrollWidth).toBeLessThanOrEqual(link.clientWidth);
});
