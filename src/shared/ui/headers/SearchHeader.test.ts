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

test("an entered search shows in the title and can be gone on with", () => {
  const header = searchFor("north");
  expect([header.phase, header.title]).toEqual(["results", "Search: north"]);

  header.openOrSubmitSearch(true);
  expect([header.phase, header.searchText]).toEqual(["searching", "north"]);
});

test.each([
  ["a chat marks them", "\u202aL'Hôpital\u202c", "L'Hôpital"],
  ["a Mac copies them", "Cafe\u0301\u00a0Noir", "Café Noir"],
  ["they are dictated", "Germany north.", "Germany north"],
  ["an iPhone writes two blanks", "St. Pauli. ", "St. Pauli"],
  ["they are dictated in Japanese", "大阪。", "大阪"],
  ["they are nothing else", ".", "."],
])("names are found as %s", (_, typed, meant) => {
  expect(searchFor(typed).searchText).toBe(meant);
});

test("a new search starts empty", () => {
  const header = searchFor("north");
  header.openOrSubmitSearch();
  expect(header.searchText).toBe("");
});

test("a listener can keep the search open", () => {
  const header = new SearchHeader(() => english, "Members");
  header.events.on("searchentered", (_, text) => text.length > 2);
  header.openOrSubmitSearch();
  header.searchText = "no";
  header.openOrSubmitSearch();
  expect([header.phase, header.title]).toEqual(["searching", "Members"]);
});

test("clearing tells the listeners and leaves the title to them", () => {
  const header = searchFor("north");
  const onCleared = vi.fn();
  header.events.on("searchcleared", onCleared);
  header.clearSearch();
  expect([header.phase, header.title]).toEqual(["idle", "Search: north"]);
  expect(onCleared).toHaveBeenCalledOnce();
});
