import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { GlobalFilterSummary } from "./GlobalFilterSummary.tsx";
import type { GlobalFilters } from "./GlobalFilters.ts";
import type { GlobalFilterRow } from "./globalFilterRows.ts";

const texts = await loadTexts("english");
const members = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ name: `<b>${index + 1}`, value: `M-${index}` }));

test.each<[string, Partial<GlobalFilterRow>, string[]]>([
  ["all members", { members: [] }, ["Store (0)", "All"]],
  ["excluded members", { members: members(1), isExcluded: true }, ["Store (1) - Excluded", "<b>1"]],
  ["many members", { members: members(12) }, ["Store (12)", "<b>10", "+2"]],
  ["a collection", { collectionName: "Ports" }, ["Store", "Ports"]],
])("the home page shows a locked filter with %s", async (_, row, shown) => {
  const rows = [{ filterId: "1 1", dim: "Store", isExcluded: false, ...row }];
  await render(
    <TextsProvider texts={texts}>
      <GlobalFilterSummary global={{ rows } as unknown as GlobalFilters} />
    </TextsProvider>,
  );
  for (const text of shown)
    await expect.element(page.getByText(text, { exact: true })).toBeVisible();
  await expect.element(page.getByText("<b>11", { exact: true })).not.toBeInTheDocument();
});
