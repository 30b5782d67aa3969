import { bytesToBase64 } from "../../../shared/core/base64.ts";
import { type JsonObject, parseJson } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readDashboardResponse } from "../../dashboard/DashboardResponse.ts";
import type { Device } from "../../device/Device.ts";
import { entriesOf, type OfflineFolder, readFolders } from "./folders.ts";
import { OlderFolders } from "./OlderFolders.ts";

const FOLDERS_KEY = "offline-folders";
const DASHBOARD_PREFIX = "offline-dashboards/";
const PICTURE_PREFIX = "offline-badges/";
/** Reserves space, so that the list of folders can still be changed when the device is full. */
const RESERVE_KEY = "offline-reserve";
const RESERVE_BYTES = 65_536;

/** The new list of folders, and the new contents that belong to it. */
export interface FoldersUpdate {
  readonly folders: readonly OfflineFolder[];
  /** Whole dashboards by their `internalId`. */
  readonly dashboards?: ReadonlyMap<string, JsonObject>;
  /** Images as data URLs, by their addresses at the server. */
  readonly pictures?: ReadonlyMap<string, string>;
}

type Work = (folders: readonly OfflineFolder[]) => FoldersUpdate | undefined;

/**
 * Stores the folders and dashboards on this device, as JSON texts. Each change is a single step of the
 * device's store. Therefore, it is never incomplete, even if a tab closes, the device is full or two tabs
 * write at the same time.
 */
export class OfflineStore {
  readonly #device: Device;
  #ready: Promise<void> | undefined;

  constructor(device: Device) {
    this.#device = device;
  }

  /** Returns undefined if the device's store can't be read. The folders may still exist. */
  async readFolders(): Promise<readonly OfflineFolder[] | undefined> {
    await this.#migrateOnce();
    try {
      return parseFolders(await this.#device.store.getItem(FOLDERS_KEY));
    } catch (error) {
      log.error("The offline folders can't be read", error);
      return undefined;
    }
  }

  /**
   * Returns undefined if the dashboard isn't there. Rejects if the store can't be read. Older versions stored
   * dashboards as servers had sent them, so they must be read like an answer.
   */
  async readDashboard(internalId: string): Promise<JsonObject | undefined> {
    const text = await this.#device.store.getItem(DASHBOARD_PREFIX + internalId);
    const stored = readDashboardResponse(parseText(text));
    return stored && { ...stored };
  }

  /** Returns undefined if the image can't be read, because lists can do without it. */
  async readPicture(address: string): Promise<string | undefined> {
    const picture = await this.#device.store.getItem(pictureKey(address)).catch(() => undefined);
    return typeof picture === "string" ? picture : undefined;
  }

  /**
   * Changes the current folders, even if another tab has written them. Dashboards and images that are no
   * longer in any folder are deleted in the same step. Rejects if the device can't store the change. The
   * folders then stay the same, but what was to be deleted may be gone.
   */
  async updateFolders(work: Work): Promise<void> {
    await this.#migrateOnce();
    try {
      await this.#updateFolders(work);
    } catch {
      await this.#makeRoom(work);
      await this.#updateFolders(work);
    }
    await this.#restoreReserve();
  }

  #updateFolders(work: Work): Promise<void> {
    return this.#device.store.update(FOLDERS_KEY, (text) => {
      const before = parseFolders(text);
      const revision = work(before);
      return revision ? listChanges(before, revision) : new Map();
    });
  }

  /**
   * A full device refuses every text, even one that is shorter than the old one. Something must first be
   * deleted in a separate step. This lets users move and delete dashboards. A new dashboard needs more space
   * than this frees.
   */
  #makeRoom(work: Work): Promise<void> {
    return this.#device.store.update(FOLDERS_KEY, (text) => {
      const before = parseFolders(text);
      const revision = work(before);
      if (!revision || revision.dashboards) return new Map();
      const gone = listObsoleteKeys(before, revision.folders);
      return new Map([RESERVE_KEY, ...gone].map((key) => [key, undefined]));
    });
  }

  async #restoreReserve(): Promise<void> {
    const { store } = this.#device;
    try {
      if ((await store.keys(RESERVE_KEY)).length > 0) return;
      // Random bytes, because stores compress repeated ones.
      const bytes = crypto.getRandomValues(new Uint8Array(RESERVE_BYTES));
      await store.setItem(RESERVE_KEY, bytesToBase64(bytes));
    } catch (error) {
      log.debug("The device has no room to spare", error);
    }
  }

  /** Takes over the folders of older versions, which stored them elsewhere. */
  #migrateOnce(): Promise<void> {
    this.#ready ??= this.#migrateOlderFolders().catch((error: unknown) => {
      // The old folders are still there, so the next call tries again.
      log.error("The older offline folders could not be taken over", error);
      this.#ready = undefined;
    });
    return this.#ready;
  }

  async #migrateOlderFolders(): Promise<void> {
    const older = new OlderFolders(this.#device.textStorage);
    if (older.isEmpty) return;
    await this.#updateFolders((folders) => older.mergeInto(folders));
    older.clear();
  }
}

function listChanges(
  before: readonly OfflineFolder[],
  { folders, dashboards = new Map(), pictures = new Map() }: FoldersUpdate,
): ReadonlyMap<string, string | undefined> {
  return new Map<string, string | undefined>([
    ...listObsoleteKeys(before, folders).map((key) => [key, undefined] as const),
    ...[...dashboards].map(
      ([id, given]) => [DASHBOARD_PREFIX + id, JSON.stringify(given)] as const,
    ),
    ...[...pictures].map(([address, picture]) => [pictureKey(address), picture] as const),
    [FOLDERS_KEY, JSON.stringify(folders)],
  ]);
}

/** Returns the keys of what was stored for dashboards that are no longer in any folder. */
function listObsoleteKeys(
  before: readonly OfflineFolder[],
  folders: readonly OfflineFolder[],
): readonly string[] {
  const kept = keysOf(folders);
  return [...keysOf(before)].filter((key) => !kept.has(key));
}

/** Returns the keys of everything that is stored for the dashboards in these folders. */
function keysOf(folders: readonly OfflineFolder[]): ReadonlySet<string> {
  return new Set(
    entriesOf(folders).flatMap(({ internalId, imageUrl }) => [
      DASHBOARD_PREFIX + internalId,
      ...(imageUrl ? [pictureKey(imageUrl)] : []),
    ]),
  );
}

function pictureKey(address: string): string {
  return PICTURE_PREFIX + address.toLowerCase();
}

function parseFolders(text: unknown): readonly OfflineFolder[] {
  return readFolders(parseText(text)) ?? [];
}

function parseText(text: unknown): unknown {
  return typeof text === "string" ? parseJson(text) : undefined;
}
