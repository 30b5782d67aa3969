import { expect, onTestFinished, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { openSample, waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { MemberCard } from "../member/MemberCard.ts";

const AT = { x: 0, y: 0 };

async function openWidget(name: string, title: string, dataSet: number = DATA_SET.standard) {
  const { app, device, server, dashboard } = await openSample(name, { dataSet });
  const widget = dashboard.widgets.find((each) => each.title === title);
  if (!widget) throw new Error("The dashboard has no such widget.");
  await dashboard.reloadFailedWidget(widget);
  const { interaction } = dashboard;
  const gridOf = () => {
    const { content } = interaction.memberGrid;
    if (!content) throw new Error("Nothing was opened.");
    return content.host.contentOf(content.widget, GridContent);
  };
  const asked = () =>
    server
      .requestsFor("dashboard/update")
      .flatMap(({ fields: { pageSize, spawnParams } }) =>
        spawnParams ? { pageSize, ...JSON.parse(spawnParams) } : [],
      );
  return { app, device, server, dashboard, interaction, widget, gridOf, asked };
}

test.each(["standard", "strict"] as const)(
  "a figure of an exception chart opens the members that it counts (%s server)",
  async (name) => {
    const opened = await openWidget(
      "Sales Overview",
      "Stores that Reach Their Plan",
      DATA_SET[name],
    );
    const { dashboard, interaction, widget, gridOf, asked } = opened;
    const { chartOptions, handleTap } = dashboard.contentOf(widget, ChartContent);
    const index = chartOptions.xAxis?.[0]?.categories?.indexOf("Benelux") ?? -1;
    handleTap({ kind: "point", series: 0, index, ...AT }, AT);
    const figures =
      interaction.findOpenCard(MemberCard)?.figureGroups.flatMap((group) => group.figures) ?? [];
    const passed = figures.find(({ label }) => label === "Passed");
    passed?.openCountedMembers?.();
    await waitForAnswers();
    expect(asked()).toMatchObject([
      { column: "passed", hostCode: "R-2", memberDescription: "Benelux" },
    ]);
    expect([interaction.visiblePage, interaction.findOpenCard(MemberCard)]).toEqual([
      "spawnedWidgetView",
      undefined,
    ]);
    expect(interaction.memberGrid.content?.subtitle).toBe("Plan reached: at least 100.0%");
    const stores = gridOf().rows.main.filter(({ hostcode }) => hostcode);
    expect(passed?.value).toBe(`${stores.length} of 5`);
    interaction.memberGrid.close();
    expect(interaction.visiblePage).toBe("dashboardView");
  },
);

test("a figure for one month opens the members that it counts in this month", async () => {
  const opened = await openWidget("Charts", "Stores that Reach Their Plan");
  const { dashboard, interaction, widget, gridOf, asked } = opened;
  dashboard
    .contentOf(widget, ChartContent)
    .handleTap({ kind: "point", series: 0, index: 2, ...AT }, AT);
  const figures =
    interaction.findOpenCard(MemberCard)?.figureGroups.flatMap((group) => group.figures) ?? [];
  const failed = figures.find(({ label }) => label === "Failed");
  failed?.openCountedMembers?.();
  await waitForAnswers();
  expect(asked()).toMatchObject([{ column: "failed", row: "Mar 2026" }]);
  const stores = gridOf().rows.main.filter(({ hostcode }) => hostcode);
  expect(failed?.value).toMatch(new RegExp(`^${stores.length} of `));
});

test.each([
  ["member", "Exceptions", "The Same in Figures", "Benelux"],
  ["date", "Charts", "Stores that Reach Their Plan", "Mar 2026"],
])(
  "in a grid of exceptions, each figure of a %s opens as many members as it says",
  async (...given) => {
    const [, name, title, row] = given;
    const { dashboard, interaction, widget, gridOf } = await openWidget(name, title);
    await dashboard.update(widget, { parameters: { mode: "grid" } });
    const grid = dashboard.contentOf(dashboard.findCurrentWidget(widget), GridContent);
    const tapped = grid.rows.main.find(({ member }) => member === row);
    if (!tapped) throw new Error(`There is no ${row}.`);
    for (const column of ["Totals", "Passed", "Failed"]) {
      grid.onRowTap(tapped, AT);
      const groups = interaction.findOpenCard(MemberCard)?.figureGroups ?? [];
      const figure = groups.flatMap(({ figures }) => figures).find(({ label }) => label === column);
      figure?.openCountedMembers?.();
      await waitForAnswers();
      const stores = gridOf().rows.main.filter(({ hostcode }) => hostcode);
      expect(`${column}: ${stores.length}`).toBe(`${column}: ${figure?.value}`);
      interaction.memberGrid.close();
    }
  },
);

test("selecting an area of a scattergram opens its members, and scrolling loads more of them", async () => {
  const opened = await openWidget("Charts", "Customers by Sales and Margin");
  const { dashboard, interaction, widget, gridOf, asked } = opened;
  const box = { min: 8000, max: 90_000, across: { min: 30, max: 45 } };
  dashboard.contentOf(widget, ChartContent).selectDatesOrArea(box);
  await waitForAnswers();
  const grid = gridOf();
  const listCodes = () => grid.rows.main.flatMap(({ hostcode }) => hostcode ?? []);
  const before = listCodes();
  await grid.loadMoreRows();
  expect(listCodes()).toHaveLength(before.length + 50);
  expect(listCodes().slice(0, before.length)).toEqual(before);
  expect(gridOf()).toBe(grid);
  const [first, second] = asked();
  expect(second).toEqual({ ...first, pageSize: "100" });
  expect(second).toMatchObject({ xMin: 8000, xMax: 90_000, yMin: 30, yMax: 45 });
  expect(interaction.memberGrid.content?.subtitle).toContain(" | Margin %: 30.0% to 45.0%");
});

test("more members can be loaded even if the server doesn't send the size of a page", async () => {
  const { asked, gridOf, interaction, server, widget } = await openWidget("Charts", "Columns");
  const records = Array.from({ length: 80 }, (_, index) => ({ member: `Store ${index}` }));
  const columns = {
    headerTrees: [{ id: "member" }],
    headerMap: { member: { dataIndex: "member" } },
  };
  server.fail("dashboard/update", { status: 200, body: { swapGrid: { columns, records } } });
  await interaction.memberGrid.openMembersInArea(widget, { xMin: 0, xMax: 1, yMin: 0, yMax: 1 });
  await gridOf().loadMoreRows();
  expect(asked()[1]?.pageSize).toBe("130");
});

test.each([
  [
    'a "no data" message in another language',
    { message: "Keine Daten verfügbar" },
    "No Data Available",
  ],
  ["an answer without a grid", { title: "Stores" }, "Unexpected server error"],
])("%s opens no page", async (_, body, expected) => {
  const { app, interaction, server, widget } = await openWidget("Charts", "Columns");
  server.fail("dashboard/update", { status: 200, body });
  await interaction.memberGrid.openMembersInArea(widget, { xMin: 0, xMax: 1, yMin: 0, yMax: 1 });
  expect(app.messages.box).toMatchObject({ message: expected });
  expect(interaction.visiblePage).toBe("dashboardView");
});

test("on the next day, the card and the page with details of yesterday's figures are closed", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-31T12:00:00") });
  onTestFinished(() => void vi.useRealTimers());
  const opened = await openWidget("Sales Overview", "Stores that Reach Their Plan");
  const { dashboard, device, interaction, widget } = opened;
  const sleep = async (hours: number) => {
    device.lifecycle.fireEvent("pause");
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    device.lifecycle.fireEvent("resume");
    await expect.poll(() => dashboard.hasFiguresOfEarlierDay).toBe(false);
    await waitForAnswers();
  };
  const openCard = () => {
    const { handleTap } = dashboard.contentOf(widget, ChartContent);
    handleTap({ kind: "point", series: 0, index: 1, ...AT }, AT);
    return (
      interaction.findOpenCard(MemberCard)?.figureGroups.flatMap(({ figures }) => figures) ?? []
    );
  };
  openCard();
  await sleep(1);
  expect(interaction.findOpenCard(MemberCard)).toBeDefined();
  await sleep(24);
  expect(interaction.findOpenCard(MemberCard)).toBeUndefined();

  const passed = openCard().find(({ label }) => label === "Passed");
  passed?.openCountedMembers?.();
  await waitForAnswers();
  expect(interaction.visiblePage).toBe("spawnedWidgetView");
  await sleep(24);
  expect(interaction.visiblePage).toBe("dashboardView");
});
