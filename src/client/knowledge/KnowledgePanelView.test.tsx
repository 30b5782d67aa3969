import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { KnowledgePanelView } from "./KnowledgePanelView.tsx";
import { openDashboard, photo } from "./knowledgeFixture.ts";
import "../../shared/ui/design.css";

test("the user picks a photo, sees its file name, and finds the saved resource in the list", async () => {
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

test.each([
  ["a large photo is sent in a smaller size, with the same file name", "image/jpeg", 2309],
  ["a screenshot is sent in its original size", "image/png", 3200],
])("%s", async (_, type, width) => {
  const canvas = new OffscreenCanvas(3200, 2400);
  const dots = new ImageData(canvas.width, canvas.height);
  for (let i = 0; i < dots.data.length; i++) dots.data[i] = i % 4 === 3 ? 255 : (i * 7919) % 251;
  canvas.getContext("2d")?.putImageData(dots, 0, 0);
  const taken = await canvas.convertToBlob({ type, quality: 0.95 });
  const { device, openPanel, updates } = await openDashboard();
  device.photo = new File([taken], "shelf.jpg", { type });
  const panel = await openPanel();
  await panel.addPhoto();
  await panel.popup?.save();
  const sent = updates()[0]?.file;
  expect(sent?.name).toBe("shelf.jpg");
  expect((await createImageBitmap(sent ?? new Blob())).width).toBe(width);
});
