import { expect, test, vi } from "vitest";
import { Widget } from "../../widgets/Widget.ts";
import { GridLayout } from "./GridLayout.ts";

const CONFIGS = [
  { name: "mobile", breakpoint: 0 },
  { name: "tablet", breakpoint: 600 },
  { name: "desktop", breakpoint: 1200 },
];
const SETTINGS = [
  { name: "mobile", tabType: "carousel", tabStyle: "soft", showBorder: true },
  { name: "desktop", tabType: "tabs", tabStyle: "hard" },
];

/** Returns the layout of a phone, with a chart and a tab widget. Each of its two tabs contains a chart. */
function makeLayout(
  tabs: unknown = [{ widgets: [{ widgetId: 3 }] }, { widgets: [{ widgetId: 4 }] }],
) {
  const chart = (id: number) => new Widget({ id, type: "comparative" });
  const tabWidget = new Widget({
    id: 2,
    type: "tabWidget",
    properties: { breakpoints: SETTINGS, showBorder: true },
    tabs,
  });
  const widgets = [chart(1), tabWidget, chart(3), chart(4)];
  return {
    layout: new GridLayout(CONFIGS, widgets, 390),
    tabWidget,
    inSecondTab: widgets[3] as Widget,
  };
}

test("a change between tabs and a carousel opens the first tab, unless a widget in another tab fills the page", () => {
  const { layout, tabWidget, inSecondTab } = makeLayout();
  const onChange = vi.fn();
  layout.events.on("breakpointchange", onChange);
  layout.selectTab(tabWidget, 1);
  // Without a setting for tablets, the first one applies, which is for phones.
  layout.updateWidth(800);
  expect([layout.activeTabIndexOf(tabWidget), layout.isCarousel(tabWidget)]).toEqual([1, true]);
  layout.updateWidth(1300);
  layout.updateWidth(1400);
  expect([layout.activeTabIndexOf(tabWidget), layout.isCarousel(tabWidget)]).toEqual([0, false]);
  expect([layout.tabClassNameOf(tabWidget), layout.hasBorder(tabWidget)]).toEqual(["hard", false]);
  expect(onChange.mock.calls).toEqual([[CONFIGS[1]], [CONFIGS[2]]]);

  layout.maximizeWidget(inSecondTab);
  layout.updateWidth(390);
  layout.restoreNormalSize();
  expect(layout.activeTabIndexOf(tabWidget)).toBe(1);
});

test("the server may send the index of the active tab as a text", () => {
  const { layout, tabWidget } = makeLayout();
  tabWidget.merge({ activeTab: "1" });
  expect(layout.activeTabIndexOf(tabWidget)).toBe(1);
});

test("the user can't go beyond the last tab, and invalid tabs are left out", () => {
  const { layout, tabWidget } = makeLayout([null, { tabName: 7, widgets: null }]);
  layout.selectTab(tabWidget, 1);
  expect(layout.activeTabIndexOf(tabWidget)).toBe(0);
  expect(layout.tabsByWidget.get(tabWidget)).toMatchObject([{ title: "7", widgets: [] }]);
  expect(makeLayout("none").layout.widgetsOutsideTabs).toHaveLength(4);
});

test("a widget that several tabs contain is only in the first of them", () => {
  const { layout, tabWidget, inSecondTab } = makeLayout([
    { widgets: [{ widgetId: "4" }, { widgetId: 4 }] },
    { widgets: [{ widgetId: 4 }, { widgetId: 3 }] },
  ]);
  const [first, second] = layout.tabsByWidget.get(tabWidget) ?? [];
  expect(first?.widgets).toEqual([inSecondTab]);
  expect(second?.widgets.map(({ id }) => id)).toEqual([3]);
});

test.each([
  [{ showBorder: true, breakpoints: {} }, true],
  [{ showBorder: true, breakpoints: [null, { name: "mobile" }] }, false],
  [{ breakpoints: [{ name: "desktop" }, { name: "mobile", showBorder: true }] }, true],
])("with the properties %j, a widget has a border on phones: %j", (properties, expected) => {
  const widget = new Widget({ id: 1, type: "comparative", properties });
  expect(new GridLayout(CONFIGS, [widget], 390).hasBorder(widget)).toBe(expected);
});

test("on a long page, pan mode is on until the user turns it off or a widget fills the page", () => {
  const { layout, inSecondTab } = makeLayout();
  const onOverflow = vi.fn();
  layout.events.on("overflow", onOverflow);
  const { panMode } = layout;
  const look = () => [panMode.isAvailable, panMode.isOn];
  expect(look()).toEqual([false, false]);
  layout.updatePageScroll({ isOverflowing: true, isAtEnd: false });
  expect(look()).toEqual([true, true]);
  panMode.toggle();
  layout.updatePageScroll({ isOverflowing: false, isAtEnd: false });
  expect(look()).toEqual([false, false]);
  layout.updatePageScroll({ isOverflowing: true, isAtEnd: false });
  expect(look()).toEqual([true, false]);
  expect(onOverflow).toHaveBeenCalledTimes(2);

  layout.maximizeWidget(inSecondTab);
  expect(look()).toEqual([false, false]);
  layout.restoreNormalSize();
  expect(look()).toEqual([true, true]);
});
