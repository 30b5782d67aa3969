import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { describeDateFilters } from "./describeDateFilters.ts";

const ofDates = { group: "date", dateSetupId: "1", name: "Store" };
const collection = { ...ofDates, type: "collection", collectionName: "Ports", memberCount: 0 };

test.each([
  [
    "a filter is described by the number of its members",
    { ...ofDates, type: "filterWidget", memberCount: 3 },
    ["Store: 3"],
  ],
  ["a filter without a selection is left out", { ...ofDates, type: "filterWidget" }, []],
  ["a saved collection is described by its name", collection, ["Store: Ports"]],
  [
    "a saved collection with a number of members is left out",
    { ...collection, memberCount: 3 },
    [],
  ],
  [
    "an excluded selection is labelled as excluded",
    { ...collection, isExclude: true },
    ["Store: Excluded - Ports"],
  ],
])("%s", async (_, filter, expected) => {
  expect(describeDateFilters([filter], "1", await loadTexts("english"))).toEqual(expected);
});
