import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { startWithHomePage } from "../catalogueFixture.ts";

type Started = Awaited<ReturnType<typeof startWithHomePage>>;

/** Starts the client and opens a folder of the sample server. */
async function startIn(path: string, dataSet?: number) {
  const started = await startWithHomePage(dataSet === undefined ? {} : { dataSet });
  started.app.catalogue.goToFolder(path);
  await expect.poll(() => started.app.catalogue.listing.entries.length).toBeGreaterThan(0);
  return started;
}

const names = ({ app }: Started) => app.catalogue.listing.entries.map(({ name }) => name);

function entryNamed({ app }: Started, name: string) {
  const entry = app.catalogue.listing.entries.find((each) => each.name === name);
  if (!entry) throw new Error(`There is no ${name}.`);
  return entry;
}

/** Opens the menu of an entry and chooses one of its commands. */
function choose(started: Started, name: string, itemId: string) {
  const { entryActions } = started.app.catalogue;
  entryActions.tryOpenMenu(entryNamed(started, name), {} as Element);
  const command = entryActions.menu?.commands.find((each) => each.itemId === itemId);
  if (!command) throw new Error(`${name} has no ${itemId}.`);
  command.run();
}

async function rename(started: Started, name: string, newName: string) {
  choose(started, name, "renameDashboardContainer");
  const { renamePrompt } = started.app.catalogue.entryActions;
  renamePrompt?.setText(newName);
  await renamePrompt?.submit();
  return renamePrompt;
}

const treeRequests = ({ server }: Started) =>
  server.requestsFor("dashboard/tree").map(({ fields }) => fields);

test("renaming a folder changes its name and path in the list", async () => {
  const started = await startIn("/Published/", DATA_SET.strict);
  const prompt = await rename(started, "Sales Reports", "North America");
  expect(prompt?.panel.isOpen).toBe(false);
  expect(treeRequests(started)).toMatchObject([
    {
      treeAction: "renamefolder",
      path: "/Published/Sales+Reports/",
      newPath: "/Published/North+America/",
    },
  ]);
  expect(entryNamed(started, "North America").path).toBe("/Published/North+America/");

  started.app.catalogue.goToFolder("/Published/North America/");
  await expect.poll(() => started.app.catalogue.title).toBe("North America");
  expect(started.server.refusals).toEqual([]);
});

test("answers from before a change are updated with the change", async () => {
  const started = await startIn("/Published/");
  const { catalogue, dashboards, messages } = started.app;
  await dashboards.showDashboard("&dashboard=Sales Overview", { addsHistoryEntry: true });
  if (dashboards.current) catalogue.openSaveAsPanel(dashboards.current);
  const { saveAs } = catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);

  started.server.delay("dashboard/list", 200, 3);
  const lists = [catalogue.userDashboards.load(), saveAs?.serverPicker.open("/Published/")];
  const folder = catalogue.showFolder("/Published/");
  await rename(started, "Returns Desk", "Complaints");
  choose(started, "Sales Overview", "deleteDashboardContainer");
  messages.closeBox("yes");
  await expect.poll(() => treeRequests(started)).toHaveLength(2);
  await Promise.all([...lists, folder]);
  for (const { entries } of [
    catalogue.userDashboards,
    saveAs?.serverPicker.folder,
    catalogue.listing,
  ].flatMap((list) => list ?? [])) {
    const found = entries.map(({ name }) => name);
    expect(found).toContain("Complaints");
    expect(found).not.toContain("Returns Desk");
    expect(found).not.toContain("Sales Overview");
  }
});

test("going back to a saved copy that was renamed shows its new name", async () => {
  const started = await startWithHomePage();
  const { app, device } = started;
  const { catalogue, dashboards } = app;
  await dashboards.showDashboard("&dashboard=Sales Overview", { addsHistoryEntry: true });
  if (dashboards.current) catalogue.openSaveAsPanel(dashboards.current);
  const { saveAs } = catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  await saveAs?.serverPicker.open("/Private/");
  saveAs?.setNewDashboardName("Mine");
  await saveAs?.saveAtServer();
  catalogue.goToFolder("/Private/");
  await expect.poll(() => names(started)).toContain("Mine");
  await rename(started, "Mine", "Ours");
  device.page.back();
  await expect.poll(() => dashboards.current?.title).toBe("Ours");
});

test.each([..."$&+\\;=@#?/\":'", ""])("refuses the name %j without sending it", async (bad) => {
  const started = await startIn("/Published/");
  const prompt = await rename(started, "Returns Desk", bad && `Q1${bad}`);
  const { texts, messages } = started.app;
  expect(messages.box?.message).toBe(
    bad === "" ? texts.IDS_ERR_NAME_EMPTY : `${texts.DASHBOARD_INVALID_CHARACTERS}: ${bad}`,
  );
  expect(prompt?.panel.isOpen).toBe(true);
  expect(treeRequests(started)).toEqual([]);
});

