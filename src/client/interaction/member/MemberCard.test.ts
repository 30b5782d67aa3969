import { expect, test } from "vitest";
import { openSample, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { MemberCard } from "./MemberCard.ts";

test("a card that is opened while the figures are outdated shows none", async () => {
  const { dashboard, server } = await openSample("Sales Overview");
  const widget = widgetOf(dashboard, 6);
  const grid = dashboard.contentOf(widget, GridContent);
  const countFigures = () => {
    const [row] = grid.rows.main;
    if (row) grid.onRowTap(row, { x: 0, y: 0 });
    const [name, ...groups] = dashboard.interaction.findOpenCard(MemberCard)?.figureGroups ?? [];
    expect(name?.figures[0]).toMatchObject({ isMain: true });
    return groups.length;
  };
  expect(countFigures()).toBe(3);

  dashboard.markOutdated(widget);
  expect(countFigures()).toBe(0);
  const loading = dashboard.reloadFailedWidget(widget);
  expect(countFigures()).toBe(0);
  await loading;
  expect(countFigures()).toBe(3);

  server.fail("dashboard/update");
  dashboard.markOutdated(widget);
  await dashboard.reloadFailedWidget(widget);
  expect(countFigures()).toBe(0);
});
