import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import type { App } from "../../app/App.ts";
import { openLinkDuring, waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { canSaveLayout } from "../../dashboard/editor/canSaveLayout.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import { startWithHomePage } from "../catalogueFixture.ts";

/** The id of the sample dashboard "Sales Q1 2026". */
const ID = "5a3e0001-0000-4000-a000-000000000003";

/** Opens a dashboard, and the panel to save it under another name. */
async function startSaving(options: Parameters<typeof startWithHomePage>[0] = {}) {
  const started = await startWithHomePage(options);
  const { app } = started;
  await app.dashboards.showDashboard(ID, { addsHistoryEntry: true });
  const dashboard = app.dashboards.current;
  if (!dashboard) throw new Error("The dashboard did not open.");
  app.catalogue.openSaveAsPanel(dashboard);
  const { saveAs } = app.catalogue;
  if (!saveAs) throw new Error("Nothing opened.");
  await expect.poll(() => saveAs.serverPicker.isLoading).toBe(false);
  return { ...started, dashboard, saving: saveAs };
}

/** Opens the stored dashboard, adds a step, and saves it. */
async function openAndSave(app: App, downLevel: DownLevel, name = "Sales Q1 2026") {
  await app.dashboards.showDashboard(ID, { addsHistoryEntry: true });
  const { current } = app.dashboards;
  if (!current) throw new Error("The dashboard did not open.");
  await current.update(current.widgets[0], { downLevel });
  app.catalogue.openSaveAsPanel(current);
  const { saveAs } = app.catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  saveAs?.setNewDashboardName(name);
  await saveAs?.saveAtServer({ carryOverNotes: false });
  return current;
}

type Started = Awaited<ReturnType<typeof startSaving>>;

const sent = ({ server }: Started) =>
  server.requestsFor("dashboard/save").map(({ fields }) => JSON.parse(fields.saveParams ?? ""));

async function list({ saving }: Started, path: string) {
  await saving.serverPicker.open(path);
  return saving.serverPicker.folder?.path;
}

test("opens in the folder of the dashboard, with its name", async () => {
  const { saving } = await startSaving();
  expect(saving.serverPicker.folder?.path).toBe("/Published/Sales+Reports/");
  expect(saving.newDashboardName).toBe("Sales Q1 2026");
  const own = saving.serverPicker.folder?.entries.find(({ path }) => path === saving.dashboardPath);
  expect(own?.name).toBe("Sales Q1 2026");
});

test("shows the path of the folder that is loading instead of the previous one", async () => {
  const { app, dashboard, server } = await startSaving();
  server.delay("dashboard/list", 50);
  app.catalogue.openSaveAsPanel(dashboard);
  const { saveAs } = app.catalogue;
  expect([saveAs?.serverPicker.isLoading, saveAs?.serverPicker.path]).toEqual([
    true,
    "/Published/Sales+Reports/",
  ]);
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  const listing = saveAs?.serverPicker.open("/Private/");
  expect(saveAs?.serverPicker.path).toBe("/Private/");
  await listing;
});

test('shows "Save" while a folder is loading, so that "Cancel" doesn\'t move there', async () => {
  const { app, dashboard } = await startSaving();
  app.catalogue.openSaveAsPanel(dashboard);
  const { saveAs } = app.catalogue;
  expect(saveAs?.serverPicker).toMatchObject({ isLoading: true, canSaveHere: true });
  await saveAs?.serverPicker.open("/");
  expect(saveAs?.serverPicker.canSaveHere).toBe(false);
  const listing = saveAs?.serverPicker.open("/Private/");
  expect(saveAs?.serverPicker).toMatchObject({ isLoading: true, canSaveHere: true });
  await listing;
});

test("after saving, the dashboard has its new id and name, and keeps its handle", async () => {
  const started = await startSaving();
  const { app, dashboard, device, saving, server } = started;
  const { sid } = dashboard;
  saving.setNewDashboardName("My Quarter");
  await saving.saveAtServer();
  expect(saving.panel.isOpen).toBe(false);
  expect(sent(started)).toEqual([
    {
      name: "My Quarter",
      categoryId: 1,
      oldCategoryId: 1,
      isOverwrite: false,
      type: "published",
      isSaveAs: true,
      parentName: "Sales Reports",
      isParentRoot: true,
      carryOverKMANData: false,
    },
  ]);
  expect(dashboard.title).toBe("My Quarter");
  const newId = dashboard.description.id ?? "";
  expect(newId).not.toBe(ID);
  expect(device.page.hash).toBe(`#dashboards/${newId}`);

  await app.catalogue.userDashboards.toggleFavorite(newId);
  expect(app.catalogue.userDashboards.isFavorite(newId)).toBe(true);
  expect(server.requestsFor("dashboard/favorite").at(-1)?.fields.id).toBe(newId);
  await dashboard.update(dashboard.widgets[0]);
  await app.dashboards.requestData({ resource: "kman", infoType: "general" });
  for (const operation of ["dashboard/update", "kman/general"]) {
    expect(server.requestsFor(operation).at(-1)?.fields).toMatchObject({ id: ID, sid });
  }
});

test("a saved dashboard is the first recent one on the home page", async () => {
  const { app, saving } = await startSaving();
  const { userDashboards } = app.catalogue;
  // The client has loaded the list before, as after a tap on the star.
  await userDashboards.load();
  saving.setNewDashboardName("My Quarter");
  await saving.saveAtServer();
  app.routes.go("home");
  await expect.poll(() => userDashboards.recent[0]?.name).toBe("My Quarter");
});

test("after saving a dashboard in their own folder, users can edit its layout", async () => {
  const { app, dashboard, saving } = await startSaving();
  expect(canSaveLayout(app, dashboard)).toBe(false);
  await saving.serverPicker.open("/Private/");
  saving.setNewDashboardName("My Quarter");
  await saving.saveAtServer();
  expect(canSaveLayout(app, dashboard)).toBe(true);
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  const { current } = app.dashboards;
  expect(current && canSaveLayout(app, current)).toBe(true);
});

test("editing the layout of a saved copy leaves the original unchanged", async () => {
  const { app, dashboard, device, saving } = await startSaving();
  const [widget] = dashboard.widgets;
  await dashboard.update(widget, { downLevel: { keyId: 1, dimensionId: 1, hostCode: "R-2" } });
  await saving.serverPicker.open("/Private/");
  saving.setNewDashboardName("My Quarter");
  await saving.saveAtServer();
  const { id } = dashboard.description;
  expect(device.page.hash).toBe(`#dashboards/${id}`);

  await dashboard.editor.startEditing();
  dashboard.editor.draft.title = "Mine";
  await dashboard.editor.saveLayout();
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  const opened = app.dashboards.current;
  expect(opened?.description).toMatchObject({ id, layout: { header: "Mine" } });
  // The steps are part of the copy, so they must not be applied again.
  expect(opened?.widgets[0]?.viewerPath).toEqual(widget?.viewerPath);
  await app.dashboards.showDashboard(ID, { addsHistoryEntry: true });
  expect(app.dashboards.current?.description.layout?.header).toBe("");
});

test.each([true, false])(
  "replaces a dashboard with the same name when the user agrees (carry over its notes: %s)",
  async (carryOver) => {
    const started = await startSaving();
    const { saving } = started;
    saving.setNewDashboardName("Sales Q2 2026");
    await saving.saveAtServer();
    expect(saving.panel.isOpen).toBe(true);
    const { overwriteQuestion } = saving;
    expect(overwriteQuestion?.message).toContain("Sales Q2 2026");
    overwriteQuestion?.setCarryOverNotes(carryOver);
    overwriteQuestion?.confirmOverwrite();
    await expect.poll(() => saving.panel.isOpen).toBe(false);
    expect(overwriteQuestion?.panel.isOpen).toBe(false);
    expect(sent(started).slice(1)).toMatchObject([
      { isOverwrite: true, carryOverKMANData: carryOver },
    ]);
  },
);

test("replaces a dashboard under its exact name, even if that ends with a space", async () => {
  const started = await startSaving();
  const { saving } = started;
  const name = "Sales Q2 2026 ";
  saving.serverPicker.changeEntries((entries) =>
    entries.map((each) => (each.name === name.trim() ? { ...each, name } : each)),
  );
  saving.setNewDashboardName(name);
  await saving.saveAtServer();
  expect(sent(started)).toMatchObject([{ name }]);
});

test("exploring a widget after saving and going up applies that step only once", async () => {
  const { app, dashboard, saving } = await startSaving();
  const into = [
    { keyId: 1, dimensionId: 1, hostCode: "R-2" },
    { keyId: 1, hostCode: "S-09" },
  ];
  await dashboard.update(dashboard.widgets[0], { downLevel: into });
  await saving.saveAtServer({ carryOverNotes: false });
  const opened = await openAndSave(app, { isUplevel: true });
  const [widget] = opened.widgets;
  if (widget) await app.dashboards.exploreWidget(widget);
  await expect.poll(() => app.dashboards.current).not.toBe(opened);
  expect(app.dashboards.current?.widgets[0]?.viewerPath).toEqual(widget?.viewerPath);
});

test("after a reload, a saved explored widget has its new name and the later steps", async () => {
  const { app, dashboard } = await startSaving();
  const [source] = dashboard.widgets;
  if (source) await app.dashboards.exploreWidget(source);
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  const explored = app.dashboards.current;
  if (explored) app.catalogue.openSaveAsPanel(explored);
  const { saveAs } = app.catalogue;
  await saveAs?.serverPicker.open("/Private/");
  saveAs?.setNewDashboardName("Regions");
  await saveAs?.saveAtServer();
  const [widget] = explored?.widgets ?? [];
  await explored?.update(widget, { downLevel: { keyId: 1, dimensionId: 1, hostCode: "R-2" } });
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current).not.toBe(explored);
  const { current } = app.dashboards;
  expect([current?.title, current?.widgets[0]?.viewerPath]).toEqual([
    "Regions",
    widget?.viewerPath,
  ]);
});

