import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { AdvancedLookupCompareView } from "./AdvancedLookupCompareView.tsx";

const texts = await loadEmbeddedTexts("english");
const entries = Array.from({ length: 20_000 }, (_, day) => ({
  key: `Day ${day}`,
  value: `Day ${day + 364}`,
}));

test("in a list of 20,000 dates, the user can scroll to the last one and search", async () => {
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <AdvancedLookupCompareView
        initialSelectedLookupId="a"
        advancedLookups={[{ id: "a", advancedLookupEntries: entries }]}
        closeHandler={() => {}}
      />
    </EmbeddedTextsProvider>,
  );
  const grid = page.getByRole("table").element().parentElement;
  grid?.scrollTo(0, grid.scrollHeight);
  await expect.element(page.getByRole("cell", { name: "Day 19999" })).toBeInViewport();
  await page.getByRole("searchbox").fill("day 1999 2363");
  await expect.element(page.getByRole("cell", { name: "Day 1999", exact: true })).toBeInViewport();
  await page.getByRole("searchbox").fill("month");
  await expect.element(page.getByText("No results found")).toBeVisible();
});

test("the dialog shows that lookups are loading, and then that there are none", async () => {
  const draw = (advancedLookups?: readonly []) => (
    <EmbeddedTextsProvider texts={texts}>
      <AdvancedLookupCompareView advancedLookups={advancedLookups} closeHandler={() => {}} />
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw());
  const reason = page.getByText("No Mappings for this Advanced Lookup");
  await expect.element(page.getByText("Loading...").first()).toBeInTheDocument();
  await expect.element(reason).not.toBeInTheDocument();
  await rerender(draw([]));
  await expect.element(reason).toBeVisible();
  await expect.element(page.getByText("Loading...").first()).not.toBeInTheDocument();
});
