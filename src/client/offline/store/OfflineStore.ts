import { encodeBytes } from "../../../shared/core/base64.ts";
import { type JsonObject, parseJson } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readDescribed } from "../../dashboard/DashboardResponse.ts";
import type { Device } from "../../device/Device.ts";
import { entriesOf, type OfflineFolder, readFolders } from "./folders.ts";
import { OlderFolders } from "./OlderFolders.ts";

const FOLDERS = "offline-folders";
const DASHBOARD = "offline-dashboards/";
const PICTURE = "offline-badges/";
/** Holds room for the list of folders on a device that is full. */
const RESERVE = "offline-reserve";
const RESERVE_BYTES = 65_536;

/** What becomes of the folders, and what is new in them. */
export interface Revision {
  readonly folders: readonly OfflineFolder[];
  /** Whole dashboards by their `internalId`. */
  readonly dashboards?: ReadonlyMap<string, JsonObject>;
  /** Pictures as data addresses, by their addresses at the server. */
  readonly pictures?: ReadonlyMap<string, string>;
}

type Work = (folders: readonly OfflineFolder[]) => Revision | undefined;

/**
 * The folders of dashboards on this device, as JSON texts. Each change is one step of the device's
 * store, so that a tab that closes, a full storage or a second tab never leaves half of one.
 */
export class OfflineStore {
  readonly #device: Device;
  #ready: Promise<void> | undefined;

  constructor(device: Device) {
    this.#device = device;
  }

  /** Undefined when the device's store can't be read: what is in it is unknown then, and not gone. */
  async readFolders(): Promise<readonly OfflineFolder[] | undefined> {
    await this.#takeOver();
    try {
      return parseFolders(await this.#device.store.getItem(FOLDERS));
    } catch (error) {
      log.error("The offline folders can't be read", error);
      return undefined;
    }
  }

  /**
   * Undefined when it is not there. Rejects when that is not known. Earlier clients kept dashboards as
   * servers had sent them.
   */
  async readDashboard(internalId: string): Promise<JsonObject | undefined> {
    const text = await this.#device.store.getItem(DASHBOARD + internalId);
    const stored = readDescribed(parseText(text));
    return stored && { ...stored };
  }

  /** Lists do without one that can't be read. */
  async readPicture(address: string): Promise<string | undefined> {
    const picture = await this.#device.store.getItem(pictureKey(address)).catch(() => undefined);
    return typeof picture === "string" ? picture : undefined;
  }

  /**
   * Changes the folders as they are now, whoever has written them. What stands in none of them any
   * more goes with the same step. Rejects when the device can't keep it: then the folders are as before,
   * but what was to go may be gone.
   */
  async revise(work: Work): Promise<void> {
    await this.#takeOver();
    try {
      await this.#revise(work);
    } catch {
      await this.#makeRoom(work);
      await this.#revise(work);
    }
    await this.#keepReserve();
  }

  #revise(work: Work): Promise<void> {
    return this.#device.store.revise(FOLDERS, (text) => {
      const before = parseFolders(text);
      const revision = work(before);
      return revision ? listChanges(before, revision) : new Map();
    });
  }

  /**
   * A full device takes no text, be it shorter than the one before, until something has gone in a step
   * of its own. That is for who moves and deletes dashboards: new ones need more room than this gives.
   */
  #makeRoom(work: Work): Promise<void> {
    return this.#device.store.revise(FOLDERS, (text) => {
      const before = parseFolders(text);
      const revision = work(before);
      if (!revision || revision.dashboards) return new Map();
      const gone = listGone(before, revision.folders);
      return new Map([RESERVE, ...gone].map((key) => [key, undefined]));
    });
  }

  async #keepReserve(): Promise<void> {
    const { store } = this.#device;
    try {
      if ((await store.keys(RESERVE)).length > 0) return;
      // Stores press together what repeats itself.
      const bytes = crypto.getRandomValues(new Uint8Array(RESERVE_BYTES));
      await store.setItem(RESERVE, encodeBytes(bytes));
    } catch (error) {
      log.debug("The device has no room to spare", error);
    }
  }

  /** An earlier client kept its folders elsewhere. */
  #takeOver(): Promise<void> {
    this.#ready ??= this.#convert().catch((error: unknown) => {
      // They are still where they were, and the next one who asks tries again.
      log.error("The older offline folders could not be taken over", error);
      this.#ready = undefined;
    });
    return this.#ready;
  }

  async #convert(): Promise<void> {
    const older = new OlderFolders(this.#device.texts);
    if (older.isEmpty) return;
    await this.#revise((folders) => older.addTo(folders));
    older.clear();
  }
}

function listChanges(
  before: readonly OfflineFolder[],
  { folders, dashboards = new Map(), pictures = new Map() }: Revision,
): ReadonlyMap<string, string | undefined> {
  return new Map<string, string | undefined>([
    ...listGone(before, folders).map((key) => [key, undefined] as const),
    ...[...dashboards].map(([id, given]) => [DASHBOARD + id, JSON.stringify(given)] as const),
    ...[...pictures].map(([address, picture]) => [pictureKey(address), picture] as const),
    [FOLDERS, JSON.stringify(folders)],
  ]);
}

/** What was kept for dashboards that are in no folder any more. */
function listGone(
  before: readonly OfflineFolder[],
  folders: readonly OfflineFolder[],
): readonly string[] {
  const kept = keysOf(folders);
  return [...keysOf(before)].filter((key) => !kept.has(key));
}

/** All that is kept for the dashboards of these folders. */
function keysOf(folders: readonly OfflineFolder[]): ReadonlySet<string> {
  return new Set(
    entriesOf(folders).flatMap(({ internalId, imageUrl }) => [
      DASHBOARD + internalId,
      ...(imageUrl ? [pictureKey(imageUrl)] : []),
    ]),
  );
}

function pictureKey(address: string): string {
  return PICTURE + address.toLowerCase();
}

function parseFolders(text: unknown): readonly OfflineFolder[] {
  return readFolders(parseText(text)) ?? [];
}

function parseText(text: unknown): unknown {
  return typeof text === "string" ? parseJson(text) : undefined;
}
