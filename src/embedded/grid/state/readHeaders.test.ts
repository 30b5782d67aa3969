import { expect, test } from "vitest";
import { readHeaders, readPaging, readSortInfo } from "./readHeaders.ts";

test("fields of headers with an unexpected type are ignored", () => {
  const item = { name: "sort", viewer: true, checked: null };
  const given = {
    headerTrees: [null, { id: 7 }, { id: "sales", children: [{ id: null }, { id: "plan" }] }],
    headerMap: {
      sales: { text: "Sales", dataIndex: 7, menuItems: [null, { name: 3 }, item] },
      plan: { dataIndex: "plan", menuItems: "", deltaIds: [null, { item1: "a", item2: "b" }] },
      none: null,
    },
  };
  expect(readHeaders(given)).toEqual({
    headerTrees: [{ id: "sales", children: [{ id: "plan" }] }],
    headerMap: {
      sales: { text: "Sales", menuItems: [{ name: "sort", viewer: true }] },
      plan: { dataIndex: "plan", deltaIds: [{ item1: "a", item2: "b" }] },
    },
  });
  expect(readHeaders(null)).toBeUndefined();
  expect(readSortInfo({ field: "sales", direction: 7 })).toEqual({ field: "sales" });
  expect(readPaging({ pageSize: "100", totalPages: null })).toEqual({
    currentPage: 1,
    pageSize: 100,
  });
});
