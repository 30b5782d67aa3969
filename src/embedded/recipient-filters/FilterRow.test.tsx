import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { FilterRow } from "./FilterRow.tsx";
import { RecipientFilters } from "./RecipientFilters.ts";

const texts = await loadEmbeddedTexts("english");

test.each([
  { collectionSubType: "savedCollection", collection: { id: 3, name: "Strong" } },
  { collectionSubType: "dynamicFilter", name: "Strong" },
])("a collection that nobody has described goes by its name: $collectionSubType", async (given) => {
  const item = { ...given, type: "collection", keyDimText: "<em>Region</em>", displayText: null };
  const filters = new RecipientFilters({ initialFilterItemsArray: [item] } as never);
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <FilterRow item={item as never} filters={filters} />
    </EmbeddedTextsProvider>,
  );
  await expect.element(page.getByRole("listitem")).toHaveTextContent(/^Region.*Strong/);
});
