import { toObject } from "../../shared/core/json.ts";
import { readFlag, readList, readObject, readText, readWord } from "../../shared/core/readers.ts";
import { FolderExplorer } from "../controls/folders/FolderExplorer.ts";
import type { FolderPath, ItemPath } from "../controls/folders/tree.ts";
import { addressOf, refuse, request } from "../host/request.ts";
import { Exchange } from "../window/Exchange.ts";
import { toPageAddress } from "./imageNodes.ts";

interface Entry {
  readonly name: string;
  readonly isDir?: boolean;
  readonly thumbnailUrl?: string;
  readonly version?: string;
}

const readEntries = readList(
  readObject<Entry>(
    { name: readWord, isDir: readFlag, thumbnailUrl: readText, version: readWord },
    "name",
  ),
);

/**
 * The library for users who only look for an image. Each folder is loaded when it is opened for the first
 * time.
 */
export class ImageFolders {
  readonly exchange = new Exchange(async (signal) =>
    this.#explorer.store([], await listFolder([], signal)),
  );
  readonly #explorer: FolderExplorer;

  constructor(selected: ItemPath | undefined) {
    this.#explorer = new FolderExplorer({
      rootName: "Images",
      selected,
      onRequestDirectoryChildren: (path) =>
        this.exchange.readInTurn((signal) => listFolder(path, signal)),
    });
  }

  get browser() {
    return this.#explorer.browser;
  }
}

async function listFolder(path: FolderPath, signal: AbortSignal): Promise<readonly Entry[]> {
  const address = addressOf("api", "media", "images", "by-path");
  const answer = await request(`${address}?path=${encodeURIComponent(path.join("/"))}`, { signal });
  const entries = readEntries(answer ?? []);
  if (!entries) return refuse(readText(toObject(answer).message));
  return entries.map(({ thumbnailUrl, version, ...entry }) => ({
    ...entry,
    ...(thumbnailUrl && { thumbnailUrl: toPageAddress(thumbnailUrl, version) }),
  }));
}
