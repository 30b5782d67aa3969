import { expect, test } from "vitest";
import { omitRemovedWidgets } from "./omitRemovedWidgets.ts";

const trend = { id: 1, type: "trend" };
const mix = { id: 2, type: "mix" };
const text = { id: 3, type: "content" };
const filter = { id: 4, type: "dimensionFilter" };
const storedWidgets = [trend, mix, text, filter];

const inSlots = (...widgetIds: number[]) => ({
  layout: { layoutType: "l1", layoutStructure: { contains: [{ widgetIds }] } },
});
const breakpointConfigs = [{ name: "mobile", breakpoint: 0, cols: 1, enabledForMobile: true }];
/** The slots belong to a layout that the dashboard had before. */
const free = { ...inSlots(2), preferences: { breakpointConfigs } };
const tabs = { id: 9, type: "tabWidget", tabs: [{ tabName: "One", widgets: [{ widgetId: 3 }] }] };

test.each([
  ["removes a widget that has left its slot", inSlots(1, 3), [trend], [1, 3, 4]],
  [
    "keeps a widget that is in its slot, but not in the answers",
    inSlots(1, 2, 3),
    [trend],
    [1, 2, 3, 4],
  ],
  ["keeps a widget that is in the answers, but in no slot", inSlots(1), [trend, mix], [1, 2, 4]],
  ["keeps a widget in a tab", inSlots(1, 9), [trend, tabs], [1, 3, 4]],
  ["removes a widget that has left a free grid", free, [trend], [1, 3, 4]],
  [
    "removes a widget that has left a free grid which the client can't show",
    { layout: { layoutType: "dl" } },
    [trend],
    [1, 3, 4],
  ],
  ["removes a text if the answers contain another text", free, [trend, { ...text, id: 5 }], [1, 4]],
  ["keeps a text in a tab of a free grid", free, [trend, tabs, { ...text, id: 5 }], [1, 3, 4]],
])("%s", (_, description, answered, expected) => {
  expect(omitRemovedWidgets(storedWidgets, description, answered).map(({ id }) => id)).toEqual(
    expected,
  );
});
