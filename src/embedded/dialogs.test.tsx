import type { FunctionComponent, ReactNode } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { hand } from "../../tests/hand.ts";
import { openHeaderCustomizationDialog } from "./grid/menus/gridDialogs.ts";
import "./main.tsx";

const { createView, mount, unmount, states, containers, dialogs } = EmbeddedViews;

const close = vi.fn();
const hostContainer = { onCalloutCancel: close };
const onSave = vi.fn();
const widget = { dashboardSid: "7", widgetId: 1 };
const record = (id: number) => ({ get: () => id, getPath: () => undefined });
/** Contains the answers to all requests of the dialogs. */
const answer = {
  precision: 2,
  options: [{ value: 0, label: "This Month", dateSetupId: 1, timeFrame: 0 }],
};

const answerRequest = vi.fn<(address: string) => unknown>(() => answer);
const element = document.createElement("div");
const show = (view: ReactNode) =>
  mount(
    createView(
      states.AppState,
      { hostApi: null, dashboardRecord: null, selectedWidgetId: null } as never,
      view,
    ),
    element,
  );

beforeEach(() => {
  document.body.append(element);
  element.style.height = "500px";
  vi.stubGlobal("fetch", async (address: string) => Response.json(await answerRequest(address)));
});
afterEach(() => {
  unmount(element);
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

type OptionalOf<Props> = {
  [Name in keyof Props as object extends Pick<Props, Name> ? Name : never]-?: null;
};

/** Creates a dialog for which the page passes null for all optional properties. */
function bare<Props extends object, Needed extends object>(
  view: FunctionComponent<Props>,
  nulls: Omit<OptionalOf<Props>, "children" | keyof Needed>,
  needed: Needed,
  inner?: ReactNode,
): ReactNode {
  return createView(view, { ...needed, ...nulls } as never, inner);
}

const collections = [{ name: null }, { name: "Hills" }];

const bareDialogs = {
  "Customize Header": bare(
    dialogs.HeaderCustomizationDialog,
    { previousCustomHeaderConfig: null, appliedFilters: null },
    { hostContainer, onSave, dateSetupIndex: 0, dateSetupId: 1 },
  ),
  "Decimal Places": bare(
    dialogs.GridPrecisionDialog,
    { cachedValue: null, onChangeCallback: null, showFooterToolbar: null },
    { ...widget, dataIndex: "sales", getParentContainer: () => ({ close }) },
  ),
  "Custom Sort": bare(
    states.MultiSortState,
    {},
    { gridData: { sortInfo: { sorts: [{ dataIndex: "sales", groupId: null }] } } },
    bare(dialogs.MultiSortView, {}, { ...widget, hostContainer }),
  ),
  "Override Time Frames": bare(
    dialogs.TemporalOverrideView,
    {},
    { hostContainer, widgetRecord: record(1), dataIndex: "sales", dashboardSid: "7" },
  ),
  "Sparkline Setup": bare(
    dialogs.SparklineSetupDialog,
    { sparkLineOptions: null },
    { widgetRecord: record(1), dataIndex: "sales", dashboardSid: "7", onClose: close },
  ),
  "Date Display": bare(
    dialogs.DateDisplayDialog,
    { dateDescription: null, dateDetailed: null, dateIncludeDayOfWeek: null },
    { hostContainer, onSave },
  ),
  "Exception Columns": bare(
    dialogs.EditExceptionColumnsDialog,
    { openMeasuresDialog: null, allowShowMeasuresButton: null },
    { hostContainer, sid: "7", widgetId: 1 },
  ),
  "Widget Linking": bare(
    dialogs.WidgetLinkingView,
    {},
    {
      ...widget,
      hostContainer,
      widgetLinkingData: {
        items: [{ id: 1, widgetId: 1, title: null, parentId: null, subscriptions: null }],
        sourceMap: null,
      },
    },
  ),
  "Edit Content": bare(dialogs.ContentEditorDialog, { content: null }, { hostContainer, onSave }),
  "Image Manager": bare(
    dialogs.ImageManagerDialog,
    { originalSelectedImage: null, useNewImageManager: null },
    { hostContainer, onSave },
  ),
  "Merge Collections": bare(
    states.MergeCollectionState,
    { dimId: null },
    { keyId: 1, collections },
    bare(dialogs.MergeCollectionsView, {}, { hostContainer, collections, dashboardId: "7" }),
  ),
  "Advanced Settings": bare(
    dialogs.AdvancedBenchmarkingDialog,
    {},
    {
      hostContainer,
      onSave,
      filter: { keyId: 1, dimId: null, name: null, benchmarkingOptions: null },
    },
  ),
  "Advanced Lookup Compare View": bare(
    dialogs.AdvancedLookupCompareView,
    { initialSelectedLookupId: null, advancedLookupsOptions: null, advancedLookups: null },
    { closeHandler: close },
  ),
};

test.each(Object.entries(bareDialogs))(
  "%s opens, saves and closes without any optional properties",
  async (name, view) => {
    const complain = vi.spyOn(console, "error");
    show(view);
    const dialog = page.getByRole("region", { name });
    await expect.element(dialog).toBeVisible();
    // This dialog saves only if something has changed.
    const change = async () => {
      if (name === "Exception Columns") await hand.click(dialog.getByRole("checkbox").first());
    };
    await change();
    expect(dialog.element().textContent).not.toMatch(/null|undefined/);
    const save = dialog.getByRole("button", { name: /^(OK|Apply|Save)$/ });
    await save.click();
    await expect.poll(() => close.mock.calls.length).toBe(1);
    // The page may keep the window open. The dialog must then ask it to close each time.
    await hand.press("Escape");
    await expect.poll(() => close.mock.calls.length).toBe(2);
    await change();
    // Repeat the click, because the dialog ignores clicks while its window may be fading out.
    const saveAgain = () => save.click().then(() => close.mock.calls.length);
    await expect.poll(saveAgain).toBe(3);
    expect(onSave.mock.calls.flat()).not.toContain(null);
    expect(complain).not.toHaveBeenCalled();
  },
);

test("a closed dialog aborts its requests", async () => {
  const signals: (AbortSignal | null | undefined)[] = [];
  vi.stubGlobal("fetch", (_: string, { method, signal }: RequestInit) => {
    if (method === "GET") signals.push(signal);
    return new Promise(() => undefined);
  });
  for (const [name, view] of Object.entries(bareDialogs)) {
    show(view);
    await expect.element(page.getByRole("region", { name })).toBeVisible();
    unmount(element);
  }
  await expect.poll(() => signals.filter((signal) => !signal?.aborted)).toEqual([]);
  expect(signals.length).toBeGreaterThan(4);
});

test("a dialog starts again for another widget, and keeps its state for the same one", async () => {
  const draw = (widgetId: number | string, dataIndex: string) => {
    const gridData = { sortInfo: { sorts: [{ dataIndex }], availableSorts: [{ id: dataIndex }] } };
    const view = createView(dialogs.MultiSortView, { ...widget, widgetId, hostContainer } as never);
    show(createView(states.MultiSortState, { gridData }, view));
  };
  // Lists also contain the text for screen readers.
  const sales = () => page.getByText("sales", { exact: true }).last();
  draw(1, "sales");
  await expect.element(sales()).toBeVisible();
  draw("1", "plan");
  draw("1", "plan");
  await expect.element(sales()).toBeVisible();
  draw(2, "margin");
  await expect.element(page.getByText("margin", { exact: true }).last()).toBeVisible();
});

test("the header options of one widget are not shown for the next one in the same window", async () => {
  vi.stubGlobal("EmbeddedDialogCreator", {
    createEmbeddedDialog: (view: FunctionComponent, properties: object) => ({
      showBy: () => show(createView(view, properties)),
    }),
  });
  const open = (widgetId: number) => {
    const widgetRecord = { get: () => undefined, getPath: () => undefined };
    const header = { dateSetupIndex: 0, dateSetupId: 1 };
    openHeaderCustomizationDialog({
      grid: { host: { widgetId, widgetRecord } },
      target: { header },
    } as never);
  };
  const own = page.getByRole("radio", { name: "User Defined" }).first();
  open(1);
  await hand.click(own);
  await expect.element(own).toBeChecked();
  open(2);
  await expect.element(own).not.toBeChecked();
});

test("a selection in one dashboard is not shown for the next one", async () => {
  const draw = (dashboardId: string) => {
    const view = createView(dialogs.MergeCollectionsView, {
      ...{ hostContainer, collections, dashboardId },
    } as never);
    show(createView(states.MergeCollectionState, { keyId: 1, collections } as never, view));
  };
  const choice = page.getByRole("radio").nth(1);
  draw("7");
  await choice.click();
  draw("7");
  await expect.element(choice).toBeChecked();
  draw("8");
  await expect.element(choice).not.toBeChecked();
});

test("a recipient's filters stay after they were applied, and are replaced for the next recipient", async () => {
  const draw = (...names: readonly string[]) => {
    const filter = { collectionSubType: "savedCollection", collection: {} };
    const initialFilterItemsArray = names.map((name) => ({ ...filter, name }));
    const filterItemsCallback = onSave;
    const props = { hostContainer, initialFilterItemsArray, filterItemsCallback };
    show(createView(dialogs.FiltersDialogView, props));
  };
  const dialog = page.getByRole("region", { name: "Filters" });
  const remove = (name: string) =>
    hand.click(dialog.getByRole("button", { name: `Delete: ${name}` }));
  draw("North", "South", "Coast");
  await remove("North");
  await hand.click(dialog.getByRole("button", { name: "Apply" }));
  await expect.poll(() => onSave.mock.lastCall?.[0]).toHaveLength(2);
  await remove("South");
  draw("South", "Coast");
  await new Promise(requestAnimationFrame);
  await expect.element(dialog.getByText("South").first()).not.toBeInTheDocument();
  draw("Hills");
  await expect.element(dialog.getByText("Hills").first()).toBeVisible();
  await expect.element(dialog.getByText("Coast").first()).not.toBeInTheDocument();
});

test("an open dynamic filter keeps the user's changes when its dates change and when it is saved", async () => {
  const draw = (dateSetupId: number, existingDynamicFilter: { filterId?: number } = {}) => {
    const host = { equivs: [], closeView: close, dateSetupId, existingDynamicFilter };
    const body = createView(containers.DynamicFilterBuilderBody);
    show(createView(states.DynamicFilterState, host, body));
  };
  const either = page.getByRole("button", { name: "OR" });
  draw(1);
  await hand.click(either);
  draw(2);
  draw(2, { filterId: 7 });
  await new Promise(requestAnimationFrame);
  await expect.element(either).toHaveAttribute("aria-pressed", "true");
});

test.each(["its user", "the page"])(
  "a window that is used again shows the next dynamic filter after %s has closed it",
  async (who) => {
    const draw = (filterId: number | null) => {
      const existingDynamicFilter = { filterId, dynamicFilterName: `Rules ${filterId}` };
      const host = { equivs: [], closeView: close, existingDynamicFilter };
      const body = createView(containers.DynamicFilterBuilderBody);
      show(createView(states.DynamicFilterState, host, body));
    };
    const find = (name: string) => page.getByRole("region", { name: `Dynamic Filter: ${name}` });
    const cancel = page.getByRole("button", { name: "Cancel" });
    draw(null);
    await expect.element(cancel).toBeVisible();
    if (who === "its user") await hand.click(cancel);
    draw(1);
    await expect.element(find("Rules 1")).toBeVisible();
    await hand.click(page.getByRole("button", { name: "OR" }));
    draw(2);
    await expect.element(find("Rules 2")).toBeVisible();
  },
);

test("two filters with the same name but different dates have separate benchmarking options", async () => {
  const filters = [1, 2].map((dateSetupId) => ({ keyId: 1, name: "Region", dateSetupId }));
  const draw = (filter: (typeof filters)[number] | undefined) =>
    show(
      createView(dialogs.AdvancedBenchmarkingDialog, { hostContainer, onSave, filter } as never),
    );
  const dialog = page.getByRole("region", { name: "Advanced Settings: Region" });
  draw(filters[0]);
  await hand.click(dialog.getByRole("combobox").first());
  await hand.click(page.getByRole("option", { name: "All Others" }));
  await hand.click(dialog.getByRole("button", { name: "OK" }));
  await expect.poll(() => close.mock.calls.length).toBe(1);
  draw(filters[1]);
  await expect.element(dialog.getByText("All Others")).not.toBeInTheDocument();
  await hand.click(dialog.getByRole("button", { name: "OK" }));
  await expect.poll(() => onSave.mock.lastCall?.[0]).toBe(filters[1]);
  expect(filters).toMatchObject([
    { benchmarkingOptions: { benchmarkType: "allOthers" } },
    { benchmarkingOptions: { benchmarkType: "none" } },
  ]);
});

type DrawSaved = (saved: readonly unknown[]) => ReactNode;

test.each<[name: string, role: "checkbox" | "radio", last: number, draw: DrawSaved]>([
  [
    "Customize Header",
    "radio",
    4,
    ([, previousCustomHeaderConfig]) =>
      createView(dialogs.HeaderCustomizationDialog, {
        ...{ hostContainer, onSave, dateSetupIndex: 0, dateSetupId: 1 },
        previousCustomHeaderConfig,
      }),
  ],
  [
    "Date Display",
    "checkbox",
    0,
    ([dateDescription, dateDetailed, dateIncludeDayOfWeek]) =>
      createView(dialogs.DateDisplayDialog, {
        ...{ hostContainer, onSave, dateDescription, dateDetailed, dateIncludeDayOfWeek },
      } as never),
  ],
])(
  "%s keeps changes made after a save when the page passes the saved values",
  async (name, role, last, draw) => {
    show(draw([]));
    const dialog = page.getByRole("region", { name });
    await hand.click(dialog.getByRole(role).nth(1));
    await hand.click(dialog.getByRole("button", { name: "OK" }));
    await expect.poll(() => close.mock.calls.length).toBe(1);
    await hand.click(dialog.getByRole(role).nth(last));
    show(draw(onSave.mock.lastCall ?? []));
    await new Promise(requestAnimationFrame);
    await expect.element(dialog.getByRole(role).nth(last)).toBeChecked();
  },
);

test('after selecting "User Defined" for a header, the user can type its text at once', async () => {
  const about = { hostContainer, onSave, dateSetupIndex: 0, dateSetupId: 1 };
  show(createView(dialogs.HeaderCustomizationDialog, about));
  const dialog = page.getByRole("region", { name: "Customize Header" });
  await hand.click(dialog.getByText("User Defined").last());
  await hand.type("Ours");
  // Arrow keys move between the radio buttons, and skip the text fields beside them.
  await hand.click(dialog.getByRole("radio", { name: "Auto" }).last());
  await hand.press("ArrowDown");
  await expect.element(dialog.getByRole("radio", { name: "User Defined" }).last()).toHaveFocus();
  await hand.press("Tab");
  await hand.type("!");
  await hand.click(dialog.getByRole("button", { name: "OK" }));
  const saved = { filterOption: "userDefined", userDefinedFilterOptionLabel: "Ours!" };
  await expect.poll(() => onSave.mock.lastCall?.[1]).toMatchObject(saved);
});

test("widget links that are changed after a save stay when the page passes the saved ones", async () => {
  const draw = (isSource: boolean) => {
    const items = [1, 2].map((id) => {
      const isOwn = id === widget.widgetId;
      const title = `Widget ${id}`;
      return { id, widgetId: id, title, canBeSource: true, isSource: isOwn && isSource };
    });
    const widgetLinkingData = { items };
    show(createView(dialogs.WidgetLinkingView, { ...widget, hostContainer, widgetLinkingData }));
  };
  draw(false);
  const dialog = page.getByRole("region", { name: "Widget Linking" });
  const choose = async (mode: string) => {
    await hand.click(dialog.getByRole("combobox"));
    await hand.click(page.getByRole("option", { name: mode }));
  };
  await choose("Source Widget");
  await hand.click(dialog.getByRole("button", { name: "OK" }));
  await expect.poll(() => close.mock.calls.length).toBe(1);
  await choose("Filtered Widget");
  draw(true);
  await new Promise(requestAnimationFrame);
  await expect.element(dialog.getByText("Select Source Widgets")).toBeVisible();
  // After the user has discarded the changes, the page's next data replaces them.
  await hand.press("Escape");
  await hand.click(page.getByRole("button", { name: "Discard" }));
  draw(false);
  await expect.element(dialog.getByText("Select Source Widgets")).not.toBeInTheDocument();
});

test("benchmarking options that are changed after a save stay when the page passes the saved ones", async () => {
  const draw = (benchmarkingOptions?: object) => {
    const filter = { keyId: 1, benchmarkingOptions };
    show(
      createView(dialogs.AdvancedBenchmarkingDialog, { hostContainer, onSave, filter } as never),
    );
    return filter;
  };
  draw();
  const dialog = page.getByRole("region", { name: "Advanced Settings" });
  await expect.element(dialog).toBeVisible();
  // The page may draw the dialog for another filter that looks the same.
  const next = draw();
  // Lists also contain the text for screen readers.
  const chosen = dialog.getByText("All Others", { exact: true }).last();
  const choose = async (type: string) => {
    await hand.click(dialog.getByRole("combobox").first());
    await hand.click(page.getByRole("option", { name: type, exact: true }));
  };
  await choose("All");
  await hand.click(dialog.getByRole("button", { name: "OK" }));
  await expect.poll(() => close.mock.calls.length).toBe(1);
  expect(onSave.mock.lastCall?.[0]).toBe(next);
  await choose("All Others");
  const saved = { benchmarkType: "all", cohortOption: "nonModified" };
  // Until the server has answered, the page may still pass the previous options.
  for (const options of [undefined, saved, { ...saved, cohortGroupId: null }]) {
    draw(options);
    await new Promise(requestAnimationFrame);
    await expect.element(chosen).toBeVisible();
  }
  draw({ benchmarkType: "none" });
  await expect.element(chosen).not.toBeInTheDocument();
});

test("the import dialog loads the dashboard that the page selected while the dialog was loading", async () => {
  const turn = vi.fn((name: string, hear: (id: string) => void) => {
    expect(element.querySelector(".import-dialog")).toBeNull();
    if (name === "dashboardimportchanged") hear("second");
  });
  vi.stubGlobal("GlobalEvents", { on: turn, un: vi.fn(), fireEvent: vi.fn() });
  const handlerPromise = new Promise(() => undefined);
  const view = createView(dialogs.ImportFromDashboardDialog, { handlerPromise });
  show(createView(states.ImportState, { dashboardId: "first", dialogHeight: null as never }, view));
  await expect.element(page.getByRole("region", { name: "Import Options" })).toBeVisible();
  expect(turn).toHaveBeenCalled();
  expect(answerRequest.mock.lastCall).toEqual(["api/importfromdashboard/details/second"]);
});
