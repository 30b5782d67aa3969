import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "./main.tsx";
import type { ChangedFields, WidgetRecord } from "./host/hostPage.ts";

const { createView, mount, unmount, states, containers, dialogs } = EmbeddedViews;

/** A record of a host page that has only the required methods. */
class Bare implements WidgetRecord {
  [field: string]: unknown;

  constructor(fields: object) {
    Object.assign(this, fields);
  }

  get(field: string): unknown {
    return this[field];
  }

  getPath(path: string): unknown {
    return path.split(".").reduce<unknown>((found, name) => Object(found)[name], this);
  }

  set(field: string, value: unknown): void {
    this[field] = value;
  }

  apply(): ChangedFields {
    return {};
  }
}

const hostContainer = { onCalloutCancel: vi.fn() };
const onSave = vi.fn();
const widget = { dashboardSid: "7", widgetId: 1 };
const headers = { member: { dataIndex: "member", text: "Store" } };
const columns = { headerTrees: [{ id: "member" }], headerMap: headers };
const swapGrid = new Bare({ columns, records: [{ rowId: "1", member: "Ghent", leaf: true }] });
const widgetRecord = new Bare({ id: 1, type: "comparative", swapGrid });
const collections = [{ name: "Coast" }, { name: "Hills" }];
const layout = {
  breakpointConfigs: [{ name: "desktop", breakpoint: 0, rowHeight: 30 }],
  cols: { desktop: 4 },
  widgets: [{ key: "1", renderable: { getEl: () => document.createElement("hr") } }],
};

/** Each view gets only what it requires. */
const views = {
  GridContainer: createView(
    states.WidgetState,
    { widgetRecord },
    createView(states.GridState, null, createView(containers.GridContainer)),
  ),
  DynamicLayout: createView(containers.DynamicLayout, layout),
  TrellisChartContainer: createView(containers.TrellisChartContainer, {
    widgetRecord: new Bare({ id: 1, trellisChart: { trellisMatrix: [[{ title: "Ghent" }]] } }),
    chartType: "compchart",
  }),
  QuickActionPicker: createView(containers.QuickActionPicker, { hostApi: {} }),
  QuickExpressions: createView(containers.QuickExpressions, { fieldUpdater: vi.fn() }),
  DynamicFilterBuilderBody: createView(
    states.DynamicFilterState,
    { equivs: [], closeView: vi.fn() },
    createView(containers.DynamicFilterBuilderBody),
  ),
  HeaderCustomizationDialog: createView(dialogs.HeaderCustomizationDialog, {
    hostContainer,
    dateSetupIndex: 0,
    dateSetupId: 1,
    onSave,
  }),
  GridPrecisionDialog: createView(dialogs.GridPrecisionDialog, { ...widget, dataIndex: "sales" }),
  MultiSortView: createView(
    states.MultiSortState,
    { gridData: {} },
    createView(dialogs.MultiSortView, { ...widget, hostContainer }),
  ),
  TemporalOverrideView: createView(dialogs.TemporalOverrideView, {
    hostContainer,
    widgetRecord,
    dataIndex: "sales",
    dashboardSid: "7",
  }),
  SparklineSetupDialog: createView(dialogs.SparklineSetupDialog, {
    widgetRecord,
    dataIndex: "sales",
    dashboardSid: "7",
    onClose: vi.fn(),
  }),
  DateDisplayDialog: createView(dialogs.DateDisplayDialog, { hostContainer, onSave }),
  EditExceptionColumnsDialog: createView(dialogs.EditExceptionColumnsDialog, {
    hostContainer,
    sid: "7",
    widgetId: 1,
  }),
  ExceptionChartDrillingDialog: createView(dialogs.ExceptionChartDrillingDialog, {
    hostContainer,
    doDownlevel: vi.fn(),
  }),
  WidgetLinkingView: createView(dialogs.WidgetLinkingView, {
    ...widget,
    hostContainer,
    widgetLinkingData: { items: [], sourceMap: new Map() },
  }),
  ContentEditor: createView(dialogs.ContentEditor, {
    initialContent: "<b>Ghent</b>",
    currentMode: "viewplaintext",
  }),
  ContentEditorDialog: createView(dialogs.ContentEditorDialog, { hostContainer, onSave }),
  FiltersDialogView: createView(dialogs.FiltersDialogView, {
    hostContainer,
    filterItemsCallback: vi.fn(),
  }),
  ImageManagerDialog: createView(
    states.ImageManagerState,
    null,
    createView(dialogs.ImageManagerDialog, { hostContainer, onSave }),
  ),
  ImageManagerRenameView: createView(dialogs.ImageManagerRenameView, {
    hostContainer,
    imageNode: { name: "logo.svg", path: ["logo.svg"] },
    onRenamed: vi.fn(),
  }),
  ImportFromDashboardDialog: createView(
    states.ImportState,
    { dashboardId: 1 },
    createView(dialogs.ImportFromDashboardDialog, { handlerPromise: new Promise(() => undefined) }),
  ),
  MergeCollectionsView: createView(
    states.MergeCollectionState,
    { keyId: 1, collections },
    createView(dialogs.MergeCollectionsView, { hostContainer, collections, dashboardId: "7" }),
  ),
  AdvancedBenchmarkingDialog: createView(dialogs.AdvancedBenchmarkingDialog, {
    hostContainer,
    filter: { keyId: 1 },
    onSave,
  }),
  AdvancedLookupCompareView: createView(dialogs.AdvancedLookupCompareView, {
    initialSelectedLookupId: 1,
    advancedLookupsOptions: [],
    closeHandler: vi.fn(),
  }),
  DiagnosticsDialog: createView(dialogs.DiagnosticsDialog, { hostContainer }),
} satisfies Record<keyof typeof containers | keyof typeof dialogs, unknown>;

