import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import type { TappedMember } from "../../widgets/TappedMember.ts";
import { Widget } from "../../widgets/Widget.ts";
import { listMemberNames } from "./listMemberNames.ts";

const texts = await loadTexts("english");
const dateRanges = [{ startDate: "2023-03-01T00:00:00", endDate: "2024-02-29T00:00:00" }];
const region = { keyName: "Store", dimName: "Region", displayText: "Regions" };
const header = (id: string, more: object) => ({
  swapGrid: { rows: { headerMap: { [id]: { text: "Sales", ...more } } } },
});

test.each<[string, object, Partial<TappedMember>, string]>([
  [
    "its key and dimension",
    { tooltipData: { groupBy: region } },
    { name: "North" },
    "Store.Region: North",
  ],
  [
    "its collection",
    { tooltipData: { groupBy: { ...region, collectionId: "C" } } },
    { name: "North" },
    "Regions: North",
  ],
  [
    "the level of its row",
    {
      tooltipData: { groupBy: region },
      selectedBys: [
        { drillOrder: 2, keyName: "Store" },
        { drillOrder: 1, ...region },
      ],
    },
    {
      name: "Bremen",
      path: [
        { keyDim: {}, hostCodes: [] },
        { keyDim: {}, hostCodes: [] },
      ],
    },
    "Store: Bremen",
  ],
  [
    "the level of its bar",
    {
      tooltipData: { groupBy: region },
      selectedBys: [
        { drillOrder: 1, ...region },
        { drillOrder: 2, keyName: "Store" },
      ],
    },
    { name: "Bremen", drillActions: [{ hostCode: "N" }, { hostCode: "B" }] },
    "Store: Bremen",
  ],
  [
    "both members of its cell",
    { tooltipData: { groupBy: region } },
    {
      name: "Garden",
      drillActions: [
        { keyDim: region, memberDescription: "North" },
        { keyDim: { keyName: "Product" }, memberDescription: "Garden", isCrossBy: true },
      ],
    },
    "Store.Region: North,Product: Garden",
  ],
  ["the months of its widget", { tooltipData: { dateRanges } }, {}, "Date Range: 03/2023-02/2024"],
  [
    "its own date",
    { tooltipData: { dateRanges } },
    { dataFields: [{ fieldName: "", fieldValue: "", dateString: "May" }] },
    "Date Range: May",
  ],
  [
    "its name in a gauge",
    { type: "gauge", tooltipData: { dateRanges } },
    { name: "North" },
    "Member Name: North",
  ],
  [
    'the row header of a widget with the field "grid"',
    { grid: header("m1", { headerType: "measure" }).swapGrid },
    { row: { rowId: "m1" } },
    "Measure: Sales",
  ],
  [
    'the row header of a widget with the field "swapGrid"',
    { tooltipData: { groupBy: region }, ...header("m1", { headerType: "measure" }) },
    { row: { rowId: "m1" } },
    "Measure: Sales",
  ],
])("the card of a member shows %s", (_, widget, member, expected) => {
  const tapped = { hostCode: undefined, name: "", dataFields: [], ...member };
  const headings = listMemberNames(new Widget({ id: 1, ...widget }), tapped, texts);
  expect(headings.map(({ label, name }) => `${label}: ${name}`).join()).toBe(expected);
});
