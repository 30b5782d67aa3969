import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { openDashboard } from "../knowledgeFixture.ts";
import { EditPopupView } from "./EditPopupView.tsx";

test("Enter moves to the next field of a link, and doesn't send the form", async () => {
  const { app, openPanel, updates } = await openDashboard();
  const panel = await openPanel();
  panel.openEditPopup("link");
  if (!panel.popup) throw new Error("Nothing opened.");
  await render(
    <TextsProvider texts={app.texts}>
      <EditPopupView popup={panel.popup} />
    </TextsProvider>,
  );
  // A phone must not correct the spelling of an address.
  await expect.element(page.getByLabelText("Link URL")).toHaveAttribute("autocorrect", "off");
  await hand.tap(page.getByLabelText("Title"));
  for (const text of ["Plan", "shop.example.com"]) {
    await hand.type(text);
    await hand.press("Enter");
  }
  await hand.type("Of next year");
  await hand.tap(page.getByRole("button", { name: "Save" }));
  await expect.poll(updates).toHaveLength(1);
  const { resourceTitle, resourceLinkUrl, resourceDescription } = updates()[0]?.fields ?? {};
  const sent = [resourceTitle, resourceLinkUrl, resourceDescription].map((text) => text?.trim());
  expect(sent).toEqual(["Plan", "shop.example.com", "Of next year"]);
});
