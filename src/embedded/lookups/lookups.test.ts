import { expect, test } from "vitest";
import { findLookupEntries, searchEntries } from "./lookups.ts";

const entries = [
  { key: "1 Jan 2026", value: "2 Jan 2025" },
  { key: "25 Dec 2026", value: "26 Dec 2025" },
  { key: "3 Dec 2026", value: "4 Dec 2025" },
];

test.each([
  ["", [0, 1, 2]],
  ["  dec ", [1, 2]],
  ["25\tDEC 26 25", [1, 2]],
  ["2026 dec 3", [2]],
  ["Jan Dec", []],
  // The end of one date and the start of the other don't form a word.
  ["20262", []],
])("the search finds the pairs of dates that contain all words: %j", (text, found) => {
  expect(searchEntries(entries, text)).toEqual(found.map((index) => entries[index]));
});

test("unknown lookups and those without dates have no entries", () => {
  const lookups = [{ id: 7, advancedLookupEntries: entries }, { id: "b" }];
  const ids = [7, "7", "b", "c", undefined];
  expect(ids.map((id) => findLookupEntries(lookups, id).length)).toEqual([3, 3, 0, 0, 0]);
});
