import { expect, test } from "vitest";
import { readDateFilters } from "./dateFilters.ts";

const ofDates = { group: "date", dateSetupId: "1", name: "Store" };
const empty = { ...ofDates, type: "tempCollection", memberCount: 0, displayText: "All" };
const full = { ...ofDates, memberCount: 30, members: [{ name: "Cork" }, { name: 7 }] };

test.each([
  ["names the members that the server names", [full], [{ pills: ["Cork", "7"], count: 30 }]],
  [
    "names those of a collection as well",
    [{ ...full, type: "collection", displayText: "Ports" }],
    [{ pills: ["Cork", "7"], count: 30 }],
  ],
  [
    "names a collection whose members are only counted",
    [{ ...full, type: "collection", members: [], displayText: "Ports" }],
    [{ pills: ["Ports"], count: 1 }],
  ],
  ["says in the server's words that there are none", [full, empty], [{}, { pills: ["All"] }]],
  ["is nothing while there is nothing but empty ones", [empty, empty], []],
  [
    "names a collection that is left out",
    [{ ...ofDates, type: "collection", memberCount: 0, displayText: "Ports", isExclude: true }],
    [{ pills: ["Ports"], isExcluded: true }],
  ],
  ["knows dates whose id is a number", [{ ...full, dateSetupId: 1 }], [{ count: 30 }]],
  ["leaves out those of other dates", [{ ...full, dateSetupId: "2" }], []],
  ["leaves out those of the widget", [{ ...full, group: "widget" }], []],
])("the list of filters %s", (_, filters, expected) => {
  expect(readDateFilters(filters, "1")).toMatchObject(expected);
});
