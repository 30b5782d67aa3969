import { runInAction } from "mobx";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { cardViews } from "../../app/cardViews.tsx";
import { chart, dashboard, startDashboards } from "../../dashboard/dashboardFixture.ts";
import { DashboardPage } from "../../dashboard/page/DashboardPage.tsx";
import { AlertNote } from "./AlertNote.tsx";
import { WidgetAlert } from "./WidgetAlert.ts";
import { WidgetCard } from "./WidgetCard.ts";
import "../../../shared/ui/design.css";

const HOSTILE = `<img src="x" onerror="window.wasRun = true">`;

/** Opens a dashboard on a phone, where its first widget fills the page. */
async function show(widget: JsonObject = {}) {
  await page.viewport(390, 844);
  const started = await startDashboards({ isPhone: true });
  const current = await started.open(dashboard({ widgets: [chart(1, widget), chart(4)] }));
  await render(
    <TextsProvider texts={started.app.texts}>
      <div style={{ position: "fixed", inset: 0 }}>
        <DashboardPage dashboards={started.app.dashboards} cardViews={cardViews} widgetViews={{}} />
      </div>
    </TextsProvider>,
  );
  return current;
}

const tapTitle = () => hand.tap(document.querySelector(".widget-menu-icon") as Element);

test("tapping a widget's header opens its card below it, and tapping the icon restores the widget's size", async () => {
  const { layout } = await show();
  await tapTitle();
  const card = page.getByRole("dialog", { name: "Widget 1" });
  await expect.element(card).toBeVisible();
  const { bottom } = document.querySelector("header")?.getBoundingClientRect() ?? new DOMRect();
  const { top } = document.querySelector(".widget-overlay")?.getBoundingClientRect() ?? {};
  expect(top).toBeGreaterThanOrEqual(bottom);
  await hand.press("Escape");
  await expect.element(card).not.toBeInTheDocument();
  await expect.element(page.getByRole("button", { name: "Widget 1: Details" })).toHaveFocus();

  await hand.tap(page.getByRole("button", { name: "Restore" }));
  await expect.poll(() => layout.pageFillingWidgets).toEqual([]);
  expect(document.querySelector("dialog")).toBeNull();
});

test("markup in the server's texts is shown as text", async () => {
  const current = await show({
    tooltipData: {
      sortInfo: HOSTILE,
      filters: [{ filters: [{ dynamicFilter: HOSTILE, members: [{ name: HOSTILE }] }] }],
    },
  });
  await tapTitle();
  await expect.element(page.getByRole("dialog")).toBeVisible();
  const texts = [...document.querySelectorAll(".fact-value")].map(({ textContent }) => textContent);
  expect(texts.join().split(HOSTILE)).toHaveLength(4);
  expect(document.querySelector(".widget-overlay img")).toBeNull();
  expect(current.interaction.findOpenCard(WidgetCard)?.panel.isOpen).toBe(true);
});

test("the criteria of an alert look the same whether the server has escaped them or not", async () => {
  const { app } = await startDashboards();
  const alert = new WidgetAlert(app, { id: 1 }, new AbortController().signal);
  const { container } = await render(<AlertNote alert={alert} />);
  const criteria = container.querySelector(".job-criteria");
  for (const text of ["Margin < 30.0%", "Margin &lt; 30.0%"]) {
    runInAction(() => {
      alert.criteria = text;
    });
    await expect.poll(() => criteria?.textContent).toBe("Margin < 30.0%");
  }
});

test("each date setup of a widget has its own line, which can't be tapped if the dates are fixed", async () => {
  const dateSetupLabels = [{ label: "This year" }, { label: "Last four weeks" }];
  const tooltipData = { dateRanges: [{ startString: "May" }] };
  const { features } = await show({ context: { dateSetupLabels }, tooltipData });
  features.setFlags({ ...features.flags, newDateSetup: true }, "8.2.0");
  await tapTitle();
  await expect.element(page.getByRole("dialog")).toBeVisible();
  const setups = document.querySelectorAll("[data-item-id=dateSetups] > .fact");
  const lines = [...setups].map(({ textContent }) => textContent);
  expect(lines).toEqual(["Date RangeThis year", "Date RangeLast four weeks"]);
  expect(document.querySelector("[data-item-id=startDate]")).toBeNull();
  expect(document.querySelector("[data-item-id=dateSetups] button")).toBeNull();
});