test.each(["My Quarter", "Sales Q1 2026"])(
  "after saving as %s, removing the later steps leaves the saved ones",
  async (name) => {
    const { app, dashboard, saving } = await startSaving();
    const [drilled] = dashboard.widgets;
    await dashboard.update(drilled, {
      downLevel: { keyId: 1, dimensionId: 1, hostCode: "R-2" },
    });
    const before = drilled?.viewerPath;
    await saving.saveAtServer({ carryOverNotes: false });
    const opened = await openAndSave(app, { keyId: 1, hostCode: "S-09" }, name);
    const [widget] = opened.widgets;
    expect(widget?.viewerPath).not.toEqual(before);

    await opened.update(widget, { parameters: { downLevels: [] } });
    expect(widget?.viewerPath).toEqual(before);
    for (const _ of [1, 2]) {
      const left = app.dashboards.current;
      app.routes.openCurrentRoute();
      await expect.poll(() => app.dashboards.current).not.toBe(left);
      expect(app.dashboards.current?.title).toBe(name);
      expect(app.dashboards.current?.widgets[0]?.viewerPath).toEqual(before);
    }
  },
);

test.each(["My Quarter", "Sales Q1 2026"])(
  "a dashboard that was saved as %s opens again with all steps, each applied once",
  async (name) => {
    const { app, dashboard, device, saving } = await startSaving();
    const [widget] = dashboard.widgets;
    const pathOf = (opened = app.dashboards.current) => opened?.widgets[0]?.viewerPath;
    const into = [
      { keyId: 1, dimensionId: 1, hostCode: "R-2" },
      { keyId: 1, hostCode: "S-09" },
    ];
    await dashboard.update(widget, { downLevel: into });
    saving.setNewDashboardName(name);
    await saving.saveAtServer();
    saving.overwriteQuestion?.confirmOverwrite();
    await expect.poll(() => saving.panel.isOpen).toBe(false);
    const saved = pathOf();
    await dashboard.update(widget, { downLevel: { isUplevel: true } });
    const left = pathOf();
    expect(left).not.toEqual(saved);

    const renewed = async (move: () => void) => {
      const before = app.dashboards.current;
      move();
      await expect.poll(() => [undefined, before].includes(app.dashboards.current)).toBe(false);
      return app.dashboards.current;
    };
    for (const _ of [1, 2])
      expect(pathOf(await renewed(app.routes.openCurrentRoute))).toEqual(left);
    const other = "5a3e0001-0000-4000-a000-000000000001";
    await app.dashboards.showDashboard(other, { addsHistoryEntry: true });
    const back = await renewed(() => device.page.back());
    expect([back?.title, pathOf(back)]).toEqual([name, left]);
  },
);

