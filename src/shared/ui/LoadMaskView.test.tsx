import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../text/texts.ts";
import { LoadMask } from "./LoadMask.ts";
import { LoadMaskView } from "./LoadMaskView.tsx";
import { TextsProvider } from "./TextsContext.tsx";
import "./design.css";

test("the loading panel doesn't move when its Cancel button disappears", async () => {
  const mask = new LoadMask();
  const release = mask.show("", () => undefined);
  await render(
    <TextsProvider texts={await loadTexts("english")}>
      <LoadMaskView mask={mask} />
    </TextsProvider>,
  );
  const panel = page.getByRole("status").element();
  const before = panel.getBoundingClientRect().top;
  mask.show();
  release();
  await expect.poll(() => page.getByText("Cancel").query()).toBeNull();
  expect(panel.getBoundingClientRect().top).toBe(before);
});
