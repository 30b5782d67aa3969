import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../../sample-server/SampleServer.ts";
import { startClient } from "../../../../tests/startClient.ts";
import { listLeafHeaders } from "../../data-grid/gridData.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { MemberCard } from "../../interaction/member/MemberCard.ts";
import { WidgetCard } from "../../interaction/widget/WidgetCard.ts";
import { Widget } from "../../widgets/Widget.ts";
import { NEW_DASHBOARD_ID } from "../DashboardReference.ts";
import {
  dashboard,
  freeGrid,
  slotsOf,
  startDashboards,
  waitForAnswers,
  widgetOf,
} from "../dashboardFixture.ts";
import { listToolbarItems } from "../toolbar/listToolbarItems.ts";
import { canSaveLayout } from "./canSaveLayout.ts";
import { LayoutDraft } from "./LayoutDraft.ts";

interface ServerBehavior {
  /** Whether the server sends the data of a widget only when it becomes visible. */
  readonly isLazy?: boolean;
  readonly dataSet?: number;
  /** Without collections, the server sends filters as widgets. */
  readonly hasCollections?: boolean;
}

/**
 * Starts a client with such a server, and opens a sample dashboard. The default one has the layout "l2x1".
 */
async function start(character: ServerBehavior = {}, name = "Layout l2x1") {
  const { isLazy = true, dataSet = 0, hasCollections = true } = character;
  const server = new SampleServer();
  server.setFeatures({ lazyLoadWidgets: isLazy, privateCollections: hasCollections });
  const started = await startClient({ server, dataSet });
  const { app } = started;
  const { response } = app.session;
  if (response) app.session.response = { ...response, isAdmin: true };
  const open = () => app.dashboards.showDashboard(`&dashboard=${name}`, { addsHistoryEntry: true });
  await open();
  const current = () => {
    const dashboard = app.dashboards.current;
    if (!dashboard) throw new Error("No dashboard is open.");
    return dashboard;
  };
  return {
    ...started,
    open,
    current,
    editor: () => current().editor,
    shown: () => slotsOf(current()).slots.map(({ widgets }) => widgets.map(({ id }) => id)),
    drafted: () => current().editor.draft.slots.map(({ widgets }) => widgets.map(({ id }) => id)),
    /** Selects exactly these widgets for a slot. The first slot has the number 1. */
    fill: async (number: number, ids: readonly number[]) => {
      const { draft, openWidgetPicker } = current().editor;
      const slot = draft.slots[number - 1];
      if (!slot) throw new Error("The layout has no such slot.");
      openWidgetPicker(slot);
      const { widgetPicker } = current().editor;
      for (const widget of widgetPicker?.widgets ?? []) {
        if (widgetPicker?.selectedWidgets.includes(widget) !== ids.includes(widget.id))
          widgetPicker?.toggleWidget(widget);
      }
      await widgetPicker?.panel.applyAndClose();
    },
    /** Selects a layout or a colour in the wizard, and confirms it. */
    choose: (choice: { layoutType?: string; background?: string }) => {
      const { editor } = current();
      editor.openWizard();
      if (editor.wizard) Object.assign(editor.wizard, choice);
      editor.applyWizardToDraft();
    },
    saved: () => {
      const requests = server.requestsFor("dashboard/saveMobileLayout");
      return requests.map(({ fields }) => JSON.parse(fields.layout ?? ""));
    },
  };
}

const SERVER_BEHAVIORS: readonly [string, ServerBehavior][] = [
  ["all at once", { isLazy: false }],
  ["one by one", { isLazy: true }],
  ["one by one, with as little data as possible", { isLazy: true, dataSet: DATA_SET.strict }],
  ["one by one, with filters among them", { hasCollections: false, dataSet: DATA_SET.strict }],
];

test.each(SERVER_BEHAVIORS)(
  "a saved layout is still there when the dashboard is opened again (widgets load %s)",
  async (_, character) => {
    const { app, editor, fill, saved, shown } = await start(character);
    await editor().startEditing();
    await fill(1, [1]);
    await fill(3, [3, 5]);
    await editor().saveLayout();
    await waitForAnswers();
    expect(app.messages.box?.message).toBe(app.texts.DASHBOARD_SAVED_SUCCESS);
    const leaf = (...widgetIds: number[]) => ({ widgetIds });
    const row = (...contains: object[]) => ({ orientation: "horizontal", contains });
    expect(saved()).toMatchObject([
      {
        layoutType: "l2x1",
        layoutStructure: {
          orientation: "vertical",
          contains: [row(leaf(1), leaf(4)), row(leaf(3, 5))],
        },
        header: "",
      },
    ]);
    expect([editor().state, shown()]).toEqual(["view", [[1], [4], [3, 5]]]);
    await app.dashboards.showDashboard("&dashboard=Layout l2x1", { addsHistoryEntry: true });
    expect(shown()).toEqual([[1], [4], [3, 5]]);
  },
);