test.each([
  [
    "refuses",
    { status: 200, body: { errorMessage: "The folder is full." } },
    "The folder is full.",
  ],
  ["fails", { status: 500 }, "Ensure that you have publishing privileges"],
  [
    "saves the dashboard, but its answer is lost",
    { status: 504, body: "<html>", isDone: true },
    "not responding",
  ],
])("the panel keeps the new name if the server %s", async (_, failure, said) => {
  const { app, dashboard, saving, server } = await startSaving();
  server.fail("dashboard/save", failure);
  saving.setNewDashboardName("My Quarter");
  await saving.saveAtServer();
  expect(app.messages.box?.message).toContain(said);
  expect(saving).toMatchObject({ newDashboardName: "My Quarter", panel: { isOpen: true } });
  expect(dashboard.title).toBe("Sales Q1 2026");
});

test("refuses names with forbidden characters before sending them, and shows these characters", async () => {
  const started = await startSaving();
  started.saving.setNewDashboardName("Anna's Q1/Q2/Q3");
  await started.saving.saveAtServer();
  expect(started.app.messages.box?.message).toBe(
    "Dashboard name contains invalid character(s): ' /",
  );
  expect(sent(started)).toEqual([]);
  started.saving.openNewFolderPrompt();
  started.saving.newFolderPrompt?.setText("Q1/Q2");
  await started.saving.newFolderPrompt?.submit();
  expect(started.app.messages.box?.message).toBe("Folder name contains invalid character(s): /");
  expect(started.server.requestsFor("dashboard/tree")).toEqual([]);
});

