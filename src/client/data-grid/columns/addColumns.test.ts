import { expect, it } from "vitest";
import { type HeaderNode, readHeaders } from "../gridData.ts";
import { addColumns } from "./addColumns.ts";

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
  ["a column of names for each new level", [second, third], ["member", "member_2", "member_3"]],
  [
    "a column for the third level, even if there is none for the second",
    [third],
    ["member", "member_3"],
  ],
  [
    "a column for a level whose number the server doesn't send",
    [{ dataIndex: "member_2" }],
    ["member", "member_2"],
  ],
])("adds %s", (_, added, members) => {
  expect(names(addColumns(headers, added, order, ["G"]))).toEqual([
    ...members,
    ["sales", "sales_last"],
    "units",
  ]);
});

it("adds the columns of a group in the server's order, and each only once", () => {
  const added = [
    { dataIndex: "sales_this", groupDataIndex: "sales" },
    { dataIndex: "sales_mix", groupDataIndex: "sales" },
    { dataIndex: "units" },
  ];
  const once = addColumns(headers, added, order, undefined);
  expect(names(once)).toEqual([
    "member",
    ["sales", "sales_this", "sales_last", "sales_mix"],
    "units",
  ]);
  expect(names(addColumns(once, added, order, undefined))).toEqual(names(once));
});

it("doesn't add a column that exists with another id", () => {
  const named = readHeaders([{ id: "S", columns: [{ id: "S-1", dataIndex: "sales_this" }] }]);
  const added = [{ dataIndex: "sales_this", groupDataIndex: "S" }];
  expect(addColumns(named, added, order, undefined)).toEqual(named);
});

it("without an order from the server, adds names after the other names, and the description after the first", () => {
  const described = readHeaders([
    { dataIndex: "member", groupBy: 1 },
    { dataIndex: "sales" },
    { dataIndex: "kdesc", headerSubType: "description" },
  ]);
  const placed = addColumns(described, [second, { dataIndex: "units" }], undefined, undefined);
  expect(names(placed)).toEqual(["member", "kdesc", "member_2", "sales"]);
});
