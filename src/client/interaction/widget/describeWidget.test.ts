import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { Widget } from "../../widgets/Widget.ts";
import { describeWidget } from "./describeWidget.ts";

const texts = await loadTexts("english");
const describe = (given: object) =>
  Object.fromEntries(
    describeWidget(new Widget(given), texts).map(({ name, value }) => [name, value]),
  );
const withData = (tooltipData: object) => describe({ tooltipData });
const measures = (...parameterResponses: object[]) =>
  describe({ context: { parameters: { parameterResponses } } }).measuresField;

test("a widget of which the server tells nothing has no lines", () => {
  expect(describe({})).toEqual({});
  expect(withData({})).toEqual({ filtersBtn: "None" });
});

test.each<[string, object, object]>([
  [
    "groups side by side",
    { groupBys: [{ displayText: "Region" }, { displayText: "Store" }], groupBy: {} },
    { groupByBtn: "Region / Store" },
  ],
  [
    "the one group without others",
    { groupBy: { displayText: "Region" } },
    { groupByBtn: "Region" },
  ],
  [
    "modifiers below each other",
    { dateSelectorInactive: true, filtersInactive: true, conversionTables: ["VAT", "Plan"] },
    { modifiers: "Date Selector Inactive\nFilters Inactive\nVAT, Plan" },
  ],
  [
    "each range of dates",
    {
      dateRanges: [
        { startString: "1 Jan", endString: "3 Jan", unitString: "3 days" },
        { startString: "1 Feb", endString: "3 Feb" },
        { startString: "1 Mar" },
      ],
    },
    { startDate: "1 Jan - 3 Jan (3 days)", endDate: "1 Feb - 3 Feb", startDate2: "1 Mar" },
  ],
  ["nothing of what is no text", { sortInfo: 7, groupBys: null, dateRanges: "x" }, {}],
])("the card shows %s", (_, data, expected) => {
  expect(withData(data)).toEqual({ ...expected, filtersBtn: "None" });
});

test("a cross tab without groups still has a line that leads to them", () => {
  expect(describe({ selectedBys: [{ drillOrder: -1 }], tooltipData: {} }).groupByBtn).toBe("None");
});

test("filters are told as a message, whatever the names of their members", () => {
  const filters = [
    {
      keyDim: { keyDescription: "Store", dimensionDescription: "Region" },
      filters: [
        { members: [{ name: "<b>North</b>", hostCode: "N" }, { hostCode: "S" }], exclude: true },
        { collectionName: "Top", members: [{ name: "Ghent" }] },
      ],
    },
    { keyDim: { keyDescription: "Product" }, filters: [{ dynamicFilter: "<b>Sales</b> &gt; 5" }] },
    { keyDim: { keyDescription: "Segment" }, filters: [{ collectionName: "New", exclude: true }] },
  ];
  expect(withData({ filters }).filtersBtn).toBe(
    "Store.Region: (Excluding) &lt;b>North&lt;/b>, S\nTop : Ghent\nProduct: <b>Sales</b> &gt; 5" +
      "\nSegment: (Excluding) New",
  );
});

test("each measure is named once, whatever the server calls it, unless it is hidden", () => {
  const measure = (measureId: number, more: object) => ({ type: "measure", measureId, ...more });
  const [sales, again] = [1, 2].map((id) => measure(id, { fieldName: "Sales" }));
  expect(
    measures(
      sales as object,
      measure(1, { fieldName: "Sales of last year" }),
      again as object,
      measure(3, { fieldName: "Costs", customFieldName: "Own costs" }),
      measure(4, { fieldName: "Part", parentId: 3 }),
      measure(5, { fieldName: "Margin", isHidden: true }),
      { type: "dimension", dimId: 1, keyId: 2, fieldName: "Region" },
      { type: "description", isValidForContext: true, description: "Colour" },
    ),
  ).toBe("Sales, Own costs, Colour");
  expect(measures(measure(5, { fieldName: "Margin", isHidden: true }))).toBe("None");
  expect(measures({ type: "dataField", measureId: 6, fieldName: "Trips" })).toBe("Trips");
});
