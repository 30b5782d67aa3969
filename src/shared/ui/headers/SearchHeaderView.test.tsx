import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { loadTexts } from "../../text/texts.ts";
import { TextsProvider } from "../TextsContext.tsx";
import { SearchHeader } from "./SearchHeader.ts";
import { SearchHeaderView } from "./SearchHeaderView.tsx";
import "../design.css";

async function openSearch(): Promise<SearchHeader> {
  const texts = await loadTexts("english");
  const header = new SearchHeader(() => texts, "Stores");
  await render(
    <TextsProvider texts={texts}>
      <SearchHeaderView header={header} />
    </TextsProvider>,
  );
  await hand.tap(page.getByRole("button", { name: "Search" }));
  return header;
}

test("the typed text stays when the user changes the search settings", async () => {
  const header = await openSearch();
  await hand.fill(page.getByRole("textbox"), "S-0");
  await hand.tap(page.getByRole("button", { name: "Settings" }));
  await userEvent.selectOptions(page.getByLabelText("View"), "Host code");
  await userEvent.selectOptions(page.getByLabelText("Search Type"), "Starts With");
  await hand.tap(page.getByText("Case Sensitive"));
  await hand.tap([innerWidth / 2, innerHeight - 20]);
  const searchSettings = { viewBy: "1", searchType: "start", caseSensitive: true };
  await expect.poll(() => header).toMatchObject({ searchSettings, searchText: "S-0" });
});

test("text that a script writes into the search field counts", async () => {
  const header = await openSearch();
  const field = await page.getByRole("textbox").findElement();
  Object.assign(field, { value: "Ghent" });
  field.dispatchEvent(new InputEvent("input", { bubbles: true }));
  expect(header.searchText).toBe("Ghent");
});