test.each(SERVER_BEHAVIORS)(
  "Cancel restores the dashboard after a preview (widgets load %s)",
  async (_, character) => {
    const { app, current, device, drafted, editor, fill, saved, shown } = await start(character);
    const address = device.page.hash;
    const { layout } = current().description;
    await editor().startEditing();
    editor().draft.title = "100% Mine";
    await fill(1, []);
    editor().showPreview();
    await waitForAnswers();
    expect([editor().state, shown()]).toEqual(["preview", [[], [4], [5]]]);
    expect(current().description.layout?.header).toBe("100% Mine");
    expect(current().isReadOnly).toBe(true);
    editor().closePreview();
    await fill(2, [1]);
    editor().showPreview();
    await waitForAnswers();
    expect(shown()).toEqual([[], [1], [5]]);
    editor().closePreview();
    expect(drafted()).toEqual([[], [1], [5]]);

    void editor().cancelEditing();
    app.messages.closeBox("discard");
    await waitForAnswers();
    expect([editor().state, shown()]).toEqual(["view", [[1, 2, 3], [4], [5]]]);
    expect(current().description.layout).toEqual(layout);
    expect([device.page.hash, saved()]).toEqual([address, []]);
  },
);

test.each(SERVER_BEHAVIORS)(
  "a widget that filled the page does so again after Cancel (widgets load %s)",
  async (_, character) => {
    const { app, current, editor, fill } = await start(character);
    const filling = () => current().layout.pageFillingWidgets.map(({ id }) => id);
    current().layout.maximizeWidget(widgetOf(current(), 4));
    for (const changed of [[], [2]]) {
      for (const isPreviewed of [false, true]) {
        await editor().startEditing();
        if (changed.length > 0) await fill(1, changed);
        if (isPreviewed) {
          editor().showPreview();
          await waitForAnswers();
          expect([editor().state, filling()]).toEqual(["preview", []]);
        }
        void editor().cancelEditing();
        app.messages.closeBox("discard");
        await waitForAnswers();
        expect([editor().state, filling()]).toEqual(["view", [4]]);
      }
    }
  },
);

test("a widget that has not loaded yet is still visible after Cancel", async () => {
  const { current, editor, server } = await start();
  const inFront = () => slotsOf(current()).slots[0]?.visibleWidget;
  server.delay("dashboard/update", 200);
  const [slot] = slotsOf(current()).slots;
  if (slot) slotsOf(current()).showWidgetInSlot(slot, 1);
  await editor().startEditing();
  await editor().cancelEditing();
  expect([inFront()?.id, inFront()?.isLoaded]).toEqual([2, false]);
});

test.each(["the dashboard", "another preview"])(
  "if a preview can't be loaded, the user continues with the draft after %s",
  async (before) => {
    const { app, device, drafted, editor, fill, server, shown } = await start();
    await editor().startEditing();
    if (before === "another preview") {
      editor().showPreview();
      await waitForAnswers();
      editor().closePreview();
    }
    await fill(1, [2]);
    const address = device.page.hash;
    server.fail("dashboard/open", { status: 500, body: {} });
    editor().showPreview();
    await waitForAnswers();
    expect(app.messages.box).toBeDefined();
    app.messages.closeBox();
    device.page.back();
    await waitForAnswers();
    expect([editor().state, drafted()]).toEqual(["layout", [[2], [4], [5]]]);
    expect([app.pages.shown, device.page.hash]).toEqual(["dashboardView", address]);
    editor().showPreview();
    await waitForAnswers();
    expect([editor().state, shown()]).toEqual(["preview", [[2], [4], [5]]]);
  },
);