test("lists a saved dashboard although the server's answer was lost", async () => {
  const { saving, server } = await startSaving();
  server.fail("dashboard/save", { status: 504, body: "<html>", isDone: true });
  saving.setNewDashboardName("My Quarter");
  await saving.saveAtServer();
  await expect
    .poll(() => saving.serverPicker.entries.map(({ name }) => name))
    .toContain("My Quarter");
});

test("lists a new folder although the server's answer was lost", async () => {
  const { saving, server } = await startSaving();
  server.fail("dashboard/tree", { status: 504, body: "<html>", isDone: true });
  expect(await saving.serverPicker.addFolder("Trip")).toBe(false);
  await expect.poll(() => saving.serverPicker.entries.map(({ name }) => name)).toContain("Trip");
});

test.each([
  ["/Published/Sales+Reports/Regions/", "/Published/Sales+Reports/", false],
  ["/Published/Sales+Reports/", "/Published/", false],
  ["/Published/Sales+Reports/", "/", true],
  ["/Private/", "/", false],
])("going up from %s opens %s (older server: %s)", async (path, above, isOlder) => {
  const started = await startSaving();
  await list(started, path);
  if (isOlder) started.server.fail("dashboard/list", { status: 404, body: {} });
  started.saving.openPreviousFolder();
  await expect.poll(() => started.saving.serverPicker.folder?.path).toBe(above);
});

test("if the server is busy, going up doesn't skip the folder and open the root", async () => {
  const started = await startSaving();
  const { saving, server } = started;
  server.fail("dashboard/list", { status: 503 });
  saving.openPreviousFolder();
  await waitForAnswers();
  expect(saving.serverPicker).toMatchObject({ path: "/Published/", isLoading: false });
  expect(saving.serverPicker.failure).toBeDefined();
});

