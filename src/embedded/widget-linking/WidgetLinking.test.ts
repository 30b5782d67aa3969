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

const look = ({ mode, linkableWidgets, checked }: WidgetLinking) => ({
  mode,
  offered: linkableWidgets.map(({ id }) => id),
  checked: checked.map(({ id }) => id),
});

test.each([
  ["a map of sets", data.sourceMap],
  ["an object", { 1: [2, 3] }],
])(
  "the widgets that a source filters are checked at the start, if the page passes %s",
  (_, sourceMap) => {
    const offered = [2, 10, 3, 11, 4, 5];
    const expected = { mode: LINKING_MODE.source, offered, checked: [2, 3] };
    expect(look(new WidgetLinking({ items, sourceMap }, 1))).toEqual(expected);
  },
);

test("without links from the page, no widget is checked", () => {
  const bare = [1, 2].map((id) => ({ id, widgetId: id, canBeSource: true, subscriptions: null }));
  const linking = new WidgetLinking({ items: bare, sourceMap: null }, 1);
  linking.changeMode(LINKING_MODE.source);
  expect(look(linking)).toEqual({ mode: LINKING_MODE.source, offered: [2], checked: [] });
});

test("ids match whether they are numbers or texts", () => {
  const mixed = [item(1, { isSource: true }), item(2, { widgetId: "2", subscriptions: ["1"] })];
  const sourceMap = new Map([["1", new Set([2])]]);
  const source = new WidgetLinking({ items: mixed, sourceMap }, "1");
  expect(look(source)).toEqual({ mode: LINKING_MODE.source, offered: [2], checked: [2] });
  const follower = new WidgetLinking({ items: mixed, sourceMap }, 2);
  expect(look(follower)).toEqual({ mode: LINKING_MODE.filtered, offered: [1], checked: [1] });
});

test("a filtered widget can be linked to possible sources, and tab groups without any are hidden", () => {
  const linking = new WidgetLinking(data, 2);
  expect(look(linking)).toEqual({ mode: LINKING_MODE.filtered, offered: [1, 5], checked: [1] });
  linking.setCheckedWidgets(linking.linkableWidgets);
  expect(linking.areAllChecked).toBe(true);
  linking.changeMode(LINKING_MODE.source);
  expect(linking.checked).toEqual([]);
});

test("selecting the current mode again keeps the checked widgets", () => {
  const linking = new WidgetLinking(data, 1);
  linking.setCheckedWidgets(linking.linkableWidgets);
  linking.changeMode(LINKING_MODE.source);
  expect(linking.areAllChecked).toBe(true);
});

test.each([
  { name: "a source", widgetId: 1, widgetIds: [2, 3] },
  { name: "a filtered widget", widgetId: 3, widgetIds: [1, 2] },
  { name: "a widget with both roles, which sends no request,", widgetId: 2, widgetIds: undefined },
])("saving $name without changes keeps its links", async ({ widgetId, widgetIds }) => {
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
  ["with an answer", false],
  ["after a lost answer", true],
])("links that were replaced by a save can be saved again: %s", async (_, isLost) => {
  const { server, sid } = await openGrid("Linked Widgets", "Choose a Region or Store");
  if (isLost)
    server.fail("viewer/api/dashboards/*/widgets/*/widget-linking", { status: 0, isDone: true });
  const both = [item(1), item(2, { isSource: true, subscriptions: [1] }), item(3)];
  const linking = new WidgetLinking({ items: both, sourceMap: { 2: [3] } }, 2);
  const before = server.requests.length;
  linking.changeMode(LINKING_MODE.filtered);
  expect(await linking.save(sid)).toBe(!isLost);
  linking.changeMode(LINKING_MODE.source);
  expect(await linking.save(sid)).toBe(true);
  const sent = server.requests.slice(before).map(({ json }) => json);
  expect(sent).toMatchObject([{ widgetIds: [1] }, { widgetIds: [3] }]);
});

test("links are saved even if the page fails to show one of the changed widgets", async () => {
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
