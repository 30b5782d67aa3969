import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { ADD_WIDGET_CONFIGS } from "../../../sample-server/widgets/dialogs/analysisTypes.ts";
import type { HostApi, WidgetId } from "../host/HostApi.ts";
import { openGrid } from "../host/viewerFixture.ts";
import type { DispatchedAction, QuickActionPage } from "./QuickAction.ts";
import { QuickActions } from "./QuickActions.ts";

interface Widget {
  readonly id: WidgetId;
  readonly title: string;
  readonly [field: string]: unknown;
}

/** A widget in the page's list. */
type Listed = QuickActionPage["availableWidgets"][number];

const errors = vi.fn();

/** Opens the picker above a dashboard. `widgets` are those that the server's answers have described. */
async function openPicker() {
  const { server, sid, widget } = await openGrid(
    "Sales Overview",
    "Sales and Plan by Region",
    DATA_SET.strict,
  );
  vi.stubGlobal("GlobalEvents", { fireEvent: errors });
  vi.stubGlobal("reportError", vi.fn());
  const widgets = new Map<WidgetId, Widget>();
  let filters: readonly { readonly title: string; readonly members: readonly object[] }[] = [];
  const take = (one: Widget) => widgets.set(one.id, { ...widgets.get(one.id), ...one });
  let widgetId: WidgetId = widget.id;
  const listed = { describe: ({ id, title }: Widget): Listed => ({ id, title }) };
  const hostApi = {
    handleWidgetResponse: vi.fn((answer: unknown) => void take(answer as Widget)),
    handleDashboardResponse: vi.fn(({ responseText }: { responseText: string }) => {
      const answer = JSON.parse(responseText);
      answer.widgets.forEach(take);
      filters = answer.filterList ?? filters;
    }),
    openDashboardCallback: vi.fn(),
    getAnalysisSectionWidgetTypes: () => [{ widgetType: "mix", displayName: "Mix" }],
    changeWidgetType: vi.fn(),
    updateWidgetProperty: vi.fn(),
    clearWorkspace: vi.fn(),
    selectWidget: vi.fn((id: WidgetId, done?: () => void) => {
      widgetId = id;
      done?.();
    }),
  } satisfies HostApi;
  const onEnd = vi.fn();
  const profileMap = {};
  const actions = new QuickActions({
    hostApi,
    onEnd,
    getPage: () => ({
      dashboardSessionId: sid,
      clientMode: "view",
      widgetId,
      selectedWidget: { widgetType: "comparative" },
      availableWidgets: [{ id: 3, title: "Margin" }, ...[...widgets.values()].map(listed.describe)],
      widgetConfigs: ADD_WIDGET_CONFIGS,
      profileMap,
    }),
  });
  actions.resetAndLoadActions();
  await actions.actionList.load();
  server.forgetRequests();
  return {
    server,
    actions,
    hostApi,
    onEnd,
    listed,
    widgets,
    widgetId,
    filterBy: (title: string) => filters.find((filter) => filter.title === title),
    posts: () => server.requests.map(({ operation }) => operation.replace("api/quickactions/", "")),
    choose(label: string) {
      const found = actions.actionList.listSelectableGroups(true).flatMap(({ options }) => options);
      const option = found.find((one) => one.label === label);
      if (!option) throw new Error(`There is no action ${label}.`);
      return actions.startAction(option.action);
    },
    /** Selects several values one after the other. */
    async pick(...labels: string[]) {
      for (const label of labels) {
        const option = actions.options.find((one) => one.label === label);
        if (!option) throw new Error(`There is no ${label}.`);
        await actions.selectOptions(
          actions.selectedAction?.isMultiSelect ? [...actions.selectedOptions, option] : [option],
        );
      }
    },
  };
}

let picker: Awaited<ReturnType<typeof openPicker>>;

beforeEach(async () => {
  errors.mockClear();
  picker = await openPicker();
});
afterEach(() => vi.unstubAllGlobals());

const namesOf = (widget: Widget | undefined) => JSON.stringify(widget?.measures ?? widget);

test("several values are sent in one request, and the widget shows them", async () => {
  const { actions, onEnd, posts, widgets, widgetId } = picker;
  await picker.choose("Add Measures");
  await picker.pick("Visitors", "Returns");
  expect(posts()).toEqual(["measures/list"]);
  await Promise.all([actions.submitSelection(), actions.submitSelection()]);
  expect(posts()).toEqual(["measures/list", "measures"]);
  expect(onEnd).toHaveBeenCalledOnce();
  expect(namesOf(widgets.get(widgetId))).toMatch(/Visitors.*Returns/s);
});

