import { expect, test } from "vitest";
import { encodeBase64 } from "../../../shared/core/base64.ts";
import { createAreaDrillStep, createAreaFilterStep } from "./areaSteps.ts";

const KEY = { keyId: 12, dimId: 3 };
const CODE = "Café 1";
const drilled = { group: "breadcrumb", ...KEY, memberHostCodes: [encodeBase64(CODE)] };

test("a drill into an area sends host codes decoded if the server expects them so", () => {
  const widgetFilter = { group: "workspace", type: "filterWidget", ...KEY };
  const codesOf = (...filters: object[]) =>
    createAreaDrillStep(
      filters.map((filter) => ({ ...filter })),
      KEY,
    )?.hostCodes;
  expect(codesOf(drilled)).toEqual(drilled.memberHostCodes);
  expect(codesOf(drilled, widgetFilter)).toEqual([CODE]);
  expect(codesOf({ ...drilled, type: "filterWidget" })).toEqual([CODE]);
  const members = [{ value: "S-01" }, { value: "S-02" }];
  expect(codesOf({ group: "breadcrumb", ...KEY, members })).toEqual(["S-01", "S-02"]);
  // This code looks like base64, but the members of such a filter have already been decoded.
  const decoded = { type: "filterWidget", members: [{ value: "S001" }] };
  expect(codesOf({ group: "breadcrumb", ...KEY, ...decoded })).toEqual(["S001"]);
});

test.each([
  ["another group", { group: "widget" }],
  ["another key", { keyId: 13 }],
  ["another dimension", { dimId: undefined }],
  ["a collection", { collection: { id: 1 } }],
])("a filter for %s isn't used to repeat the filter by an area", (_, more) => {
  const filter = { group: "workspace", ...KEY };
  expect(createAreaFilterStep([filter], KEY)).toEqual({
    action: "applyselections",
    filterItem: filter,
  });
  expect(createAreaFilterStep([{ ...filter, keyId: "12", dimId: "3" }], KEY)).toBeDefined();
  expect(createAreaFilterStep([{ ...filter, ...more }], KEY)).toBeUndefined();
});
