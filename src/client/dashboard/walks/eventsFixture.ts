import { expect } from "vitest";
import { openClient } from "../../../../tests/startClient.ts";
import { settle } from "../dashboardFixture.ts";
import { Sharing } from "../sharing/Sharing.ts";
import { showFigures } from "../shownFixture.ts";
import { currentOf, found, type Visit } from "./deedFixture.ts";

/** What happens to an open dashboard, and is to change nothing that it shows. */
export const events: Readonly<Record<string, (visit: Visit) => unknown>> = {
  async restart({ app, server }) {
    server.restart();
    await app.entrance.guard.check();
  },
  async "session lost"({ app, server }) {
    server.expireSessions();
    await app.entrance.guard.check();
  },
  /** Goes on with a page that knows only what is on the device and in its history. */
  async reload(visit) {
    visit.device.life.fireEvent("pause");
    // The page before would go on writing to the same history.
    visit.end();
    const { client, end } = await openClient(visit);
    await expect.poll(() => client.app?.dashboards.current).toBeDefined();
    Object.assign(visit, { client, end, app: client.app });
  },
  async "there and back"({ app, device }) {
    app.routes.go("home");
    await settle();
    device.page.back();
    await expect.poll(() => app.dashboards.current).toBeDefined();
  },
  async "save as"(visit) {
    const saving = await openSaving(visit);
    await saving?.online.open("/Private/");
    saving?.setText(`Mine ${Math.random()}`);
    await saving?.save();
  },
  save: async (visit) => (await openSaving(visit))?.save({ carryOver: false }),
  /** From now on, only the server knows what was done before. */
  async "save and open"(visit) {
    const saving = await openSaving(visit);
    if (!saving) return;
    await saving.save({ carryOver: false });
    const { id = "" } = currentOf(visit).description;
    await visit.app.dashboards.showDashboard(id, { alreadyOpened: true });
  },
  /** Looks at a copy on the device, which the server has just worked out anew. */
  async "copy and sync"(visit) {
    const { app, device } = visit;
    const before = await showFigures(app);
    const place = app.offline.choosePlace(currentOf(visit));
    const name = `Copy ${visit.server.requests.length}`;
    await place.addFolder(name);
    await place.save(name);
    const { saved } = app.offline;
    app.routes.go("offline");
    await saved.openFolder(place.folder?.internalId);
    saved.startChoosing("sync");
    saved.chooseAll();
    await saved.finish();
    saved.tap(found(saved.entries[0], name));
    await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
    expect(await showFigures(app)).toEqual(before);
    device.page.back();
    device.page.back();
    await expect.poll(() => app.dashboards.current?.isOffline).toBe(false);
  },
  share: openShared,
};

/** Goes on with what the link shows to others. */
export async function openShared(visit: Visit): Promise<void> {
  const { app, client, device } = visit;
  const dashboard = currentOf(visit);
  if (!dashboard.features.hasFeature("canShareDashboardAsFile")) return;
  const copied: string[] = [];
  device.copyText = async (text) => copied.push((await text) ?? "") > 0;
  await new Sharing(app, dashboard).copyLink(null);
  await client.links.openUrl(found(copied[0], "link"), { allowsWebSchemes: true });
  await expect.poll(() => [undefined, dashboard].includes(app.dashboards.current)).toBe(false);
}

async function openSaving(visit: Visit) {
  const { catalogue } = visit.app;
  catalogue.saveAs(currentOf(visit));
  const saving = found(catalogue.saving, "panel");
  await expect.poll(() => saving.online.isLoading).toBe(false);
  // What was just explored has no name yet, and some sample names could not be given by users.
  saving.setText(saving.text.replace("'", "") || "Explored");
  if (saving.hasServerTab) return saving;
  saving.cancel();
  return undefined;
}
