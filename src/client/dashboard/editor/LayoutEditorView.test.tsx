import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { startClient } from "../../../../tests/startClient.ts";
import { MessageBox } from "../../../shared/ui/MessageBox.tsx";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import AppView from "../../app/AppView.tsx";
import "../../../shared/ui/design.css";

test.each([
  ["a phone", 390, 844],
  ["a tablet", 1024, 768],
])("on %s, the user can select, fill, preview and save a layout", async (_, width, height) => {
  await page.viewport(width, height);
  const { app, server } = await startClient();
  await render(
    <TextsProvider texts={app.texts}>
      <div style={{ position: "fixed", inset: 0 }}>
        <AppView app={app} />
      </div>
      <MessageBox messages={app.messages} />
    </TextsProvider>,
  );
  app.home.help.closeTopic();
  await app.dashboards.showDashboard("&dashboard=Antwerp Turnaround", { addsHistoryEntry: true });
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  /** On a phone, all buttons except the main one are in a menu. */
  const command = async (name: string) => {
    const isMain = ["OK", "Save"].includes(name);
    if (width < 600 && !isMain) await page.getByRole("button", { name: /^Menu: / }).click();
    await press(name);
  };

  // Closes the help page about dashboards, which new users see first.
  await press("Close");
  await command("Edit");
  const title = page.getByRole("heading", { name: "Antwerp Turnaround" });
  // On a tablet, the focused button is no longer in the toolbar. On a phone, the focused button of the menu
  // is still there.
  if (width > 600) await expect.element(title).toHaveFocus();
  await page.getByRole("textbox", { name: "Enter Dashboard Title" }).fill("Antwerp");
  await command("Change Layout");
  await page.getByRole("radio", { name: "2x1 wide" }).click();
  await page.getByRole("radio", { name: "Black" }).click();
  await command("OK");
  await page.getByRole("button", { name: "Tap to Select Widget" }).first().click();
  // The dialog must not inherit the text colour of the black page.
  const selector = page.getByRole("heading", { name: "Widget Selector" }).element();
  expect(getComputedStyle(selector).color).not.toBe("rgb(255, 255, 255)");
  await page.getByRole("checkbox", { name: "What Was Sold" }).click();
  await page.getByRole("checkbox", { name: "Figures in Detail" }).click();
  await press("Apply");
  // The button that opened the dialog no longer exists.
  await expect.element(page.getByRole("button", { name: "Add Widget (1)" })).toHaveFocus();
  await press("Remove: What Was Sold");
  await command("Preview");
  await expect.element(page.getByRole("heading", { name: "Figures in Detail" })).toBeVisible();
  await command("Save");
  await expect.element(page.getByText("Dashboard Saved Successfully.")).toBeVisible();
  const [request] = server.requestsFor("dashboard/saveMobileLayout");
  expect(JSON.parse(request?.fields.layout ?? "")).toMatchObject({
    layoutType: "l2x1h",
    layoutStructure: { contains: [{ widgetIds: [4] }, { widgetIds: [] }] },
    header: "Antwerp",
  });
});