test.each(SERVER_BEHAVIORS)("a preview can be saved (widgets load %s)", async (_, character) => {
  const { app, device, editor, fill, shown } = await start(character);
  const address = device.page.hash;
  await editor().startEditing();
  await fill(1, [2]);
  editor().showPreview();
  await waitForAnswers();
  await editor().saveLayout();
  await waitForAnswers();
  expect([editor().state, device.page.hash, shown()]).toEqual(["view", address, [[2], [4], [5]]]);
  expect(app.messages.box?.message).toBe(app.texts.DASHBOARD_SAVED_SUCCESS);
});

test("a new layout of a copy can be previewed and saved, and the original keeps its own", async () => {
  const { app, current, editor, fill, open, shown } = await start({ dataSet: DATA_SET.strict });
  const before = shown();
  app.catalogue.openSaveAsPanel(current());
  const { saveAs } = app.catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  await saveAs?.serverPicker.open("/Private/");
  saveAs?.setNewDashboardName("Mine");
  await saveAs?.saveAtServer();
  await editor().startEditing();
  await fill(1, [3]);
  editor().showPreview();
  await waitForAnswers();
  expect([editor().state, current().title]).toEqual(["preview", "Mine"]);
  await editor().saveLayout();
  await waitForAnswers();
  expect([current().title, shown()]).toEqual(["Mine", [[3], [4], [5]]]);
  await open();
  expect(shown()).toEqual(before);
});

test.each([
  ["with an error status", { status: 500, body: {} }, "DASHBOARD_SAVED_FAILURE"],
  [
    "with an error message",
    { status: 200, body: { errorMessage: "No." } },
    "DASHBOARD_SAVED_FAILURE",
  ],
  ["because there is no connection", { status: 0 }, "SERVER_UNABLE_TO_RESPOND"],
  ["because it is overloaded", { status: 503, body: "<html>" }, "SERVER_UNABLE_TO_RESPOND"],
] as const)(
  "if the server doesn't save a layout %s, the user sees why and can save again",
  async (_, failure, text) => {
    const { app, drafted, editor, fill, saved, server } = await start();
    await editor().startEditing();
    await fill(3, []);
    server.fail("dashboard/saveMobileLayout", failure);
    await editor().saveLayout();
    expect(app.messages.box?.message).toBe(app.texts[text]);
    expect([editor().state, drafted()]).toEqual(["layout", [[1, 2, 3], [4], []]]);
    // Only these two requests were sent. The client must not repeat or undo a failed save by itself, because
    // another user may have saved a layout in the meantime.
    await editor().saveLayout();
    expect(saved()).toHaveLength(2);
  },
);

test("a user who stops waiting for a save sees its result, and keeps newer changes", async () => {
  const { app, editor, fill, saved, server } = await start();
  await editor().startEditing();
  await fill(3, []);
  server.delay("dashboard/saveMobileLayout", 500, 1);
  const saving = editor().saveLayout();
  await waitForAnswers();
  app.mask.cancel?.();
  expect(app.mask.isBlocking).toBe(false);
  editor().setTitle("Newer");
  await saving;
  expect(app.messages.box?.message).toBe(app.texts.DASHBOARD_SAVED_SUCCESS);
  expect([editor().state, editor().draft.title]).toEqual(["layout", "Newer"]);
  await editor().saveLayout();
  await waitForAnswers();
  expect([editor().state, saved().length]).toEqual(["view", 2]);
});

test("a user who opens a folder while a preview is saved gets there, and sees the result", async () => {
  const { app, editor, fill, server } = await start();
  await editor().startEditing();
  await fill(3, []);
  editor().showPreview();
  await waitForAnswers();
  server.delay("dashboard/saveMobileLayout", 50, 1);
  server.delay("dashboard/list", 200, 1);
  const saving = editor().saveLayout();
  await waitForAnswers();
  app.mask.cancel?.();
  app.catalogue.goToFolder("/Published/");
  app.messages.closeBox("discard");
  await saving;
  await expect.poll(() => app.messages.box?.message).toBe(app.texts.DASHBOARD_SAVED_SUCCESS);
  await expect.poll(() => app.pages.shown).toBe("dashboardList");
});

test("the background colour doesn't change when a layout is saved several times", async () => {
  const { choose, current, editor, saved } = await start({ isLazy: false });
  for (const title of ["One", "Two", "Three"]) {
    await editor().startEditing();
    editor().draft.title = `  ${title} `;
    if (title === "One") choose({ background: "#4490CC" });
    await editor().saveLayout();
  }
  const written = saved().map(({ header, background }) => [header, background]);
  expect(written).toEqual(["One", "Two", "Three"].map((title) => [title, "#4490CC"]));
  expect(current().description.layout?.background).toBe("#4490CC");
});