test("deselecting a value sends the remaining ones, but no request if none remain", async () => {
  const { actions, posts } = picker;
  await picker.choose("Add Measures");
  await picker.pick("Visitors");
  await actions.selectOptions([]);
  expect(posts()).toEqual(["measures/list"]);
  await picker.pick("Visitors", "Returns");
  await actions.selectOptions(actions.selectedOptions.slice(0, 1));
  expect(posts()).toEqual(["measures/list", "measures"]);
});

test("an action without user input ends if the page has selected no values", async () => {
  const { actions, onEnd, posts } = picker;
  const measures = actions.actionList.findAction({ key: "ADD_MEASURE" });
  if (measures) await actions.startAction({ ...measures, isParameterized: false });
  expect(posts()).toEqual(["measures/list"]);
  expect(onEnd).toHaveBeenCalledOnce();
});

test("after creating a filter, the user selects its members", async () => {
  const { actions, onEnd, filterBy } = picker;
  await picker.choose("Create Filter");
  await picker.pick("Segment");
  expect(filterBy("Segment")).toMatchObject({ members: null });
  expect(actions.selectedAction?.key).toBe("SET_FILTER_MEMBERS");
  const [first, second] = actions.options.map(({ label }) => label);
  await picker.pick(first ?? "", second ?? "");
  await actions.submitSelection();
  expect(filterBy("Segment")?.members).toMatchObject([{ name: first }, { name: second }]);
  expect(onEnd).toHaveBeenCalledOnce();
  // If the user gives up before choosing other members, the filter keeps these.
  await picker.choose("Create Filter");
  await picker.pick("Segment");
  expect(filterBy("Segment")?.members).toMatchObject([{ name: first }, { name: second }]);
});

test("when all options in the list are selected, the next ones appear", async () => {
  const { actions } = picker;
  await picker.choose("Create Filter");
  await picker.pick("Customer");
  const before = actions.shownOptions;
  expect(before.length).toBeLessThan(actions.options.length);
  await actions.selectOptions(before);
  expect(actions.shownOptions).toEqual(actions.options.slice(before.length, 2 * before.length));
});

test("an option with exactly the typed name comes first", async () => {
  const { actions } = picker;
  await picker.choose("Create Filter");
  const [entry = {}] = actions.options.map((option) => option.entry);
  const names = [...Array.from({ length: 200 }, (_, index) => `Armchair ${index}`), "Chair"];
  actions.options = names.map((label) => ({ value: label, label, entry }));
  actions.setTypedText("chair");
  expect(actions.shownOptions[0]?.label).toBe("Chair");
});

test("a gauge with a new measure gets its name, and loses the scale of the previous measure", async () => {
  const { hostApi, widgets } = picker;
  hostApi.selectWidget(3);
  await picker.choose("Add Measures");
  await picker.pick("Average price");
  await picker.actions.submitSelection();
  // The server must send an empty object. If the field were missing, the page would keep the previous scale.
  expect(widgets.get("3")).toMatchObject({ title: "Average price" });
  expect(widgets.get("3")?.coloredRanges).toEqual({});
});

const build: DispatchedAction = {
  key: "BUILD_WIDGET",
  subKey: "comparative",
  profile: "plan",
  measures: ["Plan", "There is no such measure"],
  groupBys: [{ keyName: "Store", dimName: "Region" }],
};

test("an action from the page runs without the user, and its values don't affect the user's next action", async () => {
  const { actions, onEnd, posts, widgets, hostApi } = picker;
  await actions.runDispatchedAction(build);
  await actions.runDispatchedAction(build);
  const own = ["widget", "measures/list", "measures", "groups/list", "groups"];
  expect(posts()).toEqual(own);
  expect(onEnd).toHaveBeenCalledOnce();
  const created = [...widgets.values()].find(({ title }) => title === "Comparative");
  expect(namesOf(created)).toContain("Plan");
  expect(hostApi.selectWidget).toHaveBeenLastCalledWith(created?.id, expect.anything());
  // The page may have written `selectWidget` as a method that uses `this`.
  expect(hostApi.selectWidget.mock.contexts.every((host) => host === hostApi)).toBe(true);

  await picker.choose("Add Measures");
  expect(posts()).toEqual([...own, "measures/list"]);
  expect(actions.options.map(({ label }) => label)).not.toContain("Plan");

  // A later action with the same name changes the same widget, even if another one is selected. If the widget
  // has been removed, the action changes the selected one.
  hostApi.selectWidget("1");
  const add: DispatchedAction = { key: "ADD_MEASURE", profile: "plan", measures: ["Visitors"] };
  await actions.runDispatchedAction(add);
  expect(namesOf(widgets.get(created?.id ?? ""))).toContain("Visitors");
  widgets.delete(created?.id ?? "");
  hostApi.selectWidget("1");
  await actions.runDispatchedAction(undefined);
  await actions.runDispatchedAction(add);
  expect(namesOf(widgets.get("1"))).toContain("Visitors");
});

