import { expect, test } from "vitest";
import { Features } from "../../connection/Features.ts";
import { groupingStepFields } from "../../widgets/keyDimension.ts";
import { Widget } from "../../widgets/Widget.ts";
import { isDrillDownAllowed } from "./allowedDrills.ts";
import { removeMembersFromSteps } from "./removeMembersFromSteps.ts";
import {
  createDrillAndRegroupSteps,
  createDrillStep,
  createFocusStep,
  type DrillTarget,
} from "./steps.ts";

const region = { keyId: 1, keyName: "Store", dimId: 3, dimName: "Region" };
const intoRegion = { keyId: 1, dimensionId: 3, dimensionName: "Region", keyName: "Store" };
const isSingle = {
  gridProperties: {},
  chartProperties: { isSingleMemberWidget: true },
};

function widgetBy(context: object, more: object = {}): Widget {
  const usual = { selectedFirstBy: region, isDrillDownAllowed: true };
  return new Widget({ id: 7, context: { ...usual, ...context }, ...more });
}

const step = (hostCode: string) => ({ keyDim: { keyId: 1 }, hostCodes: [hostCode] });

test.each<[string, Widget, DrillTarget, object | undefined]>([
  [
    "a point of a chart",
    widgetBy({}),
    { hostCode: "N", name: "North", drillActions: [{ keyId: 1, hostCode: "N" }] },
    { drillActions: [{ keyId: 1, hostCode: "N" }] },
  ],
  [
    "a row below another one",
    widgetBy({}),
    { hostCode: "B", name: "Bremen", path: [step("N"), step("B")] },
    { path: [step("N"), step("B")] },
  ],
  [
    "a row of the first level",
    widgetBy({}),
    { hostCode: "N", name: "North", path: [step("N")] },
    { ...intoRegion, hostCode: "N", memberDescription: "North" },
  ],
  [
    "a member of a collection, whose code has special characters",
    widgetBy({ selectedFirstBy: { ...region, collectionId: "C-1" } }),
    { hostCode: "珈琲🍬%2F", name: "Coffee" },
    {
      ...intoRegion,
      hostCode: "珈琲🍬%2F",
      memberDescription: "Coffee",
      drillActions: [
        {
          encodedHostCode: "54+I55Cy8J+NrCUyRg==",
          keyDim: { keyId: 1, dimId: 3, collectionId: "C-1" },
          memberDescription: "Coffee",
        },
      ],
    },
  ],
  [
    "a member of a key instead of a dimension",
    widgetBy({ keyList: { isListOn: true } }),
    { hostCode: "N", name: "North" },
    { keyId: 1, dimensionId: null, keyName: "Store", hostCode: "N", memberDescription: "North" },
  ],
  [
    "the only member of a widget",
    widgetBy({}, { ...isSingle, memberList: { selectedMember: { hostCode: "S" } } }),
    { drillActions: [] },
    { ...intoRegion, hostCode: "S" },
  ],
  ["several members that share a point (none)", widgetBy({}), { name: "Others" }, undefined],
  [
    "a widget without a grouping (none)",
    widgetBy({ selectedFirstBy: undefined }),
    { hostCode: "N" },
    undefined,
  ],
])("creates the right step for a drill into %s", (_, widget, target, expected) => {
  const step = createDrillStep(widget, target);
  expect(step && JSON.parse(JSON.stringify(step))).toEqual(expected);
});

const all = { selectedMember: { hostCode: "*****ALL MEMBERS*****" } };
const byColumn = (columnsGroupedBy: string) => ({ properties: { columnsGroupedBy } });

test.each<[string, Widget, object | undefined, boolean]>([
  [
    "a row with other rows below it",
    widgetBy({ isDrillDownAllowed: false }),
    { leaf: false },
    true,
  ],
  ["a row without rows below it", widgetBy({}), { leaf: true }, false],
  ["the total", widgetBy({}), { leaf: false, rowId: "total" }, false],
  ["a column for a single member", widgetBy({}, byColumn("firstBy")), undefined, false],
  ["a column that divides the members", widgetBy({}, byColumn("crossBy")), undefined, true],
  ["a widget that shows all members as one", widgetBy(all, isSingle), undefined, false],
  [
    "a widget that shows all members of a collection",
    widgetBy(all, { ...isSingle, isFocusControlledByAnyCollection: true }),
    undefined,
    true,
  ],
])("checks whether the user can drill into %s", (_, widget, row, expected) => {
  expect(isDrillDownAllowed(widget, row)).toBe(expected);
});