test("unknown fields of a layout are sent back to the server unchanged", () => {
  const others = { theme: "dark", background: "%23E2E6EE" };
  const stored = { ...others, layoutStructure: { contains: [], gap: 4 } };
  const one = new LayoutDraft({ ...stored, layoutType: "L1" }, []).layout;
  expect(one).toMatchObject({ ...others, layoutType: "l1", layoutStructure: { gap: 4 } });
  const two = new LayoutDraft({ ...stored, layoutType: "l2x1h" }, []).layout;
  expect(two).toMatchObject(others);
  expect(two.layoutStructure).not.toHaveProperty("gap");
});

test("a widget that another user has added stays in its slot", () => {
  const slots = { contains: [{ widgetIds: [1, 9] }, { widgetIds: [2] }] };
  const widgets = [1, 2].map((id) => new Widget({ id }));
  const draft = new LayoutDraft({ layoutType: "l2x1h", layoutStructure: slots }, widgets);
  const [slot] = draft.slots;
  if (slot) draft.removeVisibleWidget(slot);
  expect(draft.layout.layoutStructure?.contains).toEqual([{ widgetIds: [9] }, { widgetIds: [2] }]);
});

test("a slot contains the widgets of a tab widget, but not the tab widget itself", () => {
  const widgets = [new Widget({ id: 1, type: "tabWidget" }), new Widget({ id: 2, type: "trend" })];
  const draft = new LayoutDraft({ layoutType: "dl" }, widgets);
  expect(draft.slots.map((slot) => slot.widgets.map(({ id }) => id))).toEqual([[2]]);
  expect(draft.layout.layoutStructure?.contains).toEqual([{ widgetIds: [2] }]);
});

test("a widget can only be in one slot, and a new layout starts with empty slots", async () => {
  const { choose, drafted, editor, fill } = await start();
  const offered = (number: number) => {
    const { draft } = editor();
    const slot = draft.slots[number - 1];
    return slot && draft.listSelectableWidgets(slot).map(({ id }) => id);
  };
  await editor().startEditing();
  expect(offered(2)).toEqual([4]);
  await fill(1, [1, 3]);
  expect(offered(2)).toEqual([2, 4]);
  choose({ layoutType: "l2x1" });
  expect(drafted()).toEqual([[1, 3], [4], [5]]);
  choose({ layoutType: "l2x2" });
  expect(drafted()).toEqual([[], [], [], []]);
  expect(offered(4)).toEqual([1, 2, 3, 4, 5]);
});

test("the back button does nothing while a layout is being saved", async () => {
  const { app, device, editor, fill, saved, server } = await start();
  await editor().startEditing();
  await fill(1, [2]);
  server.delay("dashboard/saveMobileLayout", 40);
  const saving = editor().saveLayout();
  device.page.back();
  await waitForAnswers();
  expect(app.messages.box?.message).not.toBe(app.texts.DISCARD_CHANGES);
  await saving;
  await waitForAnswers();
  expect([editor().state, saved().length]).toEqual(["view", 1]);
});

test("a layout that is being saved is saved even if the user leaves, and a message says so", async () => {
  const { app, editor, fill, saved, server } = await start();
  await editor().startEditing();
  await fill(1, [2]);
  server.delay("dashboard/saveMobileLayout", 100);
  const saving = editor().saveLayout();
  app.routes.go("home");
  app.messages.closeBox("discard");
  await expect.poll(() => app.dashboards.current).toBeUndefined();
  await saving;
  expect(app.messages.box?.message).toBe(app.texts.DASHBOARD_SAVED_SUCCESS);
  expect(saved()).toHaveLength(1);
});

test.each(SERVER_BEHAVIORS)(
  "after a preview without changes, Cancel asks no question (widgets load %s)",
  async (_, character) => {
    const { app, editor, shown } = await start(character);
    const before = shown();
    await editor().startEditing();
    editor().showPreview();
    await waitForAnswers();
    expect([editor().state, shown()]).toEqual(["preview", before]);
    editor().closePreview();
    await editor().cancelEditing();
    expect([editor().state, app.messages.box]).toEqual(["view", undefined]);
  },
);

