import { expect, test } from "vitest";
import { withoutRemoved } from "./withoutRemoved.ts";

const trend = { id: 1, type: "trend" };
const mix = { id: 2, type: "mix" };
const text = { id: 3, type: "content" };
const filter = { id: 4, type: "dimensionFilter" };
const kept = [trend, mix, text, filter];

const inSlots = (...widgetIds: number[]) => ({
  layout: { layoutType: "l1", layoutStructure: { contains: [{ widgetIds }] } },
});
const breakpointConfigs = [{ name: "mobile", breakpoint: 0, cols: 1, enabledForMobile: true }];
/** The slots belong to a layout that the dashboard had before. */
const free = { ...inSlots(2), preferences: { breakpointConfigs } };
const tabs = { id: 9, type: "tabWidget", tabs: [{ tabName: "One", widgets: [{ widgetId: 3 }] }] };

test.each([
  ["has left its slot", inSlots(1, 3), [trend], [1, 3, 4]],
  ["is in its slot, but not in the answer", inSlots(1, 2, 3), [trend], [1, 2, 3, 4]],
  ["is in the answer, but in no slot", inSlots(1), [trend, mix], [1, 2, 4]],
  ["stands in a tab", inSlots(1, 9), [trend, tabs], [1, 3, 4]],
  ["has left a free grid", free, [trend], [1, 3, 4]],
  [
    "has left a free grid that can't be shown",
    { layout: { layoutType: "dl" } },
    [trend],
    [1, 3, 4],
  ],
  ["is a text like one that has come", free, [trend, { ...text, id: 5 }], [1, 4]],
  ["is a text in a tab of a free grid", free, [trend, tabs, { ...text, id: 5 }], [1, 3, 4]],
])("a widget of a copy that %s", (_, description, answered, expected) => {
  expect(withoutRemoved(kept, description, answered).map(({ id }) => id)).toEqual(expected);
});
