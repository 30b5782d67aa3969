import { expect, onTestFinished, test } from "vitest";
import { cdp, page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { contrastRatio, parseColor } from "../../shared/charts/colors.ts";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { FilterRow } from "./FilterRow.tsx";
import { RecipientFilters } from "./RecipientFilters.ts";
import "../../shared/ui/design.css";
import "./recipient-filters.css";

const texts = await loadEmbeddedTexts("english");

test.each([
  { collectionSubType: "savedCollection", collection: { id: 3, name: "Strong" } },
  { collectionSubType: "dynamicFilter", name: "<em>Strong</em>" },
])("a filter without a description shows its name: $collectionSubType", async (given) => {
  const item = { ...given, type: "collection", keyDimText: "<em>Region</em>", displayText: null };
  const filters = new RecipientFilters({ initialFilterItemsArray: [item] } as never);
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <FilterRow item={item as never} filters={filters} />
    </EmbeddedTextsProvider>,
  );
  await expect.element(page.getByRole("listitem")).toHaveTextContent(/^Region\s*Strong$/);
});

test("if the user prefers more contrast, the members of a filter are readable", async () => {
  const features = [{ name: "prefers-contrast", value: "more" }];
  await cdp().send("Emulation.setEmulatedMedia", { features });
  onTestFinished(async () => {
    await cdp().send("Emulation.setEmulatedMedia", { features: [] });
  });
  const item = { collectionSubType: "anonymous", members: [{ name: "Benelux" }] };
  const filters = new RecipientFilters({ initialFilterItemsArray: [item] } as never);
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <FilterRow item={item as never} filters={filters} />
    </EmbeddedTextsProvider>,
  );
  const { backgroundColor, color } = getComputedStyle(page.getByText("Benelux").element());
  const [ground, text] = [parseColor(backgroundColor), parseColor(color)];
  expect(ground && text && contrastRatio(ground, text)).toBeGreaterThan(4.5);
});
