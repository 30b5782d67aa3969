import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { startClient } from "../../../../tests/startClient.ts";
import { ignoreStrayTaps } from "../../../shared/ui/input/taps.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { AlertsPage } from "./AlertsPage.tsx";
import { NotificationList } from "./NotificationList.tsx";
import "../../../shared/ui/design.css";

ignoreStrayTaps("body");

test("a tap doesn't select a notification that has just moved under the finger", async () => {
  const { app } = await startClient();
  const { history } = app.alerts;
  const notify = (id: string) => ({ id, subjectText: `Alert ${id}`, message: "Antwerp" });
  history.notifications = [notify("1"), notify("2")];
  // While a notification is selected, a tap selects others.
  history.selectedIds = ["2"];
  await render(
    <TextsProvider texts={app.texts}>
      <NotificationList alerts={app.alerts} />
    </TextsProvider>,
  );
  const bring = () => {
    history.notifications = [notify("3"), ...history.notifications];
  };
  addEventListener("pointerdown", bring, { once: true });
  await hand.tap(page.getByText("Alert 1"));
  await expect.element(page.getByText("Alert 3")).toBeVisible();
  await hand.tap(page.getByText("Alert 1"));
  await expect.poll(() => history.selectedIds).toEqual(["2", "1"]);
});

test("after a search, the field loses the focus, and a text says that nothing was found", async () => {
  const { app } = await startClient();
  app.alerts.history.notifications = [{ id: "1", subjectText: "Returns" }];
  await render(
    <TextsProvider texts={app.texts}>
      <div className="card">
        <h1>Notifications</h1>
        <NotificationList alerts={app.alerts} />
      </div>
    </TextsProvider>,
  );
  await hand.tap(page.getByRole("button", { name: "Search" }));
  await hand.type("Retruns");
  await hand.press("Enter");
  await expect.element(page.getByText("No results found")).toBeVisible();
  // When the field loses the focus, a phone closes its keyboard.
  await expect.element(page.getByRole("heading", { name: "Notifications" })).toHaveFocus();
});

test("the loading animation is in the centre of the page", async () => {
  const { app } = await startClient();
  app.alerts.history.isLoading = true;
  const { container } = await render(
    <TextsProvider texts={app.texts}>
      <div style={{ display: "flex", blockSize: 700 }}>
        <NotificationList alerts={app.alerts} />
      </div>
    </TextsProvider>,
  );
  const [first, , last] = container.querySelectorAll(".loading-dot");
  const { left = 0 } = first?.getBoundingClientRect() ?? {};
  expect(last?.getBoundingClientRect().right).toBe(innerWidth - left);
});

test("after a long press on a notification, its details say who has created the alert", async () => {
  const { app } = await startClient({ hash: "#alerts" });
  await render(
    <TextsProvider texts={app.texts}>
      <AlertsPage app={app} />
    </TextsProvider>,
  );
  await hand.hold(page.getByText("Less than 90% of the plan").first());
  await hand.tap(page.getByRole("button", { name: "Details" }));
  const details = page.getByRole("dialog", { name: "Details" });
  await expect.element(details).toHaveTextContent(/Created By:.+Created On:.+2026/);
});
