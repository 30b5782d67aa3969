import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { startClient } from "../../../../tests/startClient.ts";
import { FloatingLayersProvider } from "../../../shared/ui/floating/FloatingLayer.tsx";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { OfflinePage } from "./OfflinePage.tsx";
import "../../../shared/ui/design.css";

test("without copies, the page explains how to save one, depending on the width of the screen", async () => {
  const { app } = await startClient();
  await app.offline.copies.loadFolders();
  await render(
    <TextsProvider texts={app.texts}>
      <FloatingLayersProvider value={app.layers}>
        <OfflinePage app={app} />
      </FloatingLayersProvider>
    </TextsProvider>,
  );
  await page.viewport(1024, 768);
  await expect.element(page.getByText("tap Save As, then Offline")).toBeVisible();
  await page.viewport(390, 844);
  await expect.element(page.getByText("tap Menu, Save As, then Offline")).toBeVisible();
});
