import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { startClient } from "../../../../tests/startClient.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { cardViews } from "../../app/cardViews.tsx";
import { routeTo } from "../../app/links/Links.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { InteractionView } from "../../interaction/InteractionView.tsx";
import { DateDialog } from "./DateDialog.ts";
import "../../../shared/ui/design.css";

test("the user opens and renames one of several date setups, goes back, and removes the others", async () => {
  await page.viewport(390, 844);
  const { app } = await startClient();
  app.routes.go(routeTo({ path: "/Published/Samples/Several+Dates" }));
  await waitForAnswers();
  const dashboard = app.dashboards.current;
  const [widget] = dashboard?.widgets ?? [];
  if (!dashboard || !widget) throw new Error("The dashboard did not open.");
  await render(
    <TextsProvider texts={app.texts}>
      <InteractionView interaction={dashboard.interaction} views={cardViews} />
    </TextsProvider>,
  );
  dashboard.interaction.openDialogCard(new DateDialog(app, dashboard, widget), { x: 100, y: 100 });

  const lastYear = page.getByRole("button", { name: "1 Jan 2025 - 31 Dec 2025", exact: true });
  await lastYear.click();
  await page.getByRole("button", { name: "Rename" }).click();
  await page.getByRole("textbox", { name: "Rename" }).fill("<b>Before</b>");
  await page.getByRole("button", { name: "Done" }).click();
  await expect.element(page.getByRole("heading", { name: "<b>Before</b>" })).toBeVisible();
  await page.getByRole("button", { name: "Back" }).click();
  const renamed = page.getByRole("button", { name: "<b>Before</b>", exact: true });
  await expect.element(renamed).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Apply" })).toBeEnabled();

  const remove = page.getByRole("button", { name: "Remove" });
  for (const count of [3, 2]) {
    await expect.poll(() => remove.elements()).toHaveLength(count);
    await remove.first().click();
    await expect.poll(() => app.messages.box).toBeDefined();
    app.messages.closeBox("yes");
  }
  // The last setup can't be removed.
  await expect.element(renamed).toBeVisible();
  await expect.poll(() => remove.elements()).toHaveLength(0);
});
