import { expect, it } from "vitest";
import { type HeaderNode, readHeaders } from "../gridData.ts";
import { placeColumns } from "./placeColumns.ts";

const headers = readHeaders([
  { dataIndex: "member", groupBy: 1 },
  { dataIndex: "sales", columns: [{ dataIndex: "sales_last" }] },
  { dataIndex: "units" },
]);
const order = {
  "": ["member", "sales", "units"],
  sales: ["sales_this", "sales_last", "sales_mix"],
};
const second = { dataIndex: "member_2", groupBy: 2 };
const third = { dataIndex: "member_3", groupBy: 3 };

function names(nodes: readonly HeaderNode[]): unknown[] {
  return nodes.map(({ id, children }) => (children ? [id, ...names(children)] : id));
}

it.each([
  ["each level behind the one above", [second, third], ["member", "member_2", "member_3"]],
  ["a level whose server names no other", [third], ["member", "member_3"]],
  ["a level that names no number", [{ dataIndex: "member_2" }], ["member", "member_2"]],
])("places %s", (_, added, members) => {
  expect(names(placeColumns(headers, added, order, ["G"]))).toEqual([
    ...members,
    ["sales", "sales_last"],
    "units",
  ]);
});

it("places columns of a group among its own, and none twice", () => {
  const added = [
    { dataIndex: "sales_this", groupDataIndex: "sales" },
    { dataIndex: "sales_mix", groupDataIndex: "sales" },
    { dataIndex: "units" },
  ];
  const once = placeColumns(headers, added, order, undefined);
  expect(names(once)).toEqual([
    "member",
    ["sales", "sales_this", "sales_last", "sales_mix"],
    "units",
  ]);
  expect(names(placeColumns(once, added, order, undefined))).toEqual(names(once));
});

it("adds no column that is there under a name of its own", () => {
  const named = readHeaders([{ id: "S", columns: [{ id: "S-1", dataIndex: "sales_this" }] }]);
  const added = [{ dataIndex: "sales_this", groupDataIndex: "S" }];
  expect(placeColumns(named, added, order, undefined)).toEqual(named);
});

it("keeps the members together on servers that give no order, and one description behind", () => {
  const described = readHeaders([
    { dataIndex: "member", groupBy: 1 },
    { dataIndex: "sales" },
    { dataIndex: "kdesc", headerSubType: "description" },
  ]);
  const placed = placeColumns(described, [second, { dataIndex: "units" }], undefined, undefined);
  expect(names(placed)).toEqual(["member", "kdesc", "member_2", "sales"]);
});