test("when the client resumes, it reloads a folder that has failed, and the user can save there", async () => {
  const { device, saving, server } = await startSaving();
  server.fail("dashboard/list", { status: 503 });
  await saving.serverPicker.open("/Published/");
  expect(saving.serverPicker.canSaveHere).toBe(false);
  device.lifecycle.fireEvent("pause");
  device.lifecycle.fireEvent("resume");
  await expect.poll(() => saving.serverPicker.entries).not.toEqual([]);
  expect(saving.serverPicker).toMatchObject({ canSaveHere: true, failure: undefined });
  saving.setNewDashboardName("My Quarter");
  await saving.saveAtServer();
  expect(saving.panel.isOpen).toBe(false);
});

test("asks before replacing a dashboard that is missing in the list", async () => {
  const { saving, server } = await startSaving();
  server.fail("dashboard/save", {
    status: 200,
    body: { dashboardExists: true, message: "Replace it?" },
  });
  saving.setNewDashboardName("Not in the list");
  await saving.saveAtServer();
  expect(saving.overwriteQuestion?.message).toBe("Replace it?");
});

test("after a failed save, closing the panel asks whether to discard the name", async () => {
  const { app, saving, server } = await startSaving();
  server.disconnect();
  saving.setNewDashboardName("My Quarter");
  await saving.saveAtServer();
  app.messages.closeBox();
  for (const answer of ["keep", "discard"]) {
    expect(saving).toMatchObject({ newDashboardName: "My Quarter", panel: { isOpen: true } });
    const dismissed = saving.panel.dismiss();
    expect(app.messages.box?.message).toBe(app.texts.DISCARD_CHANGES);
    app.messages.closeBox(answer);
    await dismissed;
  }
  expect(saving.panel.isOpen).toBe(false);
});

test("if the user doesn't wait for the server, the dashboard is saved once and a message says so", async () => {
  const started = await startSaving();
  const { app, dashboard, saving, server } = started;
  saving.setNewDashboardName("My Quarter");
  server.delay("dashboard/save", 300, 1);
  const done = saving.saveAtServer();
  await waitForAnswers();
  app.mask.cancel?.();
  expect(app.mask.isBlocking).toBe(false);
  // A second tap must not save the dashboard twice.
  await saving.saveAtServer();
  await done;
  expect(sent(started)).toHaveLength(1);
  expect([dashboard.title, saving.panel.isOpen]).toEqual(["My Quarter", false]);
  expect(app.messages.currentToast?.message).toContain("Sales Reports");
});

test.each([
  ["My Quarter", "Saved in"],
  ["Sales Q2 2026", "Dashboard cannot be saved successfully"],
])(
  "if a link opens while a dashboard is saved as %o, a message says: %s",
  async (name, expected) => {
    const started = await startSaving();
    const { app, saving, server } = started;
    saving.setNewDashboardName(name);
    const opened = openLinkDuring(started, "action=save");
    const saved = saving.saveAtServer();
    // The link closes the panel.
    saving.panel.discardAndClose();
    await Promise.all([opened, saved]);
    const { box, currentToast } = app.messages;
    expect(box?.message ?? currentToast?.message).toContain(expected);
    expect(server.requestsFor("dashboard/save")).toHaveLength(1);
  },
);

test("a dashboard that is still being saved neither blocks the next page nor changes it", async () => {
  const started = await startSaving();
  const { app, client, device, saving, server } = started;
  const { hash } = device.page;
  saving.setNewDashboardName("My Quarter");
  server.delay("dashboard/save", 400);
  const saved = saving.saveAtServer();
  await waitForAnswers();
  expect(app.mask.isBlocking).toBe(true);
  await client.links.openUrl("orvane://?dashboard=Returns+Desk&categoryId=1");
  await expect.poll(() => app.dashboards.current?.title).toBe("Returns Desk");
  expect([app.mask.isBlocking, saving.isSaving]).toEqual([false, true]);
  // The same dashboard opens again in the same entry of the browser's history.
  app.routes.back();
  await expect.poll(() => app.dashboards.current?.title).toBe("Sales Q1 2026");
  expect(saving.isSaving).toBe(true);
  await saved;
  expect(device.page.hash).toBe(hash);
  expect(app.messages.currentToast).toBeDefined();
});

