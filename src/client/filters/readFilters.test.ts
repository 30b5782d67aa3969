import { expect, test } from "vitest";
import { loadTexts } from "../../shared/text/texts.ts";
import { Features } from "../connection/Features.ts";
import { type DashboardResponse, readDashboardAnswer } from "../dashboard/DashboardResponse.ts";
import { addMissingFilterList, readFilters } from "./readFilters.ts";
import { selectionFields } from "./selections.ts";

const texts = await loadTexts("english");

const read = (response: DashboardResponse, hasCollections = true) =>
  readFilters(response, hasCollections, texts) ?? [];

test("the option to compare no prices is recognised in all languages", () => {
  const [filter] = read({
    filterList: [{ type: "equivWidget" }],
    equivFilter: {
      value: "Keine(s)",
      equivFilter: { equivs: [{ name: "q1", description: "Prices of Q1" }] },
    },
  });
  expect(filter?.members).toEqual([{ name: "None", value: "", selected: true }]);
  expect(filter?.options).toEqual([
    { name: "None", value: "", description: "None" },
    { name: "Prices of Q1", value: "q1", description: "Prices of Q1" },
  ]);
});

test("years that the server sends as numbers can be used in filters", () => {
  const year = { name: 2026, value: 2026, description: 2026 };
  const data = {
    filterList: [
      { type: "filterWidget", displayText: 2026, members: [year] },
      { type: "dateWidget" },
      { type: "equivWidget" },
    ],
    dateFilter: { value: 2026, dateFilter: { dates: [2027, 2026] } },
    equivFilter: { value: 2026, equivFilter: { equivs: [year] } },
  };
  const answer = readDashboardAnswer({ ok: true, data });
  const filters = answer.ok && answer.data ? read(answer.data) : [];
  expect(filters.map((filter) => filter.summarize(texts))).toEqual(["2026", "2026", "2026"]);
  expect(filters.map(({ chosenMembers }) => chosenMembers[0]?.value)).toEqual([
    "2026",
    "2026",
    "2026",
  ]);
});

test("the applied dates are selected only once, even if the server sends them twice", () => {
  const response: DashboardResponse = {
    filterList: [{ type: "dateWidget", members: [{ name: "Today", value: "Today" }] }],
    dateFilter: { value: "Today", dateFilter: { dates: ["Today", "Year"] } },
  };
  expect(read(response)[0]?.members).toHaveLength(1);
});

test.each(["filterWidget", "dateWidget", "equivWidget"])(
  "invalid members of a %s are ignored, and the dashboard opens",
  (type) => {
    const choices = { dateFilter: { value: "Year" }, equivFilter: { value: "At 2024" } };
    for (const members of [7, "x", {}, [null]]) {
      const response = { filterList: [{ type, members }], ...choices };
      const without = { filterList: [{ type }], ...choices };
      expect(read(response)[0]?.chosenMembers ?? []).toEqual(read(without)[0]?.chosenMembers ?? []);
    }
  },
);

const asWidget = { id: 7, type: "dimensionFilter", title: "Region" };
const listed = { type: "dimensionFilter", title: "Store" };

test.each<[string, boolean, DashboardResponse, string[]]>([
  ["only as widgets", false, { widgets: [asWidget] }, ["Region"]],
  ["only as widgets, although it supports collections", true, { widgets: [asWidget] }, ["Region"]],
  [
    "in the older list and as widgets",
    true,
    { filters: [listed], widgets: [asWidget] },
    ["Store", "Region"],
  ],
  [
    "in the newer list, and others in the older one",
    true,
    { filterList: [listed], filters: [asWidget] },
    ["Store"],
  ],
])(
  "a dashboard opens with its filters if the server sends them %s",
  (_, hasCollections, response, titles) => {
    const filters = read(addMissingFilterList(response, hasCollections), hasCollections);
    expect(filters.map(({ title }) => title)).toEqual(titles);
  },
);

test.each([
  ["U3RvcmUgNDI=", "Store 42"],
  ["Bücher", "Bücher"],
  ["R-17", "R-17"],
  // Looks like base64, but doesn't decode to text.
  ["AAAA", "AAAA"],
  // Base64 would decode this to Hebrew letters.
  ["1500", "1500"],
])("the host code %s is read as %s", (value, code) => {
  const [filter] = read({ filterList: [{ type: "filterWidget", members: [{ value }] }] });
  expect(filter?.members?.[0]?.value).toBe(code);
});