test("the back button closes one part of the editor after the other, and asks before changes are lost", async () => {
  const { app, device, drafted, editor, fill, shown } = await start();
  const back = async (answer?: string) => {
    device.page.back();
    await waitForAnswers();
    const isAsked = app.messages.box?.message === app.texts.DISCARD_CHANGES;
    app.messages.closeBox(answer);
    await waitForAnswers();
    return [editor().state, editor().wizard !== undefined, isAsked];
  };
  await editor().startEditing();
  expect(await back()).toEqual(["view", false, false]);
  await editor().startEditing();
  await fill(1, [2]);
  editor().openWizard();
  expect(await back()).toEqual(["layout", false, false]);
  for (const choice of [{ layoutType: "l2x2" }, { background: "#123456" }]) {
    editor().openWizard();
    Object.assign(editor().wizard ?? {}, choice);
    expect(await back("keep")).toEqual(["layout", true, true]);
    expect(await back("discard")).toEqual(["layout", false, true]);
  }
  expect(drafted()).toEqual([[2], [4], [5]]);
  editor().showPreview();
  await waitForAnswers();
  expect(await back()).toEqual(["layout", false, false]);
  expect(await back("keep")).toEqual(["layout", false, true]);
  expect(await back("discard")).toEqual(["view", false, true]);
  expect(shown()).toEqual([[1, 2, 3], [4], [5]]);
});

test.each(SERVER_BEHAVIORS)(
  "another page only opens when the user has discarded the draft (widgets load %s)",
  async (_, character) => {
    const { app, device, editor, fill, shown } = await start(character);
    for (const isPreviewed of [false, true]) {
      await editor().startEditing();
      await fill(1, [2]);
      if (isPreviewed) editor().showPreview();
      await waitForAnswers();
      for (const answer of ["keep", "discard"]) {
        expect(app.pages.shown).toBe("dashboardView");
        app.routes.go("favorites");
        expect(app.messages.box?.message).toBe(app.texts.DISCARD_CHANGES);
        app.messages.closeBox(answer);
        await waitForAnswers();
      }
      expect(app.pages.shown).toBe("favoritesTab");
      device.page.back();
      await waitForAnswers();
      expect([editor().state, shown()]).toEqual(["view", [[1, 2, 3], [4], [5]]]);
    }
  },
);

test.each(SERVER_BEHAVIORS)(
  "the draft is still there after a reload (widgets load %s)",
  async (_, character) => {
    const { app, drafted, editor, fill, saved } = await start(character);
    const reload = async () => {
      app.routes.openCurrentRoute();
      await waitForAnswers();
    };
    await editor().startEditing();
    editor().setTitle("100% Mine");
    await fill(1, [2]);
    await reload();
    expect([editor().state, drafted()]).toEqual(["layout", [[2], [4], [5]]]);
    expect([editor().draft.title, editor().hasUnsavedChanges]).toEqual(["100% Mine", true]);
    await editor().saveLayout();
    await waitForAnswers();
    expect(saved()).toHaveLength(1);
    await reload();
    expect(editor().state).toBe("view");
  },
);

test("without a connection, the user can leave the editor, and is asked before changes are lost", async () => {
  const { app, drafted, editor, fill, server, shown } = await start();
  await editor().startEditing();
  await fill(1, [2]);
  server.disconnect();
  await editor().saveLayout();
  editor().showPreview();
  await waitForAnswers();
  app.messages.closeBox();
  expect([editor().state, drafted()]).toEqual(["layout", [[2], [4], [5]]]);
  void editor().cancelEditing();
  expect(app.messages.box?.message).toBe(app.texts.DISCARD_CHANGES);
  app.messages.closeBox("discard");
  await waitForAnswers();
  expect([editor().state, shown()]).toEqual(["view", [[1, 2, 3], [4], [5]]]);
});

test("users who can't edit a dashboard see another user's preview as an ordinary dashboard", async () => {
  const { app, editor } = await start();
  const canEdit = () => {
    const { current } = app.dashboards;
    return current && listToolbarItems(app, current).some(({ itemId }) => itemId === "editButton");
  };
  expect(canEdit()).toBe(true);
  const [id, layout] = [app.dashboards.current?.description.id, '{"layoutType":"l1"}'];
  const open = () => app.dashboards.showDashboard(JSON.stringify({ id, layout, preview: true }));
  await open();
  expect(editor().state).toBe("preview");
  app.session.response = { instanceId: "1", isAdmin: false };
  await open();
  expect([editor().state, canEdit()]).toEqual(["view", false]);
});