test("if the name is taken, the prompt stays open and the server's message is shown", async () => {
  const started = await startIn("/Published/");
  const prompt = await rename(started, "Returns Desk", "Sales Overview");
  expect(started.app.messages.box?.message).toContain("already");
  expect(prompt).toMatchObject({ text: "Sales Overview", panel: { isOpen: true } });
  expect(names(started)).toContain("Returns Desk");
});

test("an unchanged name is not sent, even if its accents are encoded as on a Mac", async () => {
  const started = await startIn("/Published/");
  const name = "Cafe\u0301";
  started.app.catalogue.changeEntries(([first, ...others]) =>
    first ? [{ ...first, name }, ...others] : others,
  );
  const prompt = await rename(started, name, name);
  expect([prompt?.panel.isOpen, treeRequests(started)]).toEqual([false, []]);
});

test("renaming a folder updates the path of the open dashboard in it", async () => {
  const started = await startIn("/Published/");
  const { app } = started;
  const folder = entryNamed(started, "Sales Reports");
  await app.dashboards.showDashboard("&dashboard=Sales Q1 2026", { addsHistoryEntry: true });
  app.catalogue.entryActions.tryOpenMenu(folder, {} as Element);
  app.catalogue.entryActions.menu?.commands.at(-1)?.run();
  app.catalogue.entryActions.renamePrompt?.setText("Quarters");
  await app.catalogue.entryActions.renamePrompt?.submit();
  expect(app.dashboards.current?.description.path).toBe("/Published/Quarters/Sales+Q1+2026");
  expect(app.catalogue.parentFolders.at(-1)?.path).toBe("/Published/Quarters/");
});

test("renaming the open dashboard changes its title at once", async () => {
  const started = await startIn("/Published/");
  const { catalogue, dashboards } = started.app;
  const entry = entryNamed(started, "Returns Desk");
  await dashboards.showDashboard("&dashboard=Returns Desk", { addsHistoryEntry: true });
  catalogue.entryActions.tryOpenMenu(entry, {} as Element);
  catalogue.entryActions.menu?.commands.at(-1)?.run();
  catalogue.entryActions.renamePrompt?.setText("Complaints");
  await catalogue.entryActions.renamePrompt?.submit();
  expect(dashboards.current?.title).toBe("Complaints");
});

test("renames only one of two dashboards with the same name", async () => {
  const started = await startIn("/Published/");
  const { userDashboards } = started.app.catalogue;
  const [first] = userDashboards.entries;
  const twin = {
    ...entryNamed(started, "Returns Desk"),
    id: "twin",
    path: "/Private/Returns+Desk",
  };
  userDashboards.entries = first ? [twin, first] : [twin];
  await rename(started, "Returns Desk", "Complaints");
  expect(userDashboards.entries[0]?.name).toBe("Returns Desk");
});

test.each([
  [
    "refuses",
    { status: 200, body: { success: false, errorMessage: null, infoMessage: "It is in use." } },
  ],
  ["fails", { status: 500, body: { error: "It is in use." } }],
])("if the server %s to delete a dashboard, it stays in the list", async (_, failure) => {
  const started = await startIn("/Published/");
  const { messages } = started.app;
  started.server.fail("dashboard/tree", failure);
  choose(started, "Returns Desk", "deleteDashboardContainer");
  messages.closeBox("yes");
  await expect.poll(() => messages.box?.message).toBe("It is in use.");
  expect(names(started)).toContain("Returns Desk");
});

test.each([
  ["a deletion", "deleteDashboardContainer"],
  ["a new name", "renameDashboardContainer"],
])("all lists show %s although the server's answer was lost", async (_, itemId) => {
  const started = await startIn("/Published/");
  const { app, server } = started;
  server.fail("dashboard/tree", { status: 504, body: "<html>", isDone: true });
  choose(started, "Returns Desk", itemId);
  app.messages.closeBox("yes");
  const { renamePrompt } = app.catalogue.entryActions;
  renamePrompt?.setText("Complaints");
  await renamePrompt?.submit();
  await expect.poll(() => names(started)).not.toContain("Returns Desk");
  expect(app.messages.box?.message).toBe(app.texts.SERVER_UNABLE_TO_RESPOND);
  app.routes.go("home");
  const { userDashboards } = app.catalogue;
  await expect
    .poll(() => userDashboards.entries.map(({ name }) => name))
    .not.toContain("Returns Desk");
});