test("opening a folder during a save works, and going back shows the saved dashboard", async () => {
  const { app, dashboard, device, saving, server } = await startSaving();
  saving.setNewDashboardName("My Quarter");
  server.delay("dashboard/save", 50, 1);
  server.delay("dashboard/list", 400, 1);
  const done = saving.saveAtServer();
  await waitForAnswers();
  app.mask.cancel?.();
  app.catalogue.goToFolder("/Published/");
  const { hash } = device.page;
  await done;
  expect([dashboard.title, device.page.hash]).toEqual(["My Quarter", hash]);
  device.page.back();
  await waitForAnswers();
  expect([app.dashboards.current, device.page.hash]).toEqual([
    dashboard,
    `#dashboards/${dashboard.description.id}`,
  ]);
});

test("a name that the user corrects during a save can be saved next", async () => {
  const { app, dashboard, saving, server } = await startSaving();
  saving.setNewDashboardName("My Qarter");
  server.delay("dashboard/save", 300, 1);
  const done = saving.saveAtServer();
  await waitForAnswers();
  app.mask.cancel?.();
  saving.setNewDashboardName("My Quarter");
  await done;
  expect([dashboard.title, saving.panel.isOpen, saving.newDashboardName]).toEqual([
    "My Qarter",
    true,
    "My Quarter",
  ]);
  await saving.saveAtServer();
  expect([dashboard.title, saving.panel.isOpen]).toEqual(["My Quarter", false]);
});

test("if the user changes a taken name during a save, nothing is replaced", async () => {
  const started = await startSaving();
  const { app, saving, server } = started;
  server.delay("dashboard/save", 300, 1);
  const done = saving.saveAtServer();
  await waitForAnswers();
  app.mask.cancel?.();
  saving.setNewDashboardName("Sales Q2 2026");
  const { folder } = saving.serverPicker;
  saving.openPreviousFolder();
  await done;
  expect([saving.overwriteQuestion, saving.serverPicker.folder]).toEqual([undefined, folder]);
  await saving.saveAtServer();
  expect(saving.overwriteQuestion?.message).toContain("Sales Q2 2026");
  expect(sent(started).map(({ isOverwrite }) => isOverwrite)).toEqual([false, false]);
});

test("the back gesture doesn't close the panel during a save", async () => {
  const { app, saving, server } = await startSaving();
  server.delay("dashboard/save", 50);
  saving.setNewDashboardName("My Quarter");
  const saved = saving.saveAtServer();
  await saving.panel.handleBackGesture();
  expect([app.messages.box, saving.panel.isOpen]).toEqual([undefined, true]);
  await saved;
  expect([app.messages.box, saving.panel.isOpen]).toEqual([undefined, false]);
});

test.each([
  ["offline", ["Shop", undefined]],
  ["online", ["/Published/Samples/Layouts/", "/Published/Samples/", "/Published/"]],
] as const)(
  "the back gesture leaves the opened folders before it closes the panel: %s",
  async (mode, expected) => {
    const { saving } = await startSaving();
    const { panel } = saving;
    const goInto = async (name: string) => {
      const entry = saving.serverPicker.folder?.entries.find((each) => each.name === name);
      if (!entry) throw new Error(`There is no ${name}.`);
      saving.openFolderOrUseName(entry);
      await expect.poll(() => saving.serverPicker.isLoading).toBe(false);
    };
    // The user goes up with the button, and then down into other folders.
    saving.openPreviousFolder();
    await expect.poll(() => saving.serverPicker.isLoading).toBe(false);
    await goInto("Samples");
    await goInto("Layouts");
    saving.showTab(mode);
    if (mode === "offline") await saving.offlinePicker?.addFolder("Shop");
    const seen: unknown[] = [];
    while (panel.isOpen) {
      seen.push(
        mode === "offline"
          ? saving.offlinePicker?.folder?.folderName
          : saving.serverPicker.folder?.path,
      );
      await panel.handleBackGesture();
      await waitForAnswers();
    }
    expect(seen).toEqual(expected);
  },
);

