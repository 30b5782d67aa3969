import { expect, test, vi } from "vitest";
import { loadTexts } from "../../text/texts.ts";
import { SearchHeader } from "./SearchHeader.ts";

const english = await loadTexts("english");

function searchFor(text: string): SearchHeader {
  const header = new SearchHeader(() => english, "Members");
  header.openOrSubmitSearch();
  header.searchText = text;
  header.openOrSubmitSearch();
  return header;
}

test("after a search, the title shows the searched text, which the user can continue to edit", () => {
  const header = searchFor("north");
  expect([header.phase, header.title]).toEqual(["results", "Search: north"]);

  header.openOrSubmitSearch(true);
  expect([header.phase, header.searchText]).toEqual(["searching", "north"]);
});

test.each([
  ["invisible characters from a chat", "\u202aL'Hôpital\u202c", "L'Hôpital"],
  ["separate accents from a Mac", "Cafe\u0301\u00a0Noir", "Café Noir"],
  ["a full stop from dictation", "Germany north.", "Germany north"],
  ["a full stop that an iPhone writes for two spaces", "St. Pauli. ", "St. Pauli"],
  ["a full stop from Japanese dictation", "大阪。", "大阪"],
  ["only a full stop, which stays", ".", "."],
])("the searched text is normalised: %s", (_, typed, expected) => {
  expect(searchFor(typed).searchText).toBe(expected);
});

test("a new search starts with an empty field", () => {
  const header = searchFor("north");
  header.openOrSubmitSearch();
  expect(header.searchText).toBe("");
});

test("a listener can keep the search field open", () => {
  const header = new SearchHeader(() => english, "Members");
  header.events.on("searchentered", (_, text) => text.length > 2);
  header.openOrSubmitSearch();
  header.searchText = "no";
  header.openOrSubmitSearch();
  expect([header.phase, header.title]).toEqual(["searching", "Members"]);
});

test("clearing a search fires an event and keeps the title", () => {
  const header = searchFor("north");
  const onCleared = vi.fn();
  header.events.on("searchcleared", onCleared);
  header.clearSearch();
  expect([header.phase, header.title]).toEqual(["idle", "Search: north"]);
  expect(onCleared).toHaveBeenCalledOnce();
});
