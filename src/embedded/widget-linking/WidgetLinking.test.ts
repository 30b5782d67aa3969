import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openGrid } from "../host/viewerFixture.ts";
import { LINKING_MODE, type LinkingItem, WidgetLinking } from "./WidgetLinking.ts";

afterEach(() => vi.unstubAllGlobals());

const item = (id: number, more: Partial<LinkingItem> = {}): LinkingItem => ({
  id,
  widgetId: id,
  title: `Widget ${id}`,
  isSource: false,
  canBeSource: true,
  isTab: false,
  subscriptions: [],
  ...more,
});

/**
 * Widget 1 filters widgets 2 and 3. Tab group 10 contains widget 3. Tab group 11 contains only widget 4,
 * which can't be a source.
 */
const items = [
  item(1, { isSource: true }),
  item(2, { subscriptions: [1] }),
  item(10, { isTab: true, canBeSource: false }),
  item(3, { parentId: 10, subscriptions: [1] }),
  item(11, { isTab: true, canBeSource: false }),
  item(4, { parentId: 11, canBeSource: false }),
  item(5),
];
const data = { items, sourceMap: new Map([[1, new Set([2, 3])]]) };

const look = ({ mode, entries, checked }: WidgetLinking) => ({
  mode,
  offered: entries.map(({ id }) => id),
  checked: checked.map(({ id }) => id),
});

test.each([
  ["a map of sets", data.sourceMap],
  ["an object", { 1: [2, 3] }],
])("a source begins with whom it filters, from %s", (_, sourceMap) => {
  const offered = [2, 10, 3, 11, 4, 5];
  const expected = { mode: LINKING_MODE.source, offered, checked: [2, 3] };
  expect(look(new WidgetLinking({ items, sourceMap }, 1))).toEqual(expected);
});

test("nothing is linked where the page tells nothing of it", () => {
  const bare = [1, 2].map((id) => ({ id, widgetId: id, canBeSource: true, subscriptions: null }));
  const linking = new WidgetLinking({ items: bare, sourceMap: null }, 1);
  linking.chooseMode(LINKING_MODE.source);
  expect(look(linking)).toEqual({ mode: LINKING_MODE.source, offered: [2], checked: [] });
});

test("an id is the same as a number and as a text", () => {
  const mixed = [item(1, { isSource: true }), item(2, { widgetId: "2", subscriptions: ["1"] })];
  const sourceMap = new Map([["1", new Set([2])]]);
  const source = new WidgetLinking({ items: mixed, sourceMap }, "1");
  expect(look(source)).toEqual({ mode: LINKING_MODE.source, offered: [2], checked: [2] });
  const follower = new WidgetLinking({ items: mixed, sourceMap }, 2);
  expect(look(follower)).toEqual({ mode: LINKING_MODE.filtered, offered: [1], checked: [1] });
});

test("who follows others is offered no tab that is left without a source", () => {
  const linking = new WidgetLinking(data, 2);
  expect(look(linking)).toEqual({ mode: LINKING_MODE.filtered, offered: [1, 5], checked: [1] });
  linking.setChecked(linking.entries);
  expect(linking.isAllChecked).toBe(true);
  linking.chooseMode(LINKING_MODE.source);
  expect(linking.checked).toEqual([]);
});

test("what is checked stays when the mode is chosen that it was checked in", () => {
  const linking = new WidgetLinking(data, 1);
  linking.setChecked(linking.entries);
  linking.chooseMode(LINKING_MODE.source);
  expect(linking.isAllChecked).toBe(true);
});

test.each([
  { name: "a source", widgetId: 1, widgetIds: [2, 3] },
  { name: "a follower", widgetId: 3, widgetIds: [1, 2] },
  { name: "one that is both, which can't be sent", widgetId: 2, widgetIds: undefined },
])("what was linked stays so when $name is saved as it was", async ({ widgetId, widgetIds }) => {
  const { server, sid } = await openGrid(
    "Linked Widgets",
    "Choose a Region or Store",
    DATA_SET.strict,
  );
  const chain = [
    item(1, { isSource: true }),
    item(2, { isSource: true, subscriptions: [1] }),
    item(3, { subscriptions: [1, 2] }),
  ];
  const sourceMap = new Map([
    [1, new Set([2, 3])],
    [2, new Set([3])],
  ]);
  const before = server.requests.length;
  expect(await new WidgetLinking({ items: chain, sourceMap }, widgetId).save(sid)).toBe(true);
  const sent = server.requests.slice(before).map(({ json }) => json);
  expect(sent).toMatchObject(widgetIds ? [{ widgetIds }] : []);
});

test.each([
  ["came", false],
  ["was lost", true],
])("links that a save has ended can be saved again, if its answer %s", async (_, isLost) => {
  const { server, sid } = await openGrid("Linked Widgets", "Choose a Region or Store");
  if (isLost)
    server.fail("viewer/api/dashboards/*/widgets/*/widget-linking", { status: 0, isDone: true });
  const both = [item(1), item(2, { isSource: true, subscriptions: [1] }), item(3)];
  const linking = new WidgetLinking({ items: both, sourceMap: { 2: [3] } }, 2);
  const before = server.requests.length;
  linking.chooseMode(LINKING_MODE.filtered);
  expect(await linking.save(sid)).toBe(!isLost);
  linking.chooseMode(LINKING_MODE.source);
  expect(await linking.save(sid)).toBe(true);
  const sent = server.requests.slice(before).map(({ json }) => json);
  expect(sent).toMatchObject([{ widgetIds: [1] }, { widgetIds: [3] }]);
});

test("what was saved counts, though the page fails to show one of its widgets", async () => {
  const { sid, widgetId } = await openGrid("Linked Widgets", "Choose a Region or Store");
  const reportError = vi.fn();
  vi.stubGlobal("reportError", reportError);
  const handleWidgetResponse = vi.fn().mockImplementationOnce(() => {
    throw new TypeError();
  });
  vi.stubGlobal("EmbeddedViewApi", { handleWidgetResponse });
  const linking = new WidgetLinking({ items: [item(Number(widgetId))] }, Number(widgetId));
  expect(await linking.save(sid)).toBe(true);
  expect(handleWidgetResponse.mock.calls.length).toBeGreaterThan(1);
  expect(reportError).toHaveBeenCalledOnce();
});