test("the step for a drill has its fields in the order that other clients expect", () => {
  const widget = widgetBy({}, { isFocusControlledByAnyCollection: true });
  expect(JSON.stringify(createDrillStep(widget, { hostCodes: ["N", "S"], name: "Two" }))).toBe(
    '{"keyId":1,"dimensionId":3,"dimensionName":"Region","isFocusCollectionDownlevel":true,' +
      '"keyName":"Store","hostCodes":["N","S"],"memberDescription":"Two"}',
  );
});

test("the step that focuses a member contains the key and dimension of each level", () => {
  const ofCrossTab = { keyDim: { keyId: 9 }, encodedHostCode: "Tg==" };
  const drillActions = [{ keyId: 1, dimId: 3, hostCode: "N" }, ofCrossTab];
  expect(createFocusStep({ drillActions })).toEqual({
    focusPath: [{ keyId: 1, dimId: 3, hostCode: "N", keyDim: { keyId: 1, dimId: 3 } }, ofCrossTab],
  });
  expect(createFocusStep({ drillActions: [] })).toBeUndefined();
});

test("drilling into the members of a search replaces the step of this search", () => {
  const searched = { ...intoRegion, isViewBy: true, isMemberSearch: true, hostCodes: ["N", "S"] };
  const other = { keyId: 2, dimensionId: 3, isViewBy: true };
  const drillBy = (widget: Widget) =>
    createDrillAndRegroupSteps(widget, [other, searched], {
      keyName: "Product",
      dimName: "Department",
    });
  const viewBy = {
    keyName: "Product",
    dimensionName: "Department",
    isViewBy: true,
    refreshSecondBy: true,
  };
  expect(drillBy(widgetBy({}, { isFocusControlledByAnyCollection: true }))).toMatchObject({
    remainingSteps: [other],
    newSteps: [{ hostCodes: ["N", "S"] }, viewBy],
  });
  expect(drillBy(widgetBy({}))).toBeUndefined();
});

test("the step for a grouping has the format that the server supports", () => {
  const features = new Features();
  const { dimensionId: _, ...byName } = intoRegion;
  expect(groupingStepFields(region, features)).toEqual(byName);
  features.setFlags({ downlevelParamSupportsKeyDim: true }, undefined);
  expect(groupingStepFields({ ...region, collectionId: "C" }, features)).toEqual({
    keyDimension: { ...intoRegion, collectionId: "C" },
  });
});

const member = { keyId: 1, dimensionId: 3, hostCode: "N" };
const upLevel = { isUplevel: true };
const path = [
  { keyDim: { keyId: 1, dimensionId: 3 }, hostCodes: ["N"] },
  { keyDim: { keyId: 2 }, hostCodes: ["P"] },
];

test.each<[string, object, object[], string[]]>([
  ["removes the drill into a member", member, [], ["1 3"]],
  ["keeps the drill into a member of another dimension", { ...member, dimensionId: 4 }, [{}], []],
  [
    "removes the drill into a point of a chart",
    { drillActions: [{ keyId: 2 }, { keyDim: { keyId: 1, dimId: 3 } }] },
    [],
    ["2 -1", "1 3"],
  ],
  ["removes one level of a path", { path }, [{ path: [path[1]] }], ["1 3"]],
  ["removes a path without other levels", { path: path.slice(0, 1) }, [], ["1 3"]],
  ["keeps a step that goes up", { ...upLevel, ...member }, [{}], []],
  ["keeps a change of the grouping", { isViewBy: true, keyId: 1, dimensionId: 3 }, [{}], []],
])("clearing the members of a dimension %s", (_, entry, expected, keys) => {
  const result = removeMembersFromSteps([entry as never], new Set(["1 3"]));
  expect(result.downLevels).toMatchObject(expected);
  expect(result.downLevels).toHaveLength(expected.length);
  expect([...result.clearedKeys]).toEqual(keys);
});