test.each<[string, (widget: Widget) => Listed]>([
  ["ids", ({ id, title }) => ({ id, title })],
  ["numeric ids", ({ id, title }) => ({ id: Number(id), title })],
  ["titles only", ({ title }) => ({ title })],
])(
  "if the page doesn't select the new widget, actions still change it: widgets are listed with %s",
  async (_, describe) => {
    const { actions, hostApi, listed, widgets, widgetId } = picker;
    listed.describe = describe;
    hostApi.selectWidget.mockImplementation((_, done) => done?.());
    await picker.choose("Build Comparison");
    await picker.pick("Plan");
    await actions.submitSelection();
    await picker.pick("Region");
    await actions.submitSelection();
    expect(widgets.has(widgetId)).toBe(false);
    const [made] = [...widgets.values()];
    expect(namesOf(made)).toMatch(/Plan.*Region/s);

    await actions.runDispatchedAction(build);
    await actions.runDispatchedAction({
      key: "ADD_MEASURE",
      profile: "plan",
      measures: ["Visitors"],
    });
    expect(widgets.has(widgetId)).toBe(false);
    expect([...widgets.values()].map((widget) => /Visitors/.test(namesOf(widget)))).toEqual([
      false,
      true,
    ]);
  },
);

test("null in an action from the page counts as missing", async () => {
  const { actions, onEnd, widgets } = picker;
  const groupBys = [
    { keyName: "Product", dimName: null },
    { keyName: "Store", dimName: "Region" },
  ];
  const others = { subKey: null, profile: null, measures: null, cube: null };
  await actions.runDispatchedAction({ key: "SET_GROUP_BYS", groupBys, ...others } as never);
  expect(onEnd).toHaveBeenCalledOnce();
  expect(JSON.stringify([...widgets.values()][0]?.selectedBys)).toMatch(/Product.*Region/s);
});

test("if the picker is closed while the page is selecting a widget, nothing changes", async () => {
  const { actions, hostApi, posts } = picker;
  let goOn = () => {};
  hostApi.selectWidget.mockImplementation((_, done = () => {}) => {
    goOn = done;
  });
  const running = actions.runDispatchedAction({ key: "ADD_MEASURE", measures: ["Visitors"] });
  await vi.waitFor(() => expect(hostApi.selectWidget).toHaveBeenCalled());
  actions.cancelAction();
  goOn();
  await running;
  expect(posts()).toEqual(["measures/list"]);
});

test("if the server doesn't know the value from the page, the user must select one", async () => {
  const { actions, onEnd, posts } = picker;
  await actions.runDispatchedAction({ key: "CHANGE_CUBE", cube: "Weather" });
  expect(posts()).toEqual(["cube/list"]);
  expect(actions.options.map(({ label }) => label)).toEqual(["Sales", "Stock"]);
  expect(onEnd).not.toHaveBeenCalled();
});

test.each([
  ["Change Analysis", "Mix", "changeWidgetType", "mix"],
  ["Change Cube", "Stock", "handleWidgetResponse", expect.objectContaining({ id: "1" })],
  ["Go to Widget", "Margin", "selectWidget", 3],
  ["Open Dashboard", "Published / Returns Desk", "openDashboardCallback", expect.anything()],
  ["Clear Workspace", undefined, "clearWorkspace", undefined],
  [
    "Show Values on Chart",
    undefined,
    "updateWidgetProperty",
    expect.objectContaining({ properties: { enableChartDataLabels: true } }),
  ],
] as const)(
  'the action "%s" with the value "%s" calls %s of the page',
  async (action, value, operation, argument) => {
    await picker.choose(action);
    if (value) await picker.pick(value);
    expect(picker.hostApi[operation].mock.calls[0]?.[0]).toEqual(argument);
    expect(picker.onEnd).toHaveBeenCalledOnce();
    expect(errors).not.toHaveBeenCalled();
  },
);

