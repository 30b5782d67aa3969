import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { KnowledgePanelView } from "./KnowledgePanelView.tsx";
import { openDashboard, photo } from "./knowledgeFixture.ts";
import "../../shared/ui/design.css";

test("a photo is chosen and named, and then stands among what people know", async () => {
  const { app, device, openPanel } = await openDashboard();
  device.photo = photo();
  const panel = await openPanel();
  await render(
    <TextsProvider texts={app.texts}>
      <KnowledgePanelView knowledgePanel={panel} />
    </TextsProvider>,
  );
  await hand.tap(page.getByRole("button", { name: "Add: Resources" }));
  await hand.tap(page.getByRole("button", { name: "Add from Gallery" }));
  await expect.element(page.getByText("shelf.png")).toBeVisible();
  await hand.fill(page.getByRole("textbox", { name: "Resource Title" }), "New shelf");
  await hand.tap(page.getByRole("button", { name: "Save" }));
  await expect.element(page.getByRole("button", { name: "New shelf" })).toBeVisible();
});
