import { toObjects } from "../../../shared/core/json.ts";
import { readNumber, readTextOrNumber } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { resolveAddress } from "../../connection/addresses.ts";

/** A folder or dashboard in a list. */
export interface Entry {
  readonly name: string;
  /** Spaces are written as "+". The path of a folder ends with a slash. */
  readonly path: string;
  readonly isFolder: boolean;
  /** The server's id of a dashboard. Empty for a folder. */
  readonly id: string;
  /** The kind of dashboards in this place, such as "published". */
  readonly type: string;
  /** Undefined for entries that are not from the server. They can't be changed there. */
  readonly categoryId: number | undefined;
  readonly isFavorite: boolean;
  /** This dashboard opens after the sign-in. */
  readonly isHome: boolean;
  /** In milliseconds since 1970. 0 if the user has never opened it. */
  readonly lastAccessed: number;
  /** The address of the image that shows the dashboard. */
  readonly image: string | undefined;
  readonly status: Status | undefined;
  /** A line below the name. For example, it names the folder if several dashboards have the same name. */
  readonly note?: string | undefined;
}

/** A label on the image of a dashboard, for administrators and explorers. */
interface Status {
  readonly className: string;
  readonly text: string;
}

/** An entry as the server sends it. Any field may be missing. */
interface SentEntry {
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

/** Returns the folders and dashboards in an answer. The server doesn't mark all folders as such. */
export function readListing(
  { folders, dashboards }: { readonly folders?: unknown; readonly dashboards?: unknown },
  app: App,
): readonly Entry[] {
  const marked = toObjects(folders).map((folder) => ({ ...folder, isFolder: true }));
  return [...readEntries(marked, app), ...readEntries(dashboards, app)];
}

/** Returns an empty list if the server has sent something else. */
export function readEntries(sent: unknown, app: App): readonly Entry[] {
  return toObjects(sent).map((each) => readEntry(each, app));
}

function readEntry(sent: SentEntry, app: App): Entry {
  const isFolder = sent.isFolder === true;
  return {
    name: text(sent.name),
    path: text(sent.path),
    isFolder,
    id: isFolder ? "" : text(sent.id),
    type: text(sent.type).toLowerCase(),
    categoryId: readNumber(sent.categoryId),
    isFavorite: sent.favorite === true,
    isHome: sent.isHome === true,
    lastAccessed: Date.parse(text(sent.lastAccessed)) || 0,
    image: isFolder ? undefined : imageAddress(text(sent.imageUrl), app.connection.baseUrl),
    status: isFolder ? undefined : statusOf(sent, app),
  };
}

/** The server may send a name such as 2026 as a number. */
function text(value: unknown): string {
  return readTextOrNumber(value) ?? "";
}

function imageAddress(given: string, baseUrl: string): string | undefined {
  if (given === "") return undefined;
  return given.startsWith("data:") ? given : resolveAddress(baseUrl, given);
}

function statusOf(sent: SentEntry, { session, texts }: App): Status | undefined {
  const isExplored = sent.isExploreView === true && session.response?.isExplorer === true;
  const label = isExplored ? texts.EXPLORER : "";
  if (session.response?.isAdmin !== true) {
    return isExplored ? { className: "", text: label } : undefined;
  }
  const className = isExplored ? "explorer-mode-dashboard" : readinessClass(sent);
  return className === "" ? undefined : { className, text: label };
}

/** Returns a class name that shows whether a dashboard was prepared for phones and tablets. */
function readinessClass({ isMobileReady, isDirty }: SentEntry): string {
  if (isMobileReady === false) return "nonmobileready";
  if (isMobileReady !== true) return "";
  return isDirty === true ? "halfmobileready" : "mobileready";
}
