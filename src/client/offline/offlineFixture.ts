import { expect } from "vitest";
import { startClient } from "../../../tests/startClient.ts";
import { uuid } from "../../shared/core/uuid.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { OfflineCopies } from "./page/OfflineCopies.ts";
import type { OfflineFolder } from "./store/folders.ts";

/** The ids of sample dashboards. */
export const IDS = {
  overview: "5a3e0000-0000-4000-a000-000000000000",
  quarter: "5a3e0001-0000-4000-a000-000000000003",
  storeDay: "5a3e0000-0000-4000-a000-000000000002",
  storeMap: "5a3e0004-0000-4000-a000-000000000009",
};

/**
 * Starts a signed-in client. Returns it with functions that save dashboards on the device and read what is
 * there.
 */
export async function startOffline(dataSet = 0) {
  const started = await startClient({ dataSet });
  const { app } = started;

  const open = async (id = IDS.overview): Promise<Dashboard> => {
    await app.dashboards.showDashboard(id, { addsHistoryEntry: true });
    const { current } = app.dashboards;
    if (current?.openedId !== id) throw new Error("The dashboard did not open.");
    return current;
  };

  /** Opens a folder in the panel for saving. If there is no such folder, creates it. */
  const place = async (dashboard: Dashboard, folderName: string) => {
    const found = app.offline.createFolderPicker(dashboard);
    await found.addFolder(folderName);
    app.messages.closeBox();
    await found.open();
    await found.open(found.entries.find(({ name }) => name === folderName)?.id ?? uuid());
    return found;
  };

  const save = async (dashboard: Dashboard, folderName: string, name: string) =>
    (await place(dashboard, folderName)).saveDashboard(name);

  const look = async (folderName?: string) => {
    const { copies } = app.offline;
    app.routes.go("offline");
    await expect.poll(() => copies.isLoaded).toBe(true);
    const folder = copies.folders.find((each) => each.folderName === folderName);
    await copies.openFolder(folder?.internalId);
    return copies;
  };

  /** Returns what the device stores for the dashboards in the current folder. */
  const read = ({ entries }: OfflineCopies) =>
    Promise.all(
      entries.map(async ({ id }) => {
        const text = await started.device.store.getItem<string>(`offline-dashboards/${id}`);
        return JSON.parse(text ?? "{}");
      }),
    );

  const sync = async (saved: OfflineCopies) => {
    saved.startSelecting("sync");
    saved.selectAll();
    await saved.runTaskOnSelection();
  };

  const updates = () => started.server.requestsFor("dashboard/update").map(({ fields }) => fields);
  return { ...started, open, place, save, look, read, sync, updates };
}

export function namesIn(folders: readonly OfflineFolder[]): Record<string, readonly string[]> {
  return Object.fromEntries(
    folders.map(({ folderName, folderData }) => [
      folderName,
      folderData.map(({ savedName }) => savedName),
    ]),
  );
}
