import { expect, test } from "vitest";
import { readGroupBys } from "./groupBys.ts";
import { type AvailableGroupBy, buildGroupByTree } from "./groupByTree.ts";

const cubes = {
  cubes: [{ id: 7, description: "Sales" }],
  cubeId: 7,
  texts: { CUBE_SELECTION: "", IDS_ST_CUBE: "Cube" },
};
const write = ({ text, children }: AvailableGroupBy): string =>
  children ? `${text}(${children.map(write).join(" ")})` : text;
const build = (bys: readonly object[], known = cubes) =>
  buildGroupByTree(readGroupBys(bys) ?? [], known).map(write);

test("there is a folder for each key, in which the key itself is first, and a last one for line items", () => {
  const store = { keyId: 9, keyDescription: "Stores" };
  const item = { byType: "lineItem", cubeDescription: "Sales" };
  const bys = [
    { ...item, keyId: 1, displayText: "Invoice" },
    { ...store, dimId: 2, displayText: "Region", index: 5 },
    { ...store, dimId: 1, displayText: "Size", index: 4 },
    { ...store, displayText: "Store", index: 6 },
    { keyId: 3, keyDescription: "Products", displayText: "Product", index: 1 },
    { ...item, keyId: 2, cubeDescription: "Other", displayText: "Line" },
  ];
  expect(build(bys)).toEqual([
    "Sales(Sales)",
    "Products(Product)",
    "Stores(Store Size Region)",
    "Sales Cube(Invoice Line)",
  ]);
  expect(build([], { ...cubes, cubeId: 8 })).toEqual([]);
});

test("a dimension with collections is a folder, and collections without their dimension are left out", () => {
  const region = { keyId: 1, keyDescription: "Store", dimId: 2, displayText: "Region" };
  const collection = { ...region, collectionId: "c1", displayText: "Coast" };
  const other = { ...collection, dimId: 3 };
  expect(build([collection, region, other]).slice(1)).toEqual(["Store(Region(Region Coast))"]);
});