test("if the server refuses an action, the following ones don't run, and the user sees the reason", async () => {
  const { actions, server, posts, onEnd, hostApi } = picker;
  server.fail("api/quickactions/widget", { body: { errorMessage: "No room." } });
  await picker.choose("Build Comparison");
  expect(posts()).toEqual(["widget"]);
  expect(errors.mock.calls).toEqual([["error", { msg: "No room." }]]);
  expect(onEnd).toHaveBeenCalledOnce();
  expect(hostApi.handleDashboardResponse).not.toHaveBeenCalled();
  expect(actions.selectedAction).toBeUndefined();
});

test.each([
  ["with a reason", { errorMessage: "Not now." }, "Not now."],
  ["with an empty answer", "", "Unexpected"],
])("a refusal with a success status ends the action with a message: %s", async (_, body, msg) => {
  const { server, hostApi, onEnd } = picker;
  await picker.choose("Change Cube");
  server.fail("api/quickactions/cube", { status: 200, body });
  await picker.pick("Stock");
  expect(errors.mock.calls).toEqual([["error", { msg }]]);
  expect(hostApi.handleWidgetResponse).not.toHaveBeenCalled();
  expect(onEnd).toHaveBeenCalledOnce();
});

test("an empty answer to a request for values shows an error", async () => {
  picker.server.fail("api/quickactions/measures/list", { status: 200, body: "" });
  await picker.choose("Add Measures");
  expect(picker.actions.message).toBe("Unexpected");
});

test.each([
  ["all of them exist", ["visit", "RETURNS"], ["measures/list", "measures"], []],
  ["one of them doesn't exist", ["visit", "weather"], ["measures/list"], ["Visitors"]],
])("the user can type values while the list is loading: %s", async (_, texts, posts, left) => {
  const { actions } = picker;
  const loading = picker.choose("Add Measures");
  for (const text of texts) {
    actions.setTypedText(text);
    actions.confirmTypedText();
  }
  await actions.submitSelection();
  await loading;
  expect(picker.posts()).toEqual(posts);
  expect(actions.selectedOptions.map(({ label }) => label)).toEqual(left);
});

test("a dashboard that loads after the picker was closed doesn't open", async () => {
  const { actions, hostApi } = picker;
  await picker.choose("Open Dashboard");
  const opening = picker.pick("Published / Returns Desk");
  actions.cancelAction();
  await opening;
  expect(picker.posts()).toEqual(["dashboard/list", "dashboard"]);
  expect(hostApi.openDashboardCallback).not.toHaveBeenCalled();
});

test("values change the widget for which they were listed, even if the page selects another one", async () => {
  const { actions, hostApi, widgets, widgetId } = picker;
  await picker.choose("Add Measures");
  hostApi.selectWidget(3);
  await picker.pick("Visitors");
  await actions.submitSelection();
  expect([...widgets.keys()]).toEqual([widgetId]);
});

test("values that were listed for one dashboard are not sent for the next one", async () => {
  const { posts, onEnd } = picker;
  await picker.choose("Change Cube");
  vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "next" });
  await picker.pick("Stock");
  expect(posts()).toEqual(["cube/list"]);
  expect(onEnd).toHaveBeenCalledOnce();
});

test("values that load after the user has left the action are ignored", async () => {
  const { actions } = picker;
  const late = picker.choose("Add Measures");
  actions.cancelAction();
  await late;
  expect(actions.options).toEqual([]);
  expect(actions.isLoading).toBe(false);
});

test("if the list of actions failed to load, it is loaded again when the picker opens", async () => {
  const { server } = picker;
  const actions = new QuickActions({
    hostApi: {},
    onEnd: () => {},
    getPage: () => ({
      dashboardSessionId: "",
      widgetId: -1,
      availableWidgets: [],
      widgetConfigs: [],
      profileMap: {},
    }),
  });
  server.fail("api/quickactions/list");
  await actions.actionList.load();
  expect(actions.actionList.message).toBe("Unexpected");
  actions.resetAndLoadActions();
  await actions.actionList.load();
  const groups = actions.actionList
    .listSelectableGroups(actions.isWidgetSelected)
    .map(({ label }) => label);
  // If no widget is selected, actions that need one are not offered.
  expect(groups).toEqual(["Filters", "Dashboard", "Create Widget"]);
});
