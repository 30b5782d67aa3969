import { expect, test } from "vitest";
import { readDateFilters } from "./dateFilters.ts";

const ofDates = { group: "date", dateSetupId: "1", name: "Store" };
const empty = { ...ofDates, type: "tempCollection", memberCount: 0, displayText: "All" };
const full = { ...ofDates, memberCount: 30, members: [{ name: "Cork" }, { name: 7 }] };

test.each([
  ["contains the names of the selected members", [full], [{ pills: ["Cork", "7"], count: 30 }]],
  [
    "contains the members of a collection",
    [{ ...full, type: "collection", displayText: "Ports" }],
    [{ pills: ["Cork", "7"], count: 30 }],
  ],
  [
    "contains the name of a collection if its members are unknown",
    [{ ...full, type: "collection", members: [], displayText: "Ports" }],
    [{ pills: ["Ports"], count: 1 }],
  ],
  [
    "contains the server's text for a filter without members",
    [full, empty],
    [{}, { pills: ["All"] }],
  ],
  ["is empty if no filter has members", [empty, empty], []],
  [
    "shows that a collection is excluded",
    [{ ...ofDates, type: "collection", memberCount: 0, displayText: "Ports", isExclude: true }],
    [{ pills: ["Ports"], isExcluded: true }],
  ],
  [
    "contains filters whose date setup has a number as its id",
    [{ ...full, dateSetupId: 1 }],
    [{ count: 30 }],
  ],
  ["leaves out filters for other dates", [{ ...full, dateSetupId: "2" }], []],
  ["leaves out filters of the whole widget", [{ ...full, group: "widget" }], []],
])("the list of filters %s", (_, filters, expected) => {
  expect(readDateFilters(filters, "1")).toMatchObject(expected);
});
