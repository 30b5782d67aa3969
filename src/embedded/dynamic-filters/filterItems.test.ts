import { expect, test } from "vitest";
import { filterLabelOf } from "./filterItems.ts";

test.each([
  [{ dimensionDescription: "Region", keyDescription: "Store" }, "Region (2)"],
  [{ dimensionDescription: null, keyDescription: "Store" }, "Store (2)"],
  [{ name: "Store.<em>Region</em>" }, "Store.Region (2)"],
])(
  "a filter is named after its dimension or key, with the number of members: %j",
  (names, expected) => {
    const members = [{ value: "1" }, { value: "2" }];
    expect(filterLabelOf({ collectionSubType: "anonymous", members, ...names })).toBe(expected);
  },
);
