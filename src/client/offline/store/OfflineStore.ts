import { bytesToBase64 } from "../../../shared/core/base64.ts";
import { type JsonObject, parseJson } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readDashboardResponse } from "../../dashboard/DashboardResponse.ts";
import type { Device } from "../../device/Device.ts";
import { entriesOf, type OfflineFolder, readFolders } from "./folders.ts";
import { OlderFolders } from "./OlderFolders.ts";

const FOLDERS_KEY = "offline-folders";
const DASHBOARD_PREFIX = "offline-dashboards/";
const IMAGE_PREFIX = "offline-badges/";
/**
 * This item only occupies space. When the device is full, it is deleted, so that the list of folders can
 * still be changed.
 */
const RESERVE_KEY = "offline-reserve";
const RESERVE_BYTES = 65_536;

/** A new list of folders, and the contents of the dashboards that were added to them. */
export interface FoldersUpdate {
  readonly folders: readonly OfflineFolder[];
  /** The contents of the dashboards. The keys are their `internalId`. */
  readonly dashboards?: ReadonlyMap<string, JsonObject>;
  /** Images as data URLs. The keys are their addresses at the server. */
  readonly images?: ReadonlyMap<string, string>;
}

type FoldersChange = (folders: readonly OfflineFolder[]) => FoldersUpdate | undefined;

/**
 * Stores the folders and dashboards on this device, as JSON texts. Each change is one transaction, so it is
 * never stored only in part, even if a browser tab closes, the device is full or two tabs write at the same
 * time.
 */
export class OfflineStore {
  readonly #device: Device;
  #migration: Promise<void> | undefined;

  constructor(device: Device) {
    this.#device = device;
  }

  /** Returns undefined if the device's store can't be read. The folders may still exist. */
  async readFolders(): Promise<readonly OfflineFolder[] | undefined> {
    await this.#migrateOlderFoldersOnce();
    try {
      return parseFolders(await this.#device.store.getItem(FOLDERS_KEY));
    } catch (error) {
      log.error("The offline folders can't be read", error);
      return undefined;
    }
  }

  /**
   * Returns undefined if the dashboard doesn't exist. Rejects if the store can't be read. Uses the reader for
   * the server's answers, because older versions of the client stored these answers unchanged.
   */
  async readDashboard(internalId: string): Promise<JsonObject | undefined> {
    const text = await this.#device.store.getItem(DASHBOARD_PREFIX + internalId);
    const stored = readDashboardResponse(parseText(text));
    return stored && { ...stored };
  }

  /**
   * Returns undefined if there is no image. Does the same if the store can't be read, because lists also work
   * without images.
   */
  async readImage(address: string): Promise<string | undefined> {
    const image = await this.#device.store.getItem(imageKey(address)).catch(() => undefined);
    return typeof image === "string" ? image : undefined;
  }

  /**
   * Calls `change` with the stored folders, which another browser tab may have written, and stores the
   * result. Deletes the dashboards and images that are no longer in any folder.
   * Rejects if the device can't store the change. Then, the folders stay the same, but the dashboards that
   * `change` has removed may already be deleted.
   */
  async updateFolders(change: FoldersChange): Promise<void> {
    await this.#migrateOlderFoldersOnce();
    try {
      await this.#tryToUpdateFolders(change);
    } catch {
      await this.#freeSpace(change);
      await this.#tryToUpdateFolders(change);
    }
    await this.#reserveSpace();
  }

  #tryToUpdateFolders(change: FoldersChange): Promise<void> {
    return this.#device.store.update(FOLDERS_KEY, (text) => {
      const before = parseFolders(text);
      const update = change(before);
      return update ? listChanges(before, update) : new Map();
    });
  }

  /**
   * Makes room on a full device, which refuses all changes, even if they need less space than before. Deletes
   * the reserve, and the dashboards and images that `change` removes. Users can then still move and delete
   * dashboards, but not add any.
   */
  #freeSpace(change: FoldersChange): Promise<void> {
    return this.#device.store.update(FOLDERS_KEY, (text) => {
      const before = parseFolders(text);
      const update = change(before);
      if (!update || update.dashboards) return new Map();
      const obsoleteKeys = listObsoleteKeys(before, update.folders);
      return new Map([RESERVE_KEY, ...obsoleteKeys].map((key) => [key, undefined]));
    });
  }

  async #reserveSpace(): Promise<void> {
    const { store } = this.#device;
    try {
      if ((await store.keys(RESERVE_KEY)).length > 0) return;
      // Use random bytes. Stores may compress their items, and repeated bytes would then hardly occupy any
      // space.
      const bytes = crypto.getRandomValues(new Uint8Array(RESERVE_BYTES));
      await store.setItem(RESERVE_KEY, bytesToBase64(bytes));
    } catch (error) {
      log.debug("The device has no room to spare", error);
    }
  }

  /** Moves the folders that older versions of the client have stored into this store. */
  #migrateOlderFoldersOnce(): Promise<void> {
    this.#migration ??= this.#migrateOlderFolders().catch((error: unknown) => {
      // The old folders still exist, so the next call tries again.
      log.error("The older offline folders could not be taken over", error);
      this.#migration = undefined;
    });
    return this.#migration;
  }

  async #migrateOlderFolders(): Promise<void> {
    const older = new OlderFolders(this.#device.textStorage);
    if (older.isEmpty) return;
    await this.#tryToUpdateFolders((folders) => older.mergeInto(folders));
    older.clear();
  }
}

function listChanges(
  before: readonly OfflineFolder[],
  { folders, dashboards = new Map(), images = new Map() }: FoldersUpdate,
): ReadonlyMap<string, string | undefined> {
  return new Map<string, string | undefined>([
    ...listObsoleteKeys(before, folders).map((key) => [key, undefined] as const),
    ...[...dashboards].map(
      ([id, dashboard]) => [DASHBOARD_PREFIX + id, JSON.stringify(dashboard)] as const,
    ),
    ...[...images].map(([address, image]) => [imageKey(address), image] as const),
    [FOLDERS_KEY, JSON.stringify(folders)],
  ]);
}

/** Returns the keys of dashboards and images that are no longer in any folder. */
function listObsoleteKeys(
  before: readonly OfflineFolder[],
  folders: readonly OfflineFolder[],
): readonly string[] {
  const currentKeys = listKeys(folders);
  return [...listKeys(before)].filter((key) => !currentKeys.has(key));
}

/** Returns the keys of all dashboards and images in these folders. */
function listKeys(folders: readonly OfflineFolder[]): ReadonlySet<string> {
  return new Set(
    entriesOf(folders).flatMap(({ internalId, imageUrl }) => [
      DASHBOARD_PREFIX + internalId,
      ...(imageUrl ? [imageKey(imageUrl)] : []),
    ]),
  );
}

function imageKey(address: string): string {
  return IMAGE_PREFIX + address.toLowerCase();
}

function parseFolders(text: unknown): readonly OfflineFolder[] {
  return readFolders(parseText(text)) ?? [];
}

function parseText(text: unknown): unknown {
  return typeof text === "string" ? parseJson(text) : undefined;
}