const memberFilter = {
  type: "filterWidget",
  group: "workspace",
  keyId: 4,
  dimId: 2,
  displayText: "Region: North",
  members: [{ name: "North", value: "R-1" }],
  isExclude: true,
};
const oldFilter = {
  type: "dimensionFilter",
  id: 3,
  title: "Region",
  selectedOptions: [
    { name: "North", value: "R-1" },
    { name: "South", value: "R-2" },
  ],
  properties: { keyDim: { keyId: 4, dimensionId: 2 } },
};
const excludingFilter = {
  ...oldFilter,
  selectedOptions: [{ name: "N" }],
  dimFilterType: "exclude",
};
const YEAR = { name: "Year", value: "y", selected: true };
const dateFilter = { type: "dateFilter", options: [{ name: "Today", value: "t" }, YEAR] };

test.each([
  ["that includes members", { ...memberFilter, isExclude: false }, "Region: North"],
  ["that excludes members", memberFilter, "Excluded - Region: North"],
  [
    "whose text already says that it excludes members",
    { ...memberFilter, displayText: "Ausgeschlossen: N" },
    "Ausgeschlossen: N",
  ],
  [
    "that excludes a member with a similar name",
    { ...memberFilter, displayText: "Exclusive Gifts" },
    "Excluded - Exclusive Gifts",
  ],
  [
    "by an excluding collection",
    { type: "collection", displayText: "Paris", isExclude: true },
    "Excluded - Paris",
  ],
  [
    "by a formula",
    { type: "filterWidget", displayText: "Sales > 5", filterTreeFilter: { formulaString: "S" } },
    "Sales > 5",
  ],
  ["without selected members", { ...memberFilter, members: [] }, ""],
  ["in the older format", oldFilter, "Region (2)"],
  ["in the older format that excludes members", excludingFilter, "Excluded - N"],
  ["for dates", dateFilter, "Year"],
  ["for the first available dates", { ...dateFilter, options: [YEAR] }, "Year"],
  [
    "without dates for all widgets",
    { ...dateFilter, members: [{ name: "Own dates", value: "" }] },
    "",
  ],
  ["for prices", { type: "equivWidget", members: [{ name: "In 2023", value: "3" }] }, "In 2023"],
  ["without prices", { type: "equivWidget", members: [{ name: "None", value: "" }] }, ""],
  [
    "without prices in the older format",
    { type: "equivFilter", options: [{ name: "None", selected: true }] },
    "",
  ],
  ["in the older format with one member", { ...oldFilter, selectedOptions: [{ name: "N" }] }, "N"],
])("a dashboard summarises a filter %s", (_, item, summary) => {
  expect(read({ filterList: [item] })[0]?.summarize(texts)).toBe(summary);
});

test.each<[string, string[], object[], object]>([
  [
    "workspaceFilters",
    ["privateCollections", "globalFilterSets"],
    [memberFilter, { ...memberFilter, group: "widget", keyId: 9 }],
    { dimension: { "4 2": [{ value: "R-1", name: "North" }] }, isExcluded: { "4 2": true } },
  ],
  [
    "filterSelections",
    ["globalFilterSets"],
    [oldFilter, dateFilter],
    { dimension: { "4 2": ["R-1", "R-2"] }, date: "y", isExcluded: { "4 2": false } },
  ],
  ["filterSelections", [], [oldFilter], { dimension: { 3: ["R-1", "R-2"] } }],
])(
  "selections are sent as `%s` to a server with the features %j",
  (name, flags, items, selections) => {
    const features = new Features();
    features.setFlags(Object.fromEntries(flags.map((flag) => [flag, true])), "8.0.0");
    const hasCollections = flags.includes("privateCollections");
    const list = hasCollections ? { filterList: items } : { filters: items };
    const fields = selectionFields(read(list as DashboardResponse, hasCollections), features);
    expect(Object.keys(fields)).toEqual([name]);
    expect(JSON.parse(decodeURIComponent(String(fields[name])))).toEqual(selections);
  },
);