afterEach(() => vi.restoreAllMocks());

test.each(Object.entries(views))(
  "%s appears in a page that provides only what the view requires",
  async (_, view) => {
    const complain = vi.spyOn(console, "error");
    const thrown = vi.fn();
    addEventListener("error", thrown);
    vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response("", { status: 404 }));
    const element = document.body.appendChild(document.createElement("div"));
    element.style.height = "400px";
    mount(createView(states.AppState, {}, view), element);
    const isShown = () =>
      element.querySelector(".embedded-view > *") !== null &&
      element.querySelector(".embedded-part") === null;
    await expect.poll(isShown).toBe(true);
    unmount(element);
    element.remove();
    removeEventListener("error", thrown);
    expect(thrown).not.toHaveBeenCalled();
    expect(complain).not.toHaveBeenCalled();
  },
);

/** These dialogs contain lists that scroll, which have no height of their own. */
test.each([
  "ImageManagerDialog",
  "ContentEditorDialog",
  "DiagnosticsDialog",
  "AdvancedLookupCompareView",
] as const)(
  "%s shows its lists in a window without a fixed height, and its buttons in a low window",
  async (name) => {
    vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response("", { status: 404 }));
    const element = document.body.appendChild(document.createElement("div"));
    mount(createView(states.AppState, {}, views[name]), element);
    const find = (selector: string) => element.querySelector<HTMLElement>(selector);
    await expect
      .poll(() => find(".embedded-dialog:not(.embedded-part) .embedded-body"))
      .toBeTruthy();
    expect(find(".embedded-body")?.clientHeight).toBeGreaterThan(300);
    const dialog = find(".embedded-dialog");
    if (dialog) dialog.style.height = "200px";
    expect(find(".embedded-body")?.clientHeight).toBeLessThan(200);
    unmount(element);
    element.remove();
  },
);

test("widgets of the page get double clicks, even if the first click redraws them", async () => {
  const own = document.createElement("div");
  const draw = () => {
    own.innerHTML = "<p>Benelux</p>";
  };
  draw();
  const events: string[] = [];
  for (const type of ["click", "dblclick"]) own.addEventListener(type, () => events.push(type));
  own.addEventListener("click", draw, { once: true });
  const target = document.body.appendChild(document.createElement("div"));
  const widgets = [{ key: "1", renderable: { getEl: () => own } }];
  mount(createView(containers.DynamicLayout, { ...layout, widgets }), target);
  await userEvent.dblClick(page.getByText("Benelux"));
  expect(events).toEqual(["click", "click", "dblclick"]);
  unmount(target);
});
