import { toObjects } from "../../../shared/core/json.ts";
import { readAmount, readWord } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { addressBelow } from "../../connection/addresses.ts";

/** A folder or dashboard as lists show it. */
export interface Entry {
  readonly name: string;
  /** Folders end with a slash, and each blank is written "+". */
  readonly path: string;
  readonly isFolder: boolean;
  /** A dashboard's id at the server; empty for a folder. */
  readonly id: string;
  /** The kind of dashboards in its place, such as "published". */
  readonly type: string;
  /** Entries without one are none of the server's, and can't be changed there. */
  readonly categoryId: number | undefined;
  readonly isFavorite: boolean;
  /** It opens after the sign-in. */
  readonly isHome: boolean;
  /** In milliseconds; 0 for never. */
  readonly lastAccessed: number;
  /** The address of its picture, if it has one. */
  readonly image: string | undefined;
  readonly status: Status | undefined;
  /** What else is to be said of it. */
  readonly note?: string | undefined;
}

/** What administrators and explorers are told of a dashboard at a glance. */
interface Status {
  readonly className: string;
  readonly text: string;
}

/** An entry as the server sends it; everything may be missing. */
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

/** The folders that an answer lists, whatever their records say of themselves, and the dashboards. */
export function readListing(
  { folders, dashboards }: { readonly folders?: unknown; readonly dashboards?: unknown },
  app: App,
): readonly Entry[] {
  const marked = toObjects(folders).map((folder) => ({ ...folder, isFolder: true }));
  return [...readEntries(marked, app), ...readEntries(dashboards, app)];
}

/** Reads a list of the server; what is no list gives none. */
export function readEntries(sent: unknown, app: App): readonly Entry[] {
  return toObjects(sent).map((each) => read(each, app));
}

function read(sent: SentEntry, app: App): Entry {
  const isFolder = sent.isFolder === true;
  return {
    name: text(sent.name),
    path: text(sent.path),
    isFolder,
    id: isFolder ? "" : text(sent.id),
    type: text(sent.type).toLowerCase(),
    categoryId: readAmount(sent.categoryId),
    isFavorite: sent.favorite === true,
    isHome: sent.isHome === true,
    lastAccessed: Date.parse(text(sent.lastAccessed)) || 0,
    image: isFolder ? undefined : imageAddress(text(sent.imageUrl), app.connection.baseUrl),
    status: isFolder ? undefined : statusOf(sent, app),
  };
}

/** A name such as 2026 may come as a number. */
function text(value: unknown): string {
  return readWord(value) ?? "";
}

function imageAddress(given: string, baseUrl: string): string | undefined {
  if (given === "") return undefined;
  return given.startsWith("data:") ? given : addressBelow(baseUrl, given);
}

function statusOf(sent: SentEntry, { session, texts }: App): Status | undefined {
  const isExplored = sent.isExploreView === true && session.response?.isExplorer === true;
  const label = isExplored ? texts.EXPLORER : "";
  if (session.response?.isAdmin !== true) {
    return isExplored ? { className: "", text: label } : undefined;
  }
  const className = isExplored ? "explorer-mode-dashboard" : readiness(sent);
  return className === "" ? undefined : { className, text: label };
}

/** How far a dashboard was prepared for phones and tablets. */
function readiness({ isMobileReady, isDirty }: SentEntry): string {
  if (isMobileReady === false) return "nonmobileready";
  if (isMobileReady !== true) return "";
  return isDirty === true ? "halfmobileready" : "mobileready";
}
