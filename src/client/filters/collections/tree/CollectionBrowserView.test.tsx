import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { SampleServer } from "../../../../../sample-server/SampleServer.ts";
import { hand } from "../../../../../tests/hand.ts";
import { startClient } from "../../../../../tests/startClient.ts";
import { FloatingLayersProvider } from "../../../../shared/ui/floating/FloatingLayer.tsx";
import { TextsProvider } from "../../../../shared/ui/TextsContext.tsx";
import { cardViews } from "../../../app/cardViews.tsx";
import { InteractionView } from "../../../interaction/InteractionView.tsx";
import "../../../../shared/ui/design.css";

async function show(prepare?: (server: SampleServer) => void) {
  await page.viewport(390, 844);
  const started = await startClient({ isPhone: true });
  const { app } = started;
  await app.dashboards.showDashboard("&dashboard=Own Choices of Members", {
    addsHistoryEntry: true,
  });
  const { current } = app.dashboards;
  if (!current) throw new Error("The dashboard did not open.");
  await render(
    <TextsProvider texts={app.texts}>
      <FloatingLayersProvider value={app.layers}>
        <InteractionView interaction={current.interaction} views={cardViews} />
      </FloatingLayersProvider>
    </TextsProvider>,
  );
  prepare?.(started.server);
  current.interaction.openFilterPanel();
  // The help page opens at the first visit.
  app.home.help.closeTopic();
  await hand.tap(page.getByText("Collections", { exact: true }));
  return started;
}

const button = (name: string) => page.getByRole("button", { name, exact: true });

test("a long press on a folder opens its menu, but not the folder", async () => {
  await show();
  for (const name of ["Product", "Category", "Brindle & Rowe"]) {
    await hand.tap(page.getByRole("group").getByRole("button", { name }));
  }
  const folder = page.getByRole("group").getByRole("button", { name: "Campaigns <2027>" });
  await hand.hold(folder);
  await hand.tap(button("Rename"));
  await hand.fill(page.getByLabelText("Name"), "Campaigns");
  await hand.tap(button("Rename"));
  await expect
    .element(page.getByRole("group").getByRole("button", { name: "Campaigns" }))
    .toBeVisible();
});

test("neither the back gesture nor a tap beside the panel discards members that are not saved yet", async () => {
  const { device } = await show();
  await hand.tap(button("Create New Collection"));
  for (const name of ["Product", "Category"]) {
    // The previous level is still sliding away, so there may be two such buttons.
    await hand.tap(page.getByRole("group").getByRole("button", { name }).last());
  }
  await hand.tap(page.getByText("Cookware"));
  await hand.tap([10, 400]);
  device.page.back();
  await expect.element(page.getByRole("checkbox", { name: "Cookware" })).toBeChecked();
});

test("the list of keys for a new collection can be loaded again after a failure", async () => {
  const { server } = await show();
  server.fail("dashboard/getKeyDimMembers", { body: { errorMessage: "<b>Not now.</b>" } });
  await hand.tap(button("Create New Collection"));
  await expect.element(page.getByText("Not now.", { exact: true })).toBeVisible();
  await hand.tap(button("Refresh").last());
  await expect.element(page.getByRole("group").getByText("Product").last()).toBeVisible();
});

test("the client says that there are no collections only after the server has answered", async () => {
  const { app } = await show((server) => server.delay("collections", 1000, 1));
  const list = () => document.querySelector(".tree-level")?.textContent;
  expect([app.mask.isBlocking, list()]).toEqual([true, ""]);
  app.mask.cancel?.();
  await expect.poll(() => app.mask.isBlocking).toBe(false);
  expect(list()).toBe("");
  await hand.tap(button("Search"));
  await hand.type("Presents");
  await hand.press("Enter");
  await expect.element(page.getByText("Search: Presents")).toBeVisible();
  expect(list()).toBe("");
  await hand.tap(button("Refresh"));
  await expect.element(page.getByRole("radio", { name: "Presents" })).toBeVisible();
});