const ADMIN = { instanceId: "1", isAdmin: true, categories: [{ id: 1, hasModifyRights: true }] };
const fixed = dashboard({ isBuilder: true, categoryId: 1, type: "published" });

test.each([
  ["by an administrator with rights for its category", ADMIN, fixed, true],
  [
    "not by an administrator without rights for its category",
    { ...ADMIN, categories: [] },
    fixed,
    false,
  ],
  [
    "by an administrator, if the server has no categories",
    { instanceId: "1", isAdmin: true },
    fixed,
    true,
  ],
  ["not by users who aren't administrators", { ...ADMIN, isAdmin: false }, fixed, false],
  [
    "not by an administrator without the right to build dashboards",
    ADMIN,
    { ...fixed, isBuilder: false },
    false,
  ],
  [
    "by any user, if the dashboard is private",
    { instanceId: "1" },
    { ...fixed, type: "Private" },
    true,
  ],
  ["not in a free grid", ADMIN, { ...freeGrid(), isBuilder: true, categoryId: 1 }, false],
  ["not before the dashboard is saved", ADMIN, { ...fixed, id: NEW_DASHBOARD_ID }, false],
  ["not while the dashboard is explored", ADMIN, { ...fixed, currentMode: "explore" }, false],
])("the layout of a dashboard can be edited %s", async (_, response, opened, expected) => {
  const { app, open } = await startDashboards();
  app.session.response = response;
  expect(canSaveLayout(app, await open(opened))).toBe(expected);
});

test("in a preview, the user can't drill down, sort or change anything", async () => {
  const { current, editor } = await start({ isLazy: false }, "Sales Overview");
  const { interaction, widgets } = current();
  const widget = widgets.find(({ title }) => title === "Best-Selling Products");
  if (!widget) throw new Error("There is no grid.");
  const grid = current().contentOf(widget, GridContent);
  const canSort = () =>
    listLeafHeaders(grid.gridData.columns).some(({ dataIndex = "" }) =>
      grid.getNextSortDirection(dataIndex),
    );
  expect(canSort()).toBe(true);
  await editor().startEditing();
  editor().showPreview();
  expect(canSort()).toBe(false);
  const [row] = grid.rows.main;
  if (row) grid.onRowTap(row, { x: 0, y: 0 }, "plus");
  expect(interaction.findOpenCard(MemberCard)?.actions).toEqual([]);
  interaction.openWidgetCard(widget, { x: 0, y: 0 });
  const card = interaction.findOpenCard(WidgetCard);
  expect(card?.canSearchMembers).toBe(false);
  expect(card?.settings.filter((line) => card.createEditorOpener(line))).toEqual([]);
  editor().closePreview();
  await waitForAnswers();
  expect(
    current()
      .parameters.toList()
      .some(({ downLevels }) => downLevels),
  ).toBe(false);
});

test("the editor starts with the layout that another user has saved since", async () => {
  const { current, drafted, editor, fill } = await start();
  const { layout } = current().description;
  const structure = { contains: [{ contains: [{ widgetIds: [1, 3] }, { widgetIds: [4] }] }] };
  const others = JSON.stringify({ ...layout, layoutStructure: structure, header: "Ours" });
  const fields = { resource: "dashboard", action: "saveMobileLayout", layout: others, value: true };
  await current().requests.send({ ...fields, id: current().description.id });
  await editor().startEditing();
  expect([editor().draft.title, drafted()]).toEqual(["Ours", [[1, 3], [4], []]]);
  expect(editor().hasUnsavedChanges).toBe(false);
  await fill(3, [2]);
  await editor().saveLayout();
  await waitForAnswers();
  expect(current().description.layout?.header).toBe("Ours");
});

test("a user who cancels the loading of the editor stays in the dashboard", async () => {
  const { app, editor, server } = await start();
  server.delay("dashboard/open", 60_000);
  const opening = editor().startEditing();
  await waitForAnswers();
  app.mask.cancel?.();
  await opening;
  expect(editor().state).toBe("view");
});

test("if the current layout can't be loaded, the user edits the visible one", async () => {
  const { drafted, editor, server, shown } = await start();
  server.fail("dashboard/open", { status: 0 });
  await editor().startEditing();
  expect(editor().state).toBe("layout");
  expect(drafted()).toEqual(shown());
});
