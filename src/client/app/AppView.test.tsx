import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { hand } from "../../../tests/hand.ts";
import { startClient } from "../../../tests/startClient.ts";
import { LoadMaskView } from "../../shared/ui/LoadMaskView.tsx";
import { MessageBox } from "../../shared/ui/MessageBox.tsx";
import { NamePrompt } from "../../shared/ui/prompt/NamePrompt.ts";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import type { FakeDevice } from "../device/FakeDevice.ts";
import { startOffline } from "../offline/offlineFixture.ts";
import type { App } from "./App.ts";
import AppView from "./AppView.tsx";
import { routeTo } from "./links/Links.ts";
import "../../shared/ui/design.css";

async function show(starting: ReturnType<typeof startClient> = startClient()) {
  const { app, device, server } = await starting;
  app.home.help.closeTopic();
  await render(
    <TextsProvider texts={app.texts}>
      <div style={{ blockSize: 700 }}>
        <AppView app={app} />
      </div>
      <MessageBox messages={app.messages} />
      <LoadMaskView mask={app.mask} />
    </TextsProvider>,
  );
  return { app, device, server };
}

/** Returns the name of the focused element. Titles start with "# ". */
const focused = () => {
  const element = document.activeElement;
  if (element instanceof HTMLHeadingElement) return `# ${element.textContent?.trim()}`;
  return element?.getAttribute("aria-label") ?? element?.getAttribute("data-item-id");
};

test("the focus moves to each new list, and to the results of a search", async () => {
  const { app } = await show();
  app.routes.go("dashboards");
  await expect.poll(focused).toBe("Dashboards");
  await expect.element(page.getByRole("button", { name: "Private" })).toBeVisible();
  await hand.press("Tab", "Enter");
  await expect.poll(focused).toBe("Private");
  expect(document.title).toBe("Private – Orvane");

  app.catalogue.openSearchField();
  await expect.poll(focused).toBe("Search");
  await hand.press("Escape");
  await expect.poll(focused).toBe("Search");
  await hand.press("Enter");
  await hand.type("nothing like it");
  await hand.press("Enter");
  await expect
    .poll(focused)
    .toBe("Search Results For nothing like it, No results found for the search specified.");
});

test("after a failed request, the focus moves to the title of the page, and then to the reloaded list", async () => {
  const { app, server } = await show();
  server.fail("dashboard/list", { status: 500 });
  app.routes.go("dashboards");
  await expect.poll(() => app.messages.box).toBeDefined();
  await hand.press("Enter");
  await expect.poll(focused).toBe("# Dashboards");
  await hand.press("Tab", "Enter");
  await expect.poll(focused).toBe("Dashboards");
});

test("a link to another dashboard moves the focus to that dashboard's title", async () => {
  vi.stubGlobal("disableHelpAutoLaunch", true);
  onTestFinished(() => void vi.unstubAllGlobals());
  const { app } = await show();
  app.routes.go(routeTo({ path: "/Published/Sales+Overview" }));
  await expect.poll(() => app.pages.shown).toBe("dashboardView");
  await hand.tap(page.getByRole("button", { name: "Dashboard Links" }).first());
  await hand.tap(page.getByRole("button", { name: "Store Manager's Day" }));
  await expect.poll(() => app.dashboards.current?.title).toBe("Store Manager's Day");
  await expect.poll(focused).toBe("# Store Manager's Day");
});

test("closing the filters returns the focus to the button that opened them, even if their help was shown", async () => {
  const { app } = await show();
  app.routes.go(routeTo({ path: "/Published/Sales+Overview" }));
  await expect.poll(() => app.pages.shown).toBe("dashboardView");
  app.home.help.closeTopic();
  await hand.tap(page.getByRole("button", { name: "Menu: Dashboard" }));
  await hand.tap(page.getByRole("button", { name: "Filters" }));
  await expect.poll(() => app.home.help.topic).toBeDefined();
  await hand.tap(page.getByRole("button", { name: "Close" }));
  await expect.element(page.getByRole("heading", { name: "Filters", exact: true })).toHaveFocus();
  await hand.press("Escape");
  await expect.poll(focused).toBe("Menu: Dashboard");
});