test("deletes a dashboard from all lists only after the user has answered Yes", async () => {
  const started = await startIn("/Published/");
  const { catalogue, messages } = started.app;
  const isRecent = () =>
    catalogue.userDashboards.entries.some(({ name }) => name === "Returns Desk");
  for (const answer of [undefined, "no"]) {
    for (const itemId of ["setHomeDashboardContainer", "deleteDashboardContainer"]) {
      choose(started, "Returns Desk", itemId);
      messages.closeBox(answer);
    }
  }
  expect(isRecent()).toBe(true);
  choose(started, "Returns Desk", "deleteDashboardContainer");
  messages.closeBox("yes");
  await expect.poll(() => names(started)).not.toContain("Returns Desk");
  expect(isRecent()).toBe(false);
  expect(treeRequests(started)).toHaveLength(1);
});

test("a deletion continues after the user has closed the mask", async () => {
  const started = await startIn("/Published/");
  const { mask, messages } = started.app;
  choose(started, "Returns Desk", "deleteDashboardContainer");
  started.server.delay("dashboard/tree", 50, 1);
  messages.closeBox("yes");
  await expect.poll(() => mask.isBlocking).toBe(true);
  mask.cancel?.();
  expect(mask.isBlocking).toBe(false);
  await expect.poll(() => names(started)).not.toContain("Returns Desk");
  expect(messages.box).toBeUndefined();
});

test("closing the mask before a deletion was sent cancels it", async () => {
  const started = await startIn("/Published/");
  const { app, server } = started;
  server.expireSessions();
  server.delay("authentication/login", 500, 1);
  const renewed = app.entrance.guard.checkSession();
  await waitForAnswers();
  choose(started, "Returns Desk", "deleteDashboardContainer");
  app.messages.closeBox("yes");
  await waitForAnswers();
  expect(app.mask.isBlocking).toBe(true);
  app.mask.cancel?.();
  await renewed;
  await waitForAnswers();
  expect(treeRequests(started)).toEqual([]);
  expect([names(started).includes("Returns Desk"), app.messages.box]).toEqual([true, undefined]);
});

test("the question before a deletion shows markup in the name as text", async () => {
  const started = await startIn("/Unpublished/");
  choose(started, "Margins & Discounts <b>draft", "deleteDashboardContainer");
  expect(started.app.messages.box?.message).toContain("Margins &amp; Discounts &lt;b>draft");
});

test("only one dashboard can be the home dashboard, and the user can unset it", async () => {
  const started = await startIn("/Published/", DATA_SET.strict);
  const { catalogue, messages } = started.app;
  const homes = () => catalogue.listing.entries.filter(({ isHome }) => isHome);
  for (const name of ["Returns Desk", "Sales Overview"]) {
    choose(started, name, "setHomeDashboardContainer");
    messages.closeBox("yes");
    await expect.poll(() => homes().map((home) => home.name)).toEqual([name]);
  }
  choose(started, "Sales Overview", "setHomeDashboardContainer");
  messages.closeBox("yes");
  await expect.poll(homes).toEqual([]);
  expect(treeRequests(started).at(-1)).toMatchObject({ treeAction: "removehome", id: "0" });
  expect(started.server.refusals).toEqual([]);
});

const HOME = "setHomeDashboardContainer";
const CHANGES = ["deleteDashboardContainer", "renameDashboardContainer"];

test.each([
  { offered: [HOME, ...CHANGES] },
  { features: { mobileAppDefaultDashboard: false }, offered: CHANGES },
  { features: { deleteDashboards: false }, offered: [] },
  { features: { hasPermissionForGlobalData: false }, offered: [HOME] },
  { categories: [{ id: 1, hasModifyRights: false }], offered: [HOME] },
  { categories: [], offered: [HOME] },
  { categories: [], type: "private", offered: [HOME, ...CHANGES] },
  { categories: undefined, offered: [HOME, ...CHANGES] },
  { categoryId: undefined, offered: [] },
])(
  "the menu of a dashboard in $categories with the features $features offers $offered",
  async (given) => {
    const started = await startIn("/Published/");
    const { catalogue, features, session } = started.app;
    features.flags = { ...features.flags, ...given.features };
    if (session.response && "categories" in given) {
      const { categories, ...response } = session.response;
      session.response = given.categories
        ? { ...response, categories: given.categories }
        : response;
    }
    catalogue.entryActions.tryOpenMenu(
      { ...entryNamed(started, "Returns Desk"), ...given },
      {} as Element,
    );
    const offered = catalogue.entryActions.menu?.commands.map(({ itemId }) => itemId) ?? [];
    expect(offered).toEqual(given.offered);
  },
);

test("the back button closes the question, deletes nothing and stays in the folder", async () => {
  const started = await startIn("/Published/");
  const { app, device } = started;
  choose(started, "Sales Reports", "deleteDashboardContainer");
  device.page.back();
  await expect.poll(() => app.messages.box).toBeUndefined();
  expect([app.catalogue.path, treeRequests(started)]).toEqual(["/Published/", []]);
});
