import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { openDashboard } from "../knowledgeFixture.ts";
import { DashboardTab } from "./DashboardTab.tsx";

test("a new comment at the end of a long list scrolls into view", async () => {
  await page.viewport(390, 600);
  const { app, openPanel } = await openDashboard();
  const panel = await openPanel();
  const { dashboardInformation } = panel.knowledge;
  const write = (count: number) => {
    const comments = Array.from({ length: count }, (_, index) => {
      const text = `Comment ${index + 1}, ${"which says more than others. ".repeat(index % 7)}`;
      return { text, author: "demo", createdOn: undefined };
    });
    dashboardInformation.items = { resources: [], comments };
  };
  write(90);
  await render(
    <TextsProvider texts={app.texts}>
      <div style={{ blockSize: 600, overflowY: "auto" }}>
        <DashboardTab knowledgePanel={panel} />
      </div>
    </TextsProvider>,
  );
  write(91);
  await expect.element(page.getByText("Comment 91,")).toBeInViewport();
});

test("the description of a resource keeps its line breaks", async () => {
  const { app, openPanel } = await openDashboard();
  const panel = await openPanel();
  const said = (title: string, description: string) => {
    return { title, description, fileType: "", address: "", author: "demo", createdOn: undefined };
  };
  const resources = [said("Plan", "North\nSouth"), said("Map", "East")];
  panel.knowledge.dashboardInformation.items = { resources, comments: [] };
  await render(
    <TextsProvider texts={app.texts}>
      <DashboardTab knowledgePanel={panel} />
    </TextsProvider>,
  );
  const heightOf = (text: string) => page.getByText(text).element().clientHeight;
  expect(heightOf("North")).toBe(2 * heightOf("East"));
});
