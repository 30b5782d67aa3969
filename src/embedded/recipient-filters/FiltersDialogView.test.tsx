import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { FilterUpdateProxy } from "../dynamic-filters/FilterHost.ts";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { FiltersDialogView } from "./FiltersDialogView.tsx";

const texts = await loadEmbeddedTexts("english");

test("screen readers announce each filter that the user creates in a window of the page", async () => {
  const addDialog = vi.fn((_: { filterUpdateProxy?: FilterUpdateProxy }) => undefined);
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <FiltersDialogView
        hostContainer={{ addDialog, onCalloutCancel: vi.fn() } as never}
        filterItemsCallback={vi.fn()}
      />
    </EmbeddedTextsProvider>,
  );
  const status = page.getByRole("status");
  await expect.element(status).toHaveTextContent(/^$/);
  await page.getByRole("button", { name: texts.FILTERS_DIALOG_CREATE_FILTER }).click();
  const proxy = addDialog.mock.lastCall?.[0].filterUpdateProxy;
  const members = [{ name: "Benelux" }, { name: "Iberia" }];
  const region = { collectionSubType: "anonymous", collectionListDisplayText: "Region", members };
  for (const _ of ["once", "again"]) {
    proxy?.setFilters([{ ...region }]);
    // The page's own window is still open.
    await expect.element(page.getByText("Iberia")).toBeVisible();
    expect(status.element().textContent).toBe("");
    await expect.element(status).toHaveTextContent(/^Region, Benelux, Iberia$/);
    await page.getByRole("button", { name: "Clear: Region" }).click();
    await expect.element(status).toHaveTextContent(/^$/);
  }
});
