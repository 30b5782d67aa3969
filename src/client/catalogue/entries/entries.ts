import { toObjects } from "../../../shared/core/json.ts";
import { readNumber, readTextOrNumber } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { resolveAddress } from "../../connection/addresses.ts";

/** A folder or dashboard in a list. */
export interface Entry {
  readonly name: string;
  /**
   * For example, "/Published/Sales+Reports/". The path of a dashboard has no slash at the end. Empty for
   * entries on the device.
   */
  readonly path: string;
  readonly isFolder: boolean;
  /** Empty for folders of the server. */
  readonly id: string;
  /** For example, "published" or "private". */
  readonly type: string;
  /**
   * The category of dashboards that the server uses for permissions. Undefined for dashboards on the device,
   * which can't be changed at the server.
   */
  readonly categoryId: number | undefined;
  readonly isFavorite: boolean;
  /** Whether this dashboard opens after the sign-in. */
  readonly isHome: boolean;
  /** When the user last opened the dashboard, in milliseconds since 1970. 0 if they have never opened it. */
  readonly lastAccessed: number;
  /** The address of the image, or a data URL. */
  readonly image: string | undefined;
  readonly badge: Badge | undefined;
  /** A line below the name, such as the folder if several dashboards have the same name. */
  readonly note?: string | undefined;
}

/** A label on the image of a dashboard. Only administrators and users who may explore dashboards see it. */
interface Badge {
  readonly className: string;
  readonly text: string;
}

/** A folder or dashboard as the server sends it. Any field may be missing. */
interface EntryData {
  readonly id?: unknown;
  readonly name?: unknown;
  readonly path?: unknown;
  readonly isFolder?: unknown;
  readonly type?: unknown;
  readonly categoryId?: unknown;
  readonly favorite?: unknown;
  readonly isHome?: unknown;
  readonly lastAccessed?: unknown;
  readonly imageUrl?: unknown;
  readonly isExploreView?: unknown;
  readonly isMobileReady?: unknown;
  readonly isDirty?: unknown;
}

/**
 * Reads the folders and dashboards in an answer. Sets `isFolder`, because the server leaves it out for some
 * folders.
 */
export function readListing(
  { folders, dashboards }: { readonly folders?: unknown; readonly dashboards?: unknown },
  app: App,
): readonly Entry[] {
  const marked = toObjects(folders).map((folder) => ({ ...folder, isFolder: true }));
  return [...readEntries(marked, app), ...readEntries(dashboards, app)];
}

/** Returns an empty list if `data` isn't a list. */
export function readEntries(data: unknown, app: App): readonly Entry[] {
  return toObjects(data).map((each) => readEntry(each, app));
}

function readEntry(data: EntryData, app: App): Entry {
  const isFolder = data.isFolder === true;
  return {
    name: readTextOrEmpty(data.name),
    path: readTextOrEmpty(data.path),
    isFolder,
    id: isFolder ? "" : readTextOrEmpty(data.id),
    type: readTextOrEmpty(data.type).toLowerCase(),
    categoryId: readNumber(data.categoryId),
    isFavorite: data.favorite === true,
    isHome: data.isHome === true,
    lastAccessed: Date.parse(readTextOrEmpty(data.lastAccessed)) || 0,
    image: isFolder
      ? undefined
      : imageAddress(readTextOrEmpty(data.imageUrl), app.connection.baseUrl),
    badge: isFolder ? undefined : createBadge(data, app),
  };
}

/** The server may send a name such as 2026 as a number. */
function readTextOrEmpty(value: unknown): string {
  return readTextOrNumber(value) ?? "";
}

function imageAddress(address: string, baseUrl: string): string | undefined {
  if (address === "") return undefined;
  return address.startsWith("data:") ? address : resolveAddress(baseUrl, address);
}

function createBadge(data: EntryData, { session, texts }: App): Badge | undefined {
  const isExplored = data.isExploreView === true && session.response?.isExplorer === true;
  const label = isExplored ? texts.EXPLORER : "";
  if (session.response?.isAdmin !== true) {
    return isExplored ? { className: "", text: label } : undefined;
  }
  const className = isExplored ? "explorer-mode-dashboard" : readinessClass(data);
  return className === "" ? undefined : { className, text: label };
}

/** Returns a class name that shows whether a dashboard was prepared for phones and tablets. */
function readinessClass({ isMobileReady, isDirty }: EntryData): string {
  if (isMobileReady === false) return "nonmobileready";
  if (isMobileReady !== true) return "";
  return isDirty === true ? "halfmobileready" : "mobileready";
}