test("when the toolbar with the focused button is replaced, the focus moves to the title of the page", async () => {
  const { open, save, ...started } = await startOffline();
  await save(await open(), "Train", "Sales");
  const { app } = await show(Promise.resolve(started));
  app.routes.go("offline");
  await hand.tap(page.getByRole("button", { name: "Delete" }));
  await expect.poll(focused).toBe("# Offline Dashboards");
});

test("when an empty folder is deleted with the button in it, the focus moves to the title of the page", async () => {
  const { place, open, look, ...started } = await startOffline();
  for (const folder of ["Train", "Plane"]) await place(await open(), folder);
  const { app } = await show(Promise.resolve(started));
  app.layers.closeAll();
  await look("Train");
  await hand.tap(page.getByRole("button", { name: app.texts.TOUCH_TO_DELETE_FOLDER }));
  await expect.poll(() => app.offline.copies.folders).toHaveLength(1);
  await expect.poll(focused).toBe("# Offline Dashboards");
});

test.each<[string, (app: App) => unknown]>([
  ["for a search on the home page", ({ home }) => home.searchField.open()],
  [
    "for a search in all dashboards",
    async ({ catalogue, routes }) => {
      routes.go("dashboards");
      await expect.poll(focused).toBe("Dashboards");
      catalogue.openSearchField();
    },
  ],
  [
    "for a new name",
    ({ catalogue, messages }) => {
      const wording = { kind: "dashboard", title: "Rename", submitText: "Rename" } as const;
      const currentName = "Sales Overview";
      catalogue.entryActions.renamePrompt = new NamePrompt(
        messages,
        { ...wording, currentName },
        async () => true,
      );
    },
  ],
])(
  "a field %s keeps its text and the focus after a loading mask and when the phone is turned",
  async (_, open) => {
    onTestFinished(() => page.viewport(390, 844));
    const { app } = await show();
    await open(app);
    const field = () => document.activeElement as HTMLInputElement;
    await expect.poll(() => field().matches("input")).toBe(true);
    await hand.press(..."Sal");
    const release = app.mask.show();
    await expect.poll(() => field().matches("input")).toBe(false);
    release();
    await expect.poll(() => field().matches("input")).toBe(true);
    await hand.press(..."es ");
    await page.viewport(844, 390);
    await expect.poll(() => field().matches("input")).toBe(true);
    await hand.press(..."now");
    expect(field().value).toBe("Sales now");
  },
);

test("when the sign-in page appears, all open dialogs close, because they would block it", async () => {
  const { app } = await show();
  app.home.settings.applyLoginResponse({ instanceId: "1", passwordResetMsg: "Expired" });
  app.pages.isMenuOpen = true;
  await expect.poll(() => document.querySelectorAll("dialog:modal")).toHaveLength(2);
  app.mainPage.show("login");
  await expect.poll(() => document.querySelector("dialog:modal")).toBeNull();
});

test("when the sign-in page appears, panels that wait behind their help topic close, too", async () => {
  const { app } = await show();
  app.routes.go(routeTo({ path: "/Published/Sales+Overview" }));
  await expect.poll(() => app.pages.shown).toBe("dashboardView");
  app.home.help.closeTopic();
  app.dashboards.current?.interaction.openFilterPanel();
  app.locations.openPanelForAllDashboards();
  await expect.poll(() => app.home.help.topic).toBeDefined();
  app.mainPage.show("login");
  expect(app.home.help.topic).toBeUndefined();
  await expect.poll(() => document.querySelector("dialog:modal")).toBeNull();
  expect(app.dashboards.current?.interaction.currentCard).toBeUndefined();
  expect(app.locations.visiblePanel).toBeUndefined();
});

