import { expect, test } from "vitest";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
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

test.each([false, true])(
  "the chart marks a tapped point while its card is open (figures outdated: %s)",
  async (isOutdated) => {
    const { dashboard } = await openSample("Sales Overview");
    const widget = widgetOf(dashboard, 1);
    const chart = dashboard.contentOf(widget, ChartContent);
    chart.resize(400, 300);
    const listMarks = () => chart.drawingInput?.options.xAxis?.[0]?.plotBands ?? [];
    if (isOutdated) dashboard.markOutdated(widget);
    chart.handleTap({ kind: "point", series: 0, index: 2, x: 0, y: 0 }, { x: 0, y: 0 });
    const removeMark = dashboard.interaction.findOpenCard(MemberCard)?.highlightMember();
    expect(listMarks()).toMatchObject([{ from: 1.5, to: 2.5 }]);
    removeMark?.();
    expect(listMarks()).toEqual([]);
  },
);
