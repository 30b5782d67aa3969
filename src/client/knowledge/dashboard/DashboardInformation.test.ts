import { afterEach, expect, test, vi } from "vitest";
import { SERVER_URL, startClient } from "../../../../tests/startClient.ts";
import { Dashboard } from "../../dashboard/Dashboard.ts";
import { dashboard as response, waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { MemberCard } from "../../interaction/member/MemberCard.ts";
import type { Draft } from "../Draft.ts";
import { KnowledgePanel } from "../KnowledgePanel.ts";
import { openDashboard, photo } from "../knowledgeFixture.ts";

afterEach(() => void vi.useRealTimers());

const MEMBER = { keyId: 1, hostCode: "R-1", name: "Iberia", dataFields: [] };

/** Opens the dialog for a new item, and fills it in. */
function write(panel: KnowledgePanel, kind: Draft["kind"], filled: Partial<Draft>) {
  panel.openEditPopup(kind);
  const { popup } = panel;
  if (!popup) throw new Error("There is no dialog.");
  Object.assign(popup.draft, filled);
  return popup;
}

test("a new link, comment and description are sent, shown at once, and still there after a reload", async () => {
  const { dashboard, openPanel, server, updates } = await openDashboard();
  const panel = await openPanel();
  const { dashboardInformation } = panel.knowledge;
  expect(server.requestsFor("kman/dashboard")[0]?.fields).toEqual({
    resource: "kman",
    infoType: "dashboard",
    id: dashboard.description.id,
    sid: dashboard.sid,
  });
  expect([dashboardInformation.items.resources, dashboardInformation.items.comments]).toMatchObject(
    [
      [{ title: "How we count sales" }, { address: `${SERVER_URL}/uploadedimages/window.svg` }],
      [{ author: "Tomas Hale", createdOn: new Date("2026-12-07T09:05:00Z") }, {}],
    ],
  );

  await write(panel, "link", {
    title: "News",
    link: "<brindle.example> ",
    text: "All of it",
  }).save();
  await write(panel, "comment", { text: " " }).save();
  await write(panel, "description", { text: "<b>New</b>" }).save();
  expect(panel.popup?.panel.isOpen).toBe(false);
  const about = { infoType: "update", id: dashboard.description.id, isDelete: "false" };
  expect(updates().map(({ fields }) => fields)).toMatchObject([
    {
      ...about,
      resourceTitle: "News",
      resourceDescription: "All of it",
      resourceLinkUrl: "brindle.example",
    },
    { ...about, commentText: " " },
    { ...about, dashboardDescription: "<b>New</b>" },
  ]);
  const shown = {
    description: dashboardInformation.description,
    items: dashboardInformation.items,
  };
  expect(shown).toMatchObject({
    description: "<b>New</b>",
    items: {
      resources: [{}, {}, { title: "News", address: "http://brindle.example" }],
      comments: [{}, {}, { text: " ", author: "demo" }],
    },
  });
  await dashboardInformation.load();
  expect({
    description: dashboardInformation.description,
    items: dashboardInformation.items,
  }).toEqual(shown);

  server.fail("kman/dashboard", { status: 200, body: { comments: [] } });
  await dashboardInformation.load();
  expect(dashboardInformation.description).toBe("");
});

test("a photo is sent with its name and type, and can be sent again after a failure", async () => {
  const { app, device, openPanel, server, updates } = await openDashboard();
  const panel = await openPanel();
  await panel.addPhoto();
  expect(panel.popup).toBeUndefined();

  device.photo = photo("Regal & Co #1.png");
  await panel.addPhoto();
  const { popup } = panel;
  popup?.draft.setTitle("Shelf");
  server.fail("kman/update", { status: 413, body: "<h1>Request Entity Too Large</h1>" });
  await popup?.save();
  expect(app.messages.box?.message).toBe(app.texts.FILE_SIZE_TOO_LARGE);
  server.fail("kman/update", { status: 0 });
  await popup?.save();
  expect(app.messages.box?.message).toBe(app.texts.UNEXPECTED_UNKNOWN_ERROR);
  await popup?.save();
  const sent = updates().at(-1);
  expect(sent?.headers["content-type"]).toMatch(/^multipart\/form-data/);
  expect(sent?.file).toMatchObject({ name: "Regal & Co #1.png", type: "image/png" });
  expect(Object.keys(sent?.fields ?? {}).sort()).toEqual([
    "id",
    "infoType",
    "isDelete",
    "resource",
    "resourceDescription",
    "resourceTitle",
    "resourceUploadedFile",
  ]);
  const address = panel.knowledge.dashboardInformation.items.resources.at(-1)?.address ?? "";
  const file = await server.answer(new Request(address));
  expect([file.headers.get("content-type"), await file.text()]).toEqual(["image/png", "a shelf"]);

  app.messages.closeBox();
  server.forgetRequests();
  await write(panel, "photo", { title: "Another" }).save();
  expect(updates()).toEqual([]);
  expect(app.messages.box?.message).toBe(app.texts.UNEXPECTED_UNKNOWN_ERROR);
});

test("the upload of a large photo may take ten minutes on a slow connection", async () => {
  const { openPanel, server, updates } = await openDashboard();
  const panel = await openPanel();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const minutes = 10;
  server.delay("kman/update", minutes * 60_000, 1);
  const large = new File([new Uint8Array(5_000_000)], "shelf.jpg", { type: "image/jpeg" });
  const { panel: dialog, save } = write(panel, "photo", { photo: large });
  const saved = save();
  await expect.poll(updates).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(minutes * 60_000);
  await saved;
  expect(dialog.isOpen).toBe(false);
});

test.each([
  [
    "an error message with status 500",
    { status: 500, body: { errorMessage: "The wall is full." } },
    "The wall is full.",
  ],
  [
    "an error message inside a successful answer",
    { status: 200, body: { response: { errorMessage: "No." } } },
    "No.",
  ],
  ["the error page of a proxy", { status: 502, body: "<h1>Bad gateway</h1>" }, undefined],
])("after %s, the comment is still there, and can be sent again", async (_, failure, message) => {
  const { app, openPanel, server } = await openDashboard();
  const panel = await openPanel();
  server.fail("kman/update", failure);
  const popup = write(panel, "comment", { text: "Long thought" });
  await popup.save();
  expect(app.messages.box?.message).toBe(message ?? app.texts.UNEXPECTED_UNKNOWN_ERROR);
  expect(popup.panel.isOpen).toBe(true);

  await popup.panel.dismiss();
  panel.openEditPopup("comment");
  expect(panel.popup?.draft.text).toBe("Long thought");
  await panel.popup?.save();
  expect(panel.knowledge.dashboardInformation.items.comments.at(-1)?.text).toBe("Long thought");
  panel.openEditPopup("comment");
  expect(panel.popup?.draft.text).toBe("");
});

test("if the user cancels the saving of a comment, there is no error message and the dialog stays open", async () => {
  const { app, openPanel, server } = await openDashboard();
  const popup = write(await openPanel(), "comment", { text: "Long thought" });
  server.delay("kman/update", 60_000);
  const saving = popup.save();
  await waitForAnswers();
  app.mask.cancel?.();
  await saving;
  expect([app.messages.box, popup.panel.isOpen]).toEqual([undefined, true]);
});

test("a comment whose answer was lost isn't added twice when the user saves it again", async () => {
  const { openPanel, server } = await openDashboard();
  const panel = await openPanel();
  const { dashboardInformation } = panel.knowledge;
  const count = () =>
    dashboardInformation.items.comments.filter(({ text }) => text === "Late").length;
  const popup = write(panel, "comment", { text: "Late" });
  server.fail("kman/update", { status: 0, isDone: true });
  await popup.save();
  expect(popup.panel.isOpen).toBe(true);
  await popup.save();
  expect([popup.panel.isOpen, count()]).toEqual([false, 1]);
  await dashboardInformation.load();
  expect(count()).toBe(1);
  await write(panel, "comment", { text: "Late" }).save();
  expect(count()).toBe(2);
});

test("a comment whose answer was lost isn't added twice when the user saves it after a reload", async () => {
  const { app, dashboard, device, openPanel, server } = await openDashboard();
  server.fail("kman/update", { status: 0, isDone: true });
  await write(await openPanel(), "comment", { text: "Late" }).save();
  app.messages.closeBox();
  device.lifecycle.fireEvent("pause");
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  const { dashboardInformation } = app.dashboards.current?.interaction.knowledge ?? {};
  await dashboardInformation?.load();
  await dashboardInformation?.saveDraft(dashboardInformation.findOrCreateDraft("comment"));
  expect(dashboardInformation?.items.comments.filter(({ text }) => text === "Late")).toHaveLength(
    1,
  );
});

test("a photo whose answer was lost isn't added twice, even if its description has several lines", async () => {
  const { openPanel, server } = await openDashboard();
  const panel = await openPanel();
  const popup = write(panel, "photo", { title: "Shelf", text: "Empty\nagain", photo: photo() });
  server.fail("kman/update", { status: 0, isDone: true });
  await popup.save();
  await popup.save();
  const { resources } = panel.knowledge.dashboardInformation.items;
  expect(resources.filter(({ title }) => title === "Shelf")).toHaveLength(1);
});

test("the dialog for the description contains the server's current text, not the one in the panel", async () => {
  const { dashboard, openPanel, server } = await openDashboard();
  const panel = await openPanel();
  const other = await startClient({ server });
  await other.app.dashboards.requestData({
    resource: "kman",
    infoType: "update",
    id: dashboard.description.id,
    isDelete: false,
    dashboardDescription: "Written on the phone",
  });
  await panel.editDescription();
  expect(panel.popup?.draft.text).toBe("Written on the phone");
});

test("a description that another user has changed replaces an unedited draft, but not an edited one", async () => {
  const { openPanel, server } = await openDashboard();
  const panel = await openPanel();
  const { dashboardInformation } = panel.knowledge;
  const describeAnew = (description: string) => {
    server.fail("kman/dashboard", { status: 200, body: { description } });
    return dashboardInformation.load();
  };
  panel.openEditPopup("description");
  await describeAnew("By Ines");
  expect(dashboardInformation.findOrCreateDraft("description").text).toBe("By Ines");
  dashboardInformation.findOrCreateDraft("description").setText("By me");
  await describeAnew("By Ines again");
  expect(dashboardInformation.findOrCreateDraft("description").text).toBe("By me");
});

test("unsent drafts are restored after a reload, and the user is asked before leaving the dashboard", async () => {
  const { app, device, interaction, openPanel, dashboard } = await openDashboard();
  const [widget] = dashboard.widgets;
  if (widget) interaction.openMemberCard(widget, MEMBER, { x: 0, y: 0 });
  interaction.knowledge.selectedMember?.draft.setText("About them");
  const panel = await openPanel();
  panel.openEditPopup("comment");
  panel.popup?.draft.setText("Long thought");
  await panel.popup?.panel.dismiss();
  panel.panel.close();

  // The client gets this event before a reload.
  device.lifecycle.fireEvent("pause");
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  const reloaded = app.dashboards.current?.interaction;
  if (widget) reloaded?.openMemberCard(widget, MEMBER, { x: 0, y: 0 });
  const { dashboardInformation, selectedMember } = reloaded?.knowledge ?? {};
  const texts = [
    dashboardInformation?.findOrCreateDraft("comment").text,
    selectedMember?.draft.text,
  ];
  expect(texts).toEqual(["Long thought", "About them"]);
  reloaded?.lastCard?.panel.close();

  const ways = [() => app.routes.go("favorites"), app.pages.goBack, () => device.page.back()];
  for (const leave of ways) {
    leave();
    await expect.poll(() => app.messages.box?.message).toBe(app.texts.DISCARD_CHANGES);
    // The title says what would be lost, because nothing on the page shows it.
    expect(app.messages.box?.title).toBe("Knowledge Manager, Iberia");
    app.messages.closeBox("keep");
    await waitForAnswers();
    expect(app.pages.shown).toBe("dashboardView");
  }
  device.page.back();
  app.messages.closeBox("discard");
  await expect.poll(() => app.pages.shown).toBe("homeTab");
});

test("discarded drafts are not restored when the user returns to the dashboard", async () => {
  const { app, dashboard, interaction } = await openDashboard();
  interaction.knowledge.dashboardInformation.findOrCreateDraft("comment").setText("Long thought");
  dashboard.saveToHistory();
  expect(app.routes.state).toHaveProperty("notes");
  app.routes.go("home");
  app.messages.closeBox("discard");
  await expect.poll(() => app.pages.shown).toBe("homeTab");
  app.routes.back();
  await expect.poll(() => app.pages.shown).toBe("dashboardView");
  expect(app.dashboards.current?.hasUnfinishedWork).toBe(false);
});

test('after "Save As", the panel loads and saves information about the new dashboard', async () => {
  const { dashboard, openPanel, server } = await openDashboard();
  const id = "5a3e0001-0000-4000-a000-000000000003";
  dashboard.recordSave({ id, name: "Sales Q1 2026" });
  const panel = await openPanel();
  const { dashboardInformation } = panel.knowledge;
  expect([dashboardInformation.description, dashboardInformation.items.comments]).toEqual(["", []]);
  await write(panel, "comment", { text: "Ours" }).save();
  await dashboardInformation.load();
  expect(dashboardInformation.items.comments).toMatchObject([{ text: "Ours" }]);
  for (const operation of ["kman/dashboard", "kman/update"]) {
    const { fields } = server.requestsFor(operation)[0] ?? {};
    expect([fields?.id, fields?.sid]).toEqual([id, undefined]);
  }
});

test("before going offline, the user can return to an open comment or discard it", async () => {
  const { app, openPanel } = await openDashboard();
  const popup = write(await openPanel(), "comment", { text: "Long thought" });
  app.layers.registerLayer(popup.panel.discardAndClose);
  for (const [answer, isOpen, page] of [
    ["keep", true, "dashboardView"],
    ["discard", false, "offlineTab"],
  ] as const) {
    app.mainPage.goOffline();
    await expect.poll(() => app.messages.box?.message).toBe(app.texts.DISCARD_CHANGES);
    app.messages.closeBox(answer);
    await expect.poll(() => app.pages.shown).toBe(page);
    await waitForAnswers();
    expect(popup.panel.isOpen).toBe(isOpen);
  }
});

test("an empty comment is not sent, and Cancel discards the draft", async () => {
  const { app, openPanel, updates } = await openDashboard();
  const panel = await openPanel();
  await write(panel, "comment", {}).save();
  expect(app.messages.box?.message).toBe(app.texts.PLEASE_ENTER_COMMENT);
  expect(updates()).toEqual([]);
  write(panel, "comment", { text: "Never mind" }).cancel();
  panel.openEditPopup("comment");
  expect(panel.popup?.draft.text).toBe("");
});

test("a resource whose address is a script has no link", async () => {
  const { openPanel } = await openDashboard("Untidy Answers");
  const { resources } = (await openPanel()).knowledge.dashboardInformation.items;
  expect(resources).toMatchObject([
    { title: "Trap", address: "" },
    { title: "www.brindle.example/news", address: "http://www.brindle.example/news" },
  ]);
});

test("the panel opens with a help topic the first time, but not at all after a failure", async () => {
  const { app, interaction, openPanel, server } = await openDashboard();
  app.home.help.closeTopic();
  server.fail("kman/dashboard", { body: { errorMessage: "Closed today." } });
  await interaction.openKnowledgePanel();
  expect([interaction.findOpenCard(KnowledgePanel), app.messages.box?.message]).toEqual([
    undefined,
    "Closed today.",
  ]);
  expect(app.home.help.topic).toBeUndefined();
  await openPanel();
  expect(app.home.help.topic).toBe(4);
});

test.each([
  ["dashboards", { viewDashboardInfoPanel: false }, ["memberInfoTab"]],
  ["members", { viewMemberInfoPanel: false }, ["dashboardInfoTab"]],
])(
  "without the right to see information about %s, their tab is missing",
  async (_, rights, tabs) => {
    const { openPanel, server } = await openDashboard("Sales Overview", rights);
    const { knowledge, tab } = await openPanel();
    expect([knowledge.allowedTabs, tab]).toEqual([tabs, tabs[0]]);
    expect(server.requestsFor("kman/dashboard")).toHaveLength(tab === "memberInfoTab" ? 0 : 1);
  },
);

test("offline, the panel shows the information stored with the dashboard, and sends no request", async () => {
  const { app, server } = await openDashboard();
  app.home.help.closeTopic();
  const dashboardInfo = {
    description: "Stored",
    resources: [{ name: "files/0/Our%20Plan.pdf", isFile: true }],
    comments: [{ text: "Hi" }],
  };
  const stored = new Dashboard(app, response({ dashboardInfo }), {
    identifyingFields: {},
    parameters: [],
    offlineSession: {
      features: app.features,
      colorPalettes: [],
      seriesColors: undefined,
      customViewScripts: undefined,
      savedAt: undefined,
      userName: undefined,
      otherSource: undefined,
    },
  });
  const { interaction, widgets } = stored;
  const [widget] = widgets;
  if (!widget) throw new Error("The dashboard has no widget.");
  interaction.openMemberCard(widget, MEMBER, { x: 0, y: 0 });
  interaction.findOpenCard(MemberCard)?.openKnowledgePanel?.();
  await waitForAnswers();
  const { knowledge, tab } = interaction.findOpenCard(KnowledgePanel) ?? {};
  expect([knowledge?.allowedTabs, tab]).toEqual([["dashboardInfoTab"], "dashboardInfoTab"]);
  const { canAddComments, canAddResources, canEdit, description, items } =
    knowledge?.dashboardInformation ?? {};
  expect([canAddComments, canAddResources, canEdit]).toEqual([false, false, false]);
  expect({ description, ...items }).toMatchObject({
    description: "Stored",
    resources: [{ title: "Our Plan.pdf", address: `${SERVER_URL}/files/0/Our%20Plan.pdf` }],
    comments: [{ text: "Hi" }],
  });
  expect(server.requestsFor("kman/dashboard")).toEqual([]);
  expect(server.requestsFor("kman/member")).toEqual([]);
  expect(app.home.help.topic).toBeUndefined();
});
