import { expect } from "vitest";
import { openClient } from "../../../../tests/startClient.ts";
import { waitForAnswers } from "../dashboardFixture.ts";
import { Sharing } from "../sharing/Sharing.ts";
import { readShownFigures } from "../shownWidgetsFixture.ts";
import { currentOf, ensureFound, type OpenedSample } from "./userChoiceFixture.ts";

/** What can happen to an open dashboard. None of these events may change the figures that it shows. */
export const events: Readonly<Record<string, (visit: OpenedSample) => unknown>> = {
  async restart({ app, server }) {
    server.restart();
    await app.entrance.guard.checkSession();
  },
  async "session lost"({ app, server }) {
    server.expireSessions();
    await app.entrance.guard.checkSession();
  },
  /** Continues in a new client, which only knows what the device and the browser's history have stored. */
  async reload(visit) {
    visit.device.lifecycle.fireEvent("pause");
    // Otherwise, the old client would still write to the same history.
    visit.stopClient();
    const { client, stopClient } = await openClient(visit);
    await expect.poll(() => client.app?.dashboards.current).toBeDefined();
    Object.assign(visit, { client, end: stopClient, app: client.app });
  },
  async "there and back"({ app, device }) {
    app.routes.go("home");
    await waitForAnswers();
    device.page.back();
    await expect.poll(() => app.dashboards.current).toBeDefined();
  },
  async "save as"(visit) {
    const saving = await openSaving(visit);
    await saving?.serverPicker.open("/Private/");
    saving?.setNewDashboardName(`Mine ${Math.random()}`);
    await saving?.saveAtServer();
  },
  save: async (visit) => (await openSaving(visit))?.saveAtServer({ carryOverNotes: false }),
  /** Afterwards, only the server knows the earlier choices. */
  async "save and open"(visit) {
    const saving = await openSaving(visit);
    if (!saving) return;
    await saving.saveAtServer({ carryOverNotes: false });
    const { id = "" } = currentOf(visit).description;
    await visit.app.dashboards.showDashboard(id, { addsHistoryEntry: true });
  },
  /** Saves a copy on the device, syncs it, and checks that it shows the same figures. */
  async "copy and sync"(visit) {
    const { app, device } = visit;
    const before = await readShownFigures(app);
    const place = app.offline.createFolderPicker(currentOf(visit));
    const name = `Copy ${visit.server.requests.length}`;
    await place.addFolder(name);
    await place.saveDashboard(name);
    const { copies } = app.offline;
    app.routes.go("offline");
    await copies.openFolder(place.folder?.internalId);
    copies.startSelecting("sync");
    copies.selectAll();
    await copies.runTaskOnSelection();
    copies.openOrSelect(ensureFound(copies.entries[0], name));
    await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
    expect(await readShownFigures(app)).toEqual(before);
    device.page.back();
    device.page.back();
    await expect.poll(() => app.dashboards.current?.isOffline).toBe(false);
  },
  share: openShared,
};

/** Shares the dashboard, and opens the link. */
export async function openShared(visit: OpenedSample): Promise<void> {
  const { app, client, device } = visit;
  const dashboard = currentOf(visit);
  if (!dashboard.features.hasFeature("canShareDashboardAsFile")) return;
  const copied: string[] = [];
  device.copyText = async (text) => copied.push((await text) ?? "") > 0;
  await new Sharing(app, dashboard).copyLink(null);
  await client.links.openUrl(ensureFound(copied[0], "link"), { allowsWebSchemes: true });
  await expect.poll(() => [undefined, dashboard].includes(app.dashboards.current)).toBe(false);
}

async function openSaving(visit: OpenedSample) {
  const { catalogue } = visit.app;
  catalogue.openSaveAsPanel(currentOf(visit));
  const saving = ensureFound(catalogue.saveAs, "panel");
  await expect.poll(() => saving.serverPicker.isLoading).toBe(false);
  // An explored dashboard has no name yet. Some sample dashboards have an apostrophe in their names, which is
  // not allowed in new ones.
  saving.setNewDashboardName(saving.newDashboardName.replace("'", "") || "Explored");
  if (saving.hasServerTab) return saving;
  saving.cancel();
  return undefined;
}
