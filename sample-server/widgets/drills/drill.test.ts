import { expect, it } from "vitest";
import { makeCompany } from "../../company/company.ts";
import { replaySteps } from "./drill.ts";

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
  ["no step", [], "Region", []],
  ["a drill into a member", [intoBenelux], "Store", ["R-2"]],
  ["a drill into a row below another", [intoGhent], "Department", ["R-2", "S-09"]],
  ["a drill into a cell of two dimensions", [intoCell], "Department", ["R-2", "D-03"]],
  ["a step up by one level", [intoGhent, { isUplevel: true }], "Store", ["R-2"]],
  ["a step up from the top level", [{ isUplevel: true }], "Region", []],
  [
    "a step up to a member",
    [intoGhent, { isUplevel: true, keyName: "Store", dimensionName: "Region" }],
    "Store",
    ["R-2"],
  ],
  [
    "another group-by",
    [intoBenelux, { isViewBy: true, keyName: "Product", dimensionName: "Department" }],
    "Department",
    ["R-2"],
  ],
  [
    "the removal of one member from the path",
    [intoGhent, { keyName: "Store", dimensionName: "Region" }],
    "Department",
    ["S-09"],
  ],
  [
    "the removal of the whole path",
    [{ isViewBy: true, keyName: "Store", dimensionName: "Region" }, { isClearAll: true }],
    "Region",
    [],
  ],
  [
    "a search for members",
    [{ keyId: 1, dimensionId: 1, isViewBy: true, isMemberSearch: true, hostCodes: ["R-1", "R-2"] }],
    "Region",
    ["R-1", "R-2"],
  ],
  [
    "a drill into all members that were searched for",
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
    "the removal of a filter",
    [intoBenelux, { action: "removefilteritem", filterItem: { keyId: 1, dimId: 1 } }],
    "Store",
    [],
  ],
  ["unknown steps", [{ keyId: 99, hostCode: "X" }, null, "text"], "Region", []],
] as const)("replays %s", (_, entries, by, hostCodes) => {
  const drill = replaySteps(company, [region, store, department], entries);
  expect(drill.levels[0]?.name).toBe(by);
  expect(drill.steps.flatMap((step) => step.hostCodes)).toEqual(hostCodes);
});
