import { toObject } from "../../shared/core/json.ts";
import {
  readBoolean,
  readList,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import { FolderExplorer } from "../controls/folders/FolderExplorer.ts";
import type { FolderPath, ItemPath } from "../controls/folders/tree.ts";
import { buildServerAddress, request, throwRefusal } from "../host/request.ts";
import { DialogExchange } from "../window/DialogExchange.ts";
import { imageAddressOf } from "./imageNodes.ts";

interface Entry {
  readonly name: string;
  readonly isDir?: boolean;
  readonly thumbnailUrl?: string;
  readonly version?: string;
}

const readEntries = readList(
  readObject<Entry>(
    {
      name: readTextOrNumber,
      isDir: readBoolean,
      thumbnailUrl: readText,
      version: readTextOrNumber,
    },
    "name",
  ),
);

/**
 * The image library of users who can only select images. Each folder loads when it is opened for the first
 * time.
 */
export class ImageFolders {
  readonly exchange = new DialogExchange(async (signal) =>
    this.#explorer.setFolderContent([], await fetchFolder([], signal)),
  );
  readonly #explorer: FolderExplorer;

  constructor(selected: ItemPath | undefined) {
    this.#explorer = new FolderExplorer({
      rootName: "Images",
      selected,
      onRequestDirectoryChildren: (path) =>
        this.exchange.loadMoreWhenReady((signal) => fetchFolder(path, signal)),
    });
  }

  get folderBrowser() {
    return this.#explorer.folderBrowser;
  }
}

async function fetchFolder(path: FolderPath, signal: AbortSignal): Promise<readonly Entry[]> {
  const address = buildServerAddress("api", "media", "images", "by-path");
  const answer = await request(`${address}?path=${encodeURIComponent(path.join("/"))}`, { signal });
  const entries = readEntries(answer ?? []);
  if (!entries) return throwRefusal(readText(toObject(answer).message));
  return entries.map(({ thumbnailUrl, version, ...entry }) => ({
    ...entry,
    ...(thumbnailUrl && { thumbnailUrl: imageAddressOf(thumbnailUrl, version) }),
  }));
}
