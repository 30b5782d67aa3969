import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { cardViews } from "../app/cardViews.tsx";
import { chart, dashboard, startDashboards } from "../dashboard/dashboardFixture.ts";
import { InteractionView } from "../interaction/InteractionView.tsx";
import { openWidget } from "./dialogFixture.ts";
import { MeasuresDialog } from "./measures/MeasuresDialog.ts";
import "../../shared/ui/design.css";

const MEASURES = ["<b>Sales</b>", "Plan"].map((fieldName, index) => ({
  type: "dataField",
  measureId: index + 1,
  fieldName,
}));

test("a dialog in its own card offers Cancel after a change, and a tap beside the card applies the change", async () => {
  await page.viewport(390, 844);
  const { app, open, prepare, updates } = await startDashboards();
  const context = { parameters: { parameterResponses: MEASURES } };
  const current = await open(dashboard({ widgets: [chart(1, { context })] }));
  await render(
    <TextsProvider texts={app.texts}>
      <InteractionView interaction={current.interaction} views={cardViews} />
    </TextsProvider>,
  );
  const [widget] = current.widgets;
  if (!widget) throw new Error("There is no widget.");
  current.interaction.openDialogCard(new MeasuresDialog(app, current, widget), { x: 100, y: 100 });

  const sales = page.getByRole("checkbox", { name: "<b>Sales</b>" });
  const buttons = () =>
    page
      .getByRole("button")
      .elements()
      .map(({ textContent }) => textContent);
  await expect.element(sales).toBeVisible();
  expect(buttons()).toEqual(["Apply"]);
  await sales.click();
  await expect.poll(buttons).toEqual(["Cancel", "Apply"]);
  prepare("update", { sid: "s1", widgets: [chart(1)] });
  await hand.tap([5, 5]);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  expect(updates().at(-1)?.widgets).toContain('"isHidden":true');
});

test("the rows don't move when a first change adds the Cancel button", async () => {
  await page.viewport(390, 844);
  const { app, dashboard: current, widget } = await openWidget();
  await render(
    <TextsProvider texts={app.texts}>
      <InteractionView interaction={current.interaction} views={cardViews} />
    </TextsProvider>,
  );
  current.interaction.openDialogCard(new MeasuresDialog(app, current, widget), { x: 100, y: 840 });
  const plan = page.getByRole("checkbox", { name: "Plan", exact: true });
  const findTop = () => plan.element().getBoundingClientRect().top;
  await expect.element(plan).toBeVisible();
  const top = findTop();
  await page.getByRole("checkbox", { name: "Sales" }).click();
  await expect.element(page.getByRole("button", { name: "Cancel" })).toBeVisible();
  expect(findTop()).toBe(top);
});
