import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { sampleHost } from "../../widgets/sampleHost.ts";
import { Widget } from "../../widgets/Widget.ts";
import { describeDrillPath } from "./drillPath.ts";
import type { PathCommand } from "./PathStep.ts";

const texts = await loadTexts("english");
const region = { keyId: 1, keyName: "Store", dimId: 3, dimName: "Region", displayText: "Region" };
const department = {
  keyId: 2,
  keyName: "Product",
  dimName: "Department",
  displayText: "Department",
};

function commandsOf(item: object, more: object = {}): readonly PathCommand[] {
  const widget = new Widget({
    id: 1,
    context: { selectedFirstBy: region },
    viewerPath: { viewerPathItems: [{ keyDimension: region, ...item }] },
    ...more,
  });
  return describeDrillPath(widget, sampleHost(texts))[0]?.commands ?? [];
}

const byItem = {
  isByPathItem: true,
  hostCodes: ["N"],
  secondByMembersList: [department],
  menuOptions: { clearMember: true, drillIntoSelected: true, viewBy: true },
};

test.each<[string, object, object, string[]]>([
  [
    "a member",
    { isByPathItem: false, menuOptions: { clearPath: true, focusOn: true } },
    {},
    ["Uplevel to Here", "Clear Path"],
  ],
  ["one selected member", byItem, {}, ["View By", "Drill into Region", "Remove Filter"]],
  [
    "several",
    { ...byItem, hostCodes: ["N", "S"] },
    {},
    ["View By", "Drill into Checked", "Remove Filter"],
  ],
  [
    "a widget without marks",
    byItem,
    { properties: { disableFocusHighlighting: true } },
    ["View By", "Remove Filter"],
  ],
  ["no selection", { ...byItem, menuOptions: { viewBy: true } }, {}, ["View By"]],
  ["neither a member nor a grouping", { menuOptions: { clearPath: true } }, {}, []],
])("the menu of %s", (_, item, more, expected) => {
  expect(commandsOf(item, more).map(({ text }) => text)).toEqual(expected);
});

test("drilling into the selected member and grouping it anew is one update", () => {
  const drillInto = (memberList: object) =>
    commandsOf(byItem, { memberList })[1]?.choices?.[0]?.update?.();
  expect(drillInto({ selectedMember: { hostCode: "N" } })).toMatchObject({
    downLevel: [
      { keyId: 1, dimensionId: 3, hostCode: "N" },
      { keyName: "Product", dimensionName: "Department", isViewBy: true, refreshSecondBy: true },
    ],
    fields: { changeBy: "true" },
  });
  expect(drillInto({})).toBeUndefined();
});
