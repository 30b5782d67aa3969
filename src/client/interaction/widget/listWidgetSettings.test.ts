import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { Widget } from "../../widgets/Widget.ts";
import { listWidgetSettings } from "./listWidgetSettings.ts";

const texts = await loadTexts("english");
const describe = (widgetData: object) =>
  Object.fromEntries(
    listWidgetSettings(new Widget(widgetData), texts).map(({ name, value }) => [name, value]),
  );
const withData = (tooltipData: object) => describe({ tooltipData });
const measures = (...parameterResponses: object[]) =>
  describe({ context: { parameters: { parameterResponses } } }).measuresField;

test("a widget without data from the server has no settings", () => {
  expect(describe({})).toEqual({});
  expect(withData({})).toEqual({ filtersBtn: "None" });
});

test.each<[string, object, object]>([
  [
    "all groups on one line",
    { groupBys: [{ displayText: "Region" }, { displayText: "Store" }], groupBy: {} },
    { groupByBtn: "Region / Store" },
  ],
  ["a single group", { groupBy: { displayText: "Region" } }, { groupByBtn: "Region" }],
  [
    "each modifier on its own line",
    { dateSelectorInactive: true, filtersInactive: true, conversionTables: ["VAT", "Plan"] },
    { modifiers: "Date Selector Inactive\nFilters Inactive\nVAT, Plan" },
  ],
  [
    "all date ranges",
    {
      dateRanges: [
        { startString: "1 Jan", endString: "3 Jan", unitString: "3 days" },
        { startString: "1 Feb", endString: "3 Feb" },
        { startString: "1 Mar" },
      ],
    },
    { startDate: "1 Jan - 3 Jan (3 days)", endDate: "1 Feb - 3 Feb", startDate2: "1 Mar" },
  ],
  ["no values of unexpected types", { sortInfo: 7, groupBys: null, dateRanges: "x" }, {}],
])("the card shows %s", (_, data, expected) => {
  expect(withData(data)).toEqual({ ...expected, filtersBtn: "None" });
});

test("a cross tab without groups still has a line for them, so that the user can add some", () => {
  expect(describe({ selectedBys: [{ drillOrder: -1 }], tooltipData: {} }).groupByBtn).toBe("None");
});

test("the names of members are escaped in the text of the filters", () => {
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

test("each visible measure is listed once, with its custom name if it has one", () => {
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
