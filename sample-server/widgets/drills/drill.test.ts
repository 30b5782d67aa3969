import { expect, it } from "vitest";
import { makeCompany } from "../../company/company.ts";
import { replay } from "./drill.ts";

const company = makeCompany();
const { region, store, department } = company.dimensions;

const intoBenelux = { keyId: 1, dimensionId: 1, dimensionName: "Region", hostCode: "R-2" };
const intoGhent = {
  path: [
    { keyDim: { keyId: 1, dimensionId: 1 }, hostCodes: ["R-2"] },
    { keyDim: { keyId: 1 }, hostCodes: ["S-09"] },
  ],
};
const intoCell = {
  drillActions: [
    { keyDim: { keyId: 1, dimId: 1 }, encodedHostCode: btoa("R-2") },
    { keyDim: { keyId: 2, dimId: 1 }, encodedHostCode: btoa("D-03"), isCrossBy: true },
  ],
};

it.each([
  ["nothing", [], "Region", []],
  ["a member", [intoBenelux], "Store", ["R-2"]],
  ["a row below another", [intoGhent], "Department", ["R-2", "S-09"]],
  ["a cell of two dimensions", [intoCell], "Department", ["R-2", "D-03"]],
  ["one level up", [intoGhent, { isUplevel: true }], "Store", ["R-2"]],
  ["further up than there is", [{ isUplevel: true }], "Region", []],
  [
    "up to a member",
    [intoGhent, { isUplevel: true, keyName: "Store", dimensionName: "Region" }],
    "Store",
    ["R-2"],
  ],
  [
    "another view",
    [intoBenelux, { isViewBy: true, keyName: "Product", dimensionName: "Department" }],
    "Department",
    ["R-2"],
  ],
  [
    "a member cleared",
    [intoGhent, { keyName: "Store", dimensionName: "Region" }],
    "Department",
    ["S-09"],
  ],
  [
    "the path cleared",
    [{ isViewBy: true, keyName: "Store", dimensionName: "Region" }, { isClearAll: true }],
    "Region",
    [],
  ],
  [
    "members searched for",
    [{ keyId: 1, dimensionId: 1, isViewBy: true, isMemberSearch: true, hostCodes: ["R-1", "R-2"] }],
    "Region",
    ["R-1", "R-2"],
  ],
  [
    "all members that were searched for",
    [
      { keyId: 1, dimensionId: 1, isViewBy: true, isMemberSearch: true, hostCodes: ["R-1", "R-2"] },
      {
        keyId: 1,
        dimensionId: 1,
        hostCode: "*****ALL MEMBERS*****",
        isFocusCollectionDownlevel: true,
      },
    ],
    "Store",
    ["R-1", "R-2"],
  ],
  [
    "a filter removed",
    [intoBenelux, { action: "removefilteritem", filterItem: { keyId: 1, dimId: 1 } }],
    "Store",
    [],
  ],
  ["what nobody knows", [{ keyId: 99, hostCode: "X" }, null, "text"], "Region", []],
] as const)("follows a user to %s", (_, entries, by, hostCodes) => {
  const drill = replay(company, [region, store, department], entries);
  expect(drill.levels[0]?.name).toBe(by);
  expect(drill.steps.flatMap((step) => step.hostCodes)).toEqual(hostCodes);
});