test.each<[string, (app: App, device: FakeDevice) => unknown]>([
  ["link", ({ links }) => links.openUrl("orvane://?dashboard=Returns+Desk&categoryId=1")],
  [
    "notification",
    (_, { page }) => {
      page.push(null, "#alerts");
      page.moved.fireEvent("moved");
    },
  ],
])(
  "a %s from outside the client closes all panels and messages of the current page",
  async (_, tap) => {
    const { app, device } = await show();
    await expect.poll(() => app.pages.shown).toBe("homeTab");
    app.pages.isMenuOpen = true;
    const answer = app.messages.confirmDiscard();
    await expect.poll(() => document.querySelectorAll("dialog:modal")).toHaveLength(2);
    await tap(app, device);
    await expect.poll(() => app.pages.shown).not.toBe("homeTab");
    await expect.poll(() => document.querySelector("dialog:modal")).toBeNull();
    expect(await answer).toBe(false);
  },
);

test("the dialog for an expired password is hidden offline, and returns with the connection", async () => {
  const { app } = await show(startClient({ dataSet: DATA_SET.expiredPassword }));
  const findPrompt = () => document.querySelector("dialog:modal .password-expiration");
  await expect.poll(findPrompt).not.toBeNull();
  app.session.suspend();
  app.mainPage.goOffline();
  await expect.poll(() => app.pages.shown).toBe("offlineTab");
  await expect.poll(findPrompt).toBeNull();
  app.session.resume();
  app.routes.go("home");
  await expect.poll(findPrompt).not.toBeNull();
});

test("the dialog for an expired password waits until the first page has loaded", async () => {
  const server = new SampleServer();
  server.delay("dashboard", 1000);
  const hash = `#${routeTo({ path: "/Published/Sales+Overview" })}`;
  const { app } = await show(startClient({ dataSet: DATA_SET.expiredPassword, hash, server }));
  const open = () => document.querySelectorAll("dialog:modal").length;
  await expect.poll(open).toBe(1);
  expect([app.pages.shown, app.mask.isBlocking]).toEqual(["dummy", true]);
  await expect.poll(() => app.pages.shown).toBe("dashboardView");
  await hand.fill(page.getByRole("textbox", { name: "Old Password" }), "demo");
});

test("embedded pages are removed while the user types a password, because they could take the focus", async () => {
  const { app } = await show(startClient({ dataSet: DATA_SET.expiredPassword }));
  const pages = () => document.querySelectorAll("iframe.content-pane").length;
  await app.dashboards.showDashboard("&dashboard=Store+Manager's+Day", { addsHistoryEntry: true });
  await expect.poll(() => app.pages.shown).toBe("dashboardView");
  await expect.element(page.getByRole("img", { name: "Window of the Week" })).toBeInTheDocument();
  expect(pages()).toBe(0);
  app.home.settings.passwordExpiration = undefined;
  await expect.poll(pages).toBeGreaterThan(0);
  app.mainPage.show("login");
  await expect.poll(pages).toBe(0);
  app.mainPage.show("home");
  await expect.poll(pages).toBeGreaterThan(0);
});

test.each<[string, (device: FakeDevice) => unknown]>([
  ["the Escape key", () => hand.press("Escape")],
  ["the browser's back button", (device) => device.page.back()],
])("%s closes a help topic, and the dashboard below it stays open", async (_, goBack) => {
  const { app, device } = await show();
  app.routes.go(routeTo({ path: "/Published/Sales+Overview" }));
  await expect.poll(() => app.home.help.topic).toBeDefined();
  await expect.element(page.getByRole("button", { name: "Close" })).toBeVisible();
  await goBack(device);
  await expect.poll(() => app.home.help.topic).toBeUndefined();
  expect(app.pages.shown).toBe("dashboardView");
  // The help site's first page doesn't load in the background either.
  await expect.poll(() => document.querySelector(".help-site")).toBeNull();
});

test("if the help can't be loaded, the user can refresh it", async () => {
  // Simulates Safari, where a frame whose page can't be loaded never fires `load`.
  const untold = new AbortController();
  const keep = (event: Event) => event.stopImmediatePropagation();
  document.addEventListener("load", keep, { capture: true, signal: untold.signal });
  onTestFinished(() => untold.abort());
  const started = await startClient();
  started.server.fail("help/index.html", { status: 0 });
  const { app } = await show(Promise.resolve(started));
  app.routes.go("help");
  await hand.tap(page.getByRole("button", { name: "Refresh" }));
  await expect.element(page.getByTitle("Help", { exact: true })).toBeVisible();
});

