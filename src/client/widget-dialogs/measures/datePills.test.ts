import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { datePills } from "./datePills.ts";

const ofDates = { group: "date", dateSetupId: "1", name: "Store" };
const collection = { ...ofDates, type: "collection", collectionName: "Ports", memberCount: 0 };

test.each([
  ["how many members pass", { ...ofDates, type: "filterWidget", memberCount: 3 }, ["Store: 3"]],
  ["nothing of a filter that lets all pass", { ...ofDates, type: "filterWidget" }, []],
  ["a collection by its name", collection, ["Store: Ports"]],
  ["nothing of a collection whose members are counted", { ...collection, memberCount: 3 }, []],
  ["what is left out", { ...collection, isExclude: true }, ["Store: Excluded - Ports"]],
])("of the filters of dates, a group of measures tells %s", async (_, filter, expected) => {
  expect(datePills([filter], "1", await loadTexts("english"))).toEqual(expected);
});