test("shows the folder that was requested last, even if another answer arrives later", async () => {
  const { saving, server } = await startSaving();
  server.delay("dashboard/list", 60, 1);
  const slow = saving.serverPicker.open("/Published/Departments/");
  await saving.serverPicker.open("/Published/Samples/");
  await slow;
  expect(saving.serverPicker.folder?.parentName).toBe("Samples");
});

test.each([
  ["/", [{ id: 1, hasModifyRights: true }], false],
  ["/Published/Samples/", [{ id: 1, hasModifyRights: true }], true],
  ["/Published/Samples/", [{ id: 1, hasModifyRights: false }], false],
  ["/Private/", [], true],
])("in %s with the categories %j, the user can save: %s", async (path, categories, isOpen) => {
  const started = await startSaving();
  const { session } = started.app;
  if (session.response) session.response = { ...session.response, categories };
  await list(started, path);
  expect(started.saving.serverPicker.canSaveHere).toBe(isOpen);
});

test("the user can't save in a folder that could not be loaded, but can load it again", async () => {
  const started = await startSaving();
  const { saving, server } = started;
  server.fail("dashboard/list", { status: 500, body: { errorMessage: "Too many users." } });
  await saving.serverPicker.open("/Published/Samples/");
  expect(saving.serverPicker).toMatchObject({ failure: "Too many users.", canSaveHere: false });
  expect(await list(started, saving.serverPicker.folder?.path ?? "")).toBe("/Published/Samples/");
  expect(saving.serverPicker.failure).toBeUndefined();
});

test("a new folder appears in alphabetical order, and the dashboard can be saved in it", async () => {
  const started = await startSaving();
  const { saving } = started;
  await list(started, "/Published/Samples/");
  saving.openNewFolderPrompt();
  saving.newFolderPrompt?.setText("big ideas");
  await saving.newFolderPrompt?.submit();
  expect(saving.newFolderPrompt?.panel.isOpen).toBe(false);
  const names = () => saving.serverPicker.folder?.entries.slice(0, 3).map(({ name }) => name);
  expect(names()).toEqual(["big ideas", "Layouts", "Broken Dashboard"]);

  const [folder] = saving.serverPicker.folder?.entries ?? [];
  if (folder) saving.openFolderOrUseName(folder);
  await expect.poll(() => saving.serverPicker.folder?.parentName).toBe("big ideas");
  await saving.saveAtServer();
  expect(started.dashboard.description.path).toBe("/Published/Samples/big+ideas/Sales+Q1+2026");
});

test("a new folder is not listed in another folder that the user has opened meanwhile", async () => {
  const started = await startSaving();
  const { app, saving, server } = started;
  server.delay("dashboard/tree", 200);
  saving.openNewFolderPrompt();
  saving.newFolderPrompt?.setText("big ideas");
  const done = saving.newFolderPrompt?.submit();
  await waitForAnswers();
  app.mask.cancel?.();
  await list(started, "/Published/");
  await done;
  const names = saving.serverPicker.folder?.entries.map(({ name }) => name);
  expect(names).toContain("Sales Reports");
  expect(names).not.toContain("big ideas");
});

test("users without the right to save at the server can only save on the device", async () => {
  const { app, dashboard, saving } = await startSaving();
  expect(saving).toMatchObject({ hasServerTab: true, isOfflineTabOpen: false });
  app.features.flags = { ...app.features.flags, supportsPrivateDashboards: false };
  app.catalogue.openSaveAsPanel(dashboard);
  expect(app.catalogue.saveAs).toMatchObject({ hasServerTab: false, isOfflineTabOpen: true });
});

test("after saving on the device, a message names the folder", async () => {
  const { app, saving } = await startSaving();
  saving.showTab("offline");
  await saving.offlinePicker?.addFolder("R&D");
  await saving.saveOnDevice();
  expect(saving.panel.isOpen).toBe(false);
  expect(app.messages.currentToast?.message).toBe("Saved in R&amp;D");
});

test("refuses to save on the device without a name", async () => {
  const { app, saving } = await startSaving();
  saving.showTab("offline");
  await saving.offlinePicker?.addFolder("Trip");
  saving.setNewDashboardName("");
  await saving.saveOnDevice();
  expect(app.messages.box?.message).toBe(app.texts.OFFLINE_NAME_REQUIRED);
  expect(saving.panel.isOpen).toBe(true);
});