test("a tap on the title of the company's messages reloads them under a loading mask", async () => {
  const { app, server } = await show();
  await expect.poll(() => app.home.information.description).not.toBe("");
  server.delay("kman/general", 300);
  await hand.tap(page.getByRole("button", { name: "Messages" }));
  expect(app.mask.isBlocking).toBe(true);
});

test.each(["tap", "click"] as const)(
  "while the search field is open, a %s on a notification opens it",
  async (press) => {
    await page.viewport(390, 700);
    const { app } = await show();
    app.routes.go("alerts");
    await hand[press](page.getByRole("button", { name: "Search" }));
    await hand[press](page.getByRole("button", { name: /Less than 90%/ }).first());
    await expect.poll(() => app.pages.shown).toBe("dashboardView");
  },
);

test("an empty search field stays open while the user is in another window", async () => {
  const { app } = await show();
  app.routes.go("alerts");
  await hand.tap(page.getByRole("button", { name: "Search" }));
  const field = page.getByRole("searchbox", { name: "Search" });
  await expect.element(field).toHaveFocus();
  // Browsers fire this event when their window loses the focus. The field stays the active element.
  field.element().dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  await new Promise((resolve) => setTimeout(resolve, 50));
  await expect.element(field).toHaveFocus();
});

test("Enter closes an empty search field, and doesn't press the button that replaces it", async () => {
  const { app } = await show();
  app.routes.go("alerts");
  const opener = page.getByRole("button", { name: "Search" });
  await hand.tap(opener);
  await expect.element(page.getByRole("searchbox", { name: "Search" })).toHaveFocus();
  await hand.press("Enter");
  await expect.element(opener).toHaveFocus();
});

test("each back action closes only one level: a folder, the list of measures, then the card", async () => {
  const { app, device } = await show();
  app.routes.go(routeTo({ path: "/Published/Sales+Overview" }));
  await expect.poll(() => app.pages.shown).toBe("dashboardView");
  app.home.help.closeTopic();
  const { interaction, widgets } = app.dashboards.current ?? {};
  const [widget] = widgets ?? [];
  if (widget) interaction?.openWidgetCard(widget, { x: 0, y: 0 });
  await hand.tap(page.getByRole("button", { name: "Measures" }));
  await hand.tap(page.getByRole("button", { name: "Edit" }));
  await hand.tap(page.getByRole("button", { name: "Returns" }));
  await hand.tap(page.getByRole("checkbox", { name: "Returns %" }));
  await expect.element(page.getByRole("button", { name: "Apply" })).toBeEnabled();

  device.page.back();
  await expect.element(page.getByRole("button", { name: "Returns" })).toBeVisible();
  device.page.back();
  await expect.element(page.getByRole("button", { name: "Remove: Returns %" })).toBeVisible();
  device.page.back();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await expect.poll(() => widget?.chart?.series).toHaveLength(4);
  expect(app.pages.shown).toBe("dashboardView");
});

test("a dashboard opened with the back button shows the same rows and columns of its grid as before", async () => {
  const { app, device } = await show();
  await app.dashboards.showDashboard("&dashboard=Grids", { addsHistoryEntry: true });
  app.home.help.closeTopic();
  const grid = () => page.getByRole("treegrid", { name: "Stores (Regular)" });
  const place = () => [grid().element().scrollLeft, grid().element().scrollTop];
  await expect.element(grid().getByText("Rotterdam")).toBeVisible();
  grid().element().scrollTo(80, 44);
  const places = () => [...(app.dashboards.current?.gridScrollPositions.values() ?? [])];
  await expect.poll(places).toContainEqual(expect.objectContaining({ scrollLeft: 80 }));
  app.routes.go("settings");
  await expect.poll(() => app.dashboards.current).toBeUndefined();
  device.page.back();
  await expect.poll(() => grid().elements().length).toBe(1);
  await expect.poll(place).toEqual([80, 44]);
});
