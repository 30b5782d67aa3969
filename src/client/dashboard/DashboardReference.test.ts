import { expect, test } from "vitest";
import {
  identifyingFieldsOf,
  readReference,
  referenceToRequestFields,
} from "./DashboardReference.ts";

const ID = "3f2b8c1e-5a4d-4e6f-9b7a-0c1d2e3f4a5b";
const NEW_ID = "00000000-0000-0000-0000-000000000000";

test.each<[string, string, object | undefined]>([
  ["an id", ID, { id: ID }],
  ["the id of a new dashboard", NEW_ID, { id: NEW_ID }],
  ["an id in capital letters", ID.toUpperCase(), { id: ID.toUpperCase() }],
  [
    "an id in a newer format",
    ID.replace("-4e6f-", "-7e6f-"),
    { id: ID.replace("-4e6f-", "-7e6f-") },
  ],
  [
    "a link with a name",
    "&dashboard=Sales%20Q1&categoryId=3&dbType=published",
    { dashboard: "Sales Q1", categoryId: "3", type: "published" },
  ],
  [
    "a link with an id and filters",
    `&id=${ID}&filters=store,region,7&filterSelections=b,a||x`,
    { id: ID, filters: "7,store", filteredSelections: "x|a,b" },
  ],
  ['a link without a leading "&"', `id=${ID}`, { id: ID }],
  ["an encoded object", encodeURIComponent('{"path":"/a"}'), { path: "/a" }],
  ["an encoded list, which is not a reference", "%5B1%5D", undefined],
  ["a shared file", "abc.dash", { sharedDashboardFile: "abc.dash" }],
  ["a folder", "%2FSales%20Reports%2F", undefined],
  ["a text that can't be decoded", "%", undefined],
])("reads %s", (_, reference, expected) => {
  expect(readReference(reference)).toEqual(expected);
});

test("the widget to which a link leads is only sent with the first request, as a widget state", () => {
  const reference = { id: ID, showWidget: 12, widgetMode: "grid", filters: "1", secret: "x" };
  const { widgetStates, ...others } = referenceToRequestFields(reference);
  expect(JSON.parse(String(widgetStates))).toEqual([
    { id: 12, isActive: true, mode: "grid", isMaximized: false },
  ]);
  expect(others).toEqual({ id: ID, widgetMode: "grid", filters: "1" });
  expect(identifyingFieldsOf(reference)).toEqual({ id: ID, widgetMode: "grid" });
});