test("on the device, a name with a space at the end counts as the same name", async () => {
  const { app, saving } = await startSaving();
  saving.showTab("offline");
  await saving.offlinePicker?.addFolder("Trip");
  await saving.offlinePicker?.saveDashboard("Mine");
  await saving.offlinePicker?.open();
  saving.openNewFolderPrompt();
  saving.newFolderPrompt?.setText("Trip ");
  void saving.newFolderPrompt?.submit();
  const question = () => app.messages.box?.message;
  await expect.poll(question).toBe(app.texts.OFFLINE_FOLDER_NAME_OVERWRITE);
  app.messages.closeBox();

  await saving.offlinePicker?.open(saving.offlinePicker.entries[0]?.id);
  saving.setNewDashboardName("Mine ");
  void saving.saveOnDevice();
  await expect.poll(question).toBe(app.texts.OFFLINE_NAME_OVERWRITE);
});

test("a dashboard that was opened by its name is saved with its id", async () => {
  const { app, server } = await startWithHomePage({ dataSet: DATA_SET.strict });
  const byName = "&dashboard=Sales Q1 2026&categoryId=1&dbType=published";
  await app.dashboards.showDashboard(byName, { addsHistoryEntry: true });
  const { current } = app.dashboards;
  if (current) app.catalogue.openSaveAsPanel(current);
  const { saveAs } = app.catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  saveAs?.setNewDashboardName("My Quarter");
  await saveAs?.saveAtServer();
  const [request] = server.requestsFor("dashboard/save");
  expect(request?.fields).toMatchObject({ id: ID, sid: current?.sid });
  expect(request?.fields).not.toHaveProperty("type");
  expect([current?.title, server.refusals]).toEqual(["My Quarter", []]);
});

test("lists a new folder only after the server has confirmed it", async () => {
  const { app, saving, server } = await startSaving({ dataSet: DATA_SET.strict });
  const names = () => saving.serverPicker.folder?.entries.map(({ name }) => name);
  const add = async () => {
    saving.openNewFolderPrompt();
    const { newFolderPrompt } = saving;
    newFolderPrompt?.setText("2027");
    await newFolderPrompt?.submit();
  };
  server.fail("dashboard/tree", { status: 200, body: {} });
  await add();
  expect(app.messages.box?.message).toBe(app.texts.IDS_UNEXPECTED_ERROR);
  expect(names()).not.toContain("2027");
  await add();
  expect(names()).toContain("2027");
  expect(server.refusals).toEqual([]);
});

test("saves the dashboard although the session was lost before", async () => {
  const { app, dashboard, saving, server } = await startSaving();
  saving.setNewDashboardName("My Quarter");
  server.restart();
  await saving.saveAtServer();
  expect([app.messages.box, dashboard.title]).toEqual([undefined, "My Quarter"]);
});

test("after a lost session, the typed name is still there, also for an explored widget", async () => {
  const { app, dashboard, saving, server } = await startSaving();
  const [source] = dashboard.widgets;
  const reopen = () => {
    if (app.dashboards.current) app.catalogue.openSaveAsPanel(app.dashboards.current);
    return app.catalogue.saveAs;
  };
  saving.setNewDashboardName("My Quarter");
  // The panel also closes in this way when the sign-in page appears.
  saving.panel.discardAndClose();
  expect(reopen()?.newDashboardName).toBe("My Quarter");
  reopen()?.cancel();
  expect(reopen()?.newDashboardName).toBe("Sales Q1 2026");

  if (source) await app.dashboards.exploreWidget(source);
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  reopen()?.setNewDashboardName("Regions");
  server.restart();
  await app.entrance.guard.checkSession();
  expect(reopen()?.newDashboardName).toBe("Regions");
  await app.catalogue.saveAs?.serverPicker.open("/Private/");
  await app.catalogue.saveAs?.saveAtServer();
  expect(app.dashboards.current?.title).toBe("Regions");
  expect(reopen()?.isChanged).toBe(false);
});
