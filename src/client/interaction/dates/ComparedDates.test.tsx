import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { toPointRecord } from "../../chart-widgets/chartMembers.ts";
import { openSample, waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { ComparedDates } from "./ComparedDates.tsx";

const TREND = 2;
/** This widget is hidden behind another one, so its figures are only loaded on request. */
const SHARES = 8;

test("the comparison shows which figures are outdated, and can reload them", async () => {
  const { app, dashboard, server } = await openSample("Sales Overview");
  const { selectedDates } = dashboard.interaction;
  await dashboard.reloadFailedWidget(widgetOf(dashboard, SHARES));
  for (const id of [TREND, SHARES]) {
    const chart = dashboard.contentOf(widgetOf(dashboard, id), ChartContent);
    const first = toPointRecord(chart.chartOptions.series?.[0]?.data?.[0]).x ?? 0;
    chart.selectDatesOrArea({ min: first, max: first });
  }
  await selectedDates.requestComparison();
  selectedDates.closeComparison();
  const [region] = dashboard.filters;
  const filters = dashboard.filters.map((filter) =>
    filter === region ? filter.withMembers([{ name: "France", value: "R-5" }]) : filter,
  );
  await dashboard.update(undefined, { filters });
  await waitForAnswers();

  server.fail("dashboard/update", { status: 500, body: { errorMessage: "Busy" } });
  selectedDates.openComparison();
  await render(
    <TextsProvider texts={app.texts}>
      <ComparedDates dates={selectedDates} frameHost={dashboard} />
    </TextsProvider>,
  );
  const shares = page.getByRole("region", { name: widgetOf(dashboard, SHARES).title });
  const old = widgetOf(dashboard, SHARES).rangeGrid;
  await expect.element(shares.getByRole("alert")).toHaveTextContent("Busy");
  await expect.element(shares).toHaveTextContent(app.texts.FIGURES_OUT_OF_DATE);
  await hand.tap(shares.getByRole("button", { name: "Refresh" }));
  await expect.element(shares).not.toHaveTextContent(app.texts.FIGURES_OUT_OF_DATE);
  expect(widgetOf(dashboard, SHARES).rangeGrid).not.toEqual(old);
});
