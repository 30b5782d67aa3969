import { FolderBrowser } from "../controls/folders/FolderBrowser.ts";
import { findNode, type ItemPath } from "../controls/folders/tree.ts";
import { askForImageName } from "../host/dialogs.ts";
import { Exchange } from "../window/Exchange.ts";
import { ImageManagerState, type WaitingUpload } from "./ImageManagerState.ts";
import type { ImageNode } from "./imageNodes.ts";
import type { RenameAnswer } from "./rename/ImageRename.ts";

/** The whole library, in which images can be added and deleted. */
export class ImageManager {
  readonly library: ImageManagerState;
  readonly exchange = new Exchange((signal) => this.library.fetchImages(signal));
  readonly browser: FolderBrowser<ImageNode>;
  readonly #leaving = new AbortController();

  constructor(selected: ItemPath | undefined, library = new ImageManagerState()) {
    this.library = library;
    this.browser = new FolderBrowser(() => this.library.imageTree, { selected });
  }

  /** Into the open folder. */
  readonly upload = async (file: File): Promise<void> => {
    const folder = this.browser.path;
    let waiting: WaitingUpload | undefined;
    await this.#change(async () => {
      const upload = await this.library.pushImage(file, folder, this.#leaving.signal);
      if ("path" in upload) this.browser.reveal(upload.path);
      else waiting = upload.waiting;
    });
    if (waiting) await this.#rename(waiting);
  };

  readonly deleteNodes = async (paths: readonly ItemPath[]): Promise<void> => {
    await this.#change(() => this.library.deleteNodes(paths));
    this.browser.forget(paths.filter((path) => !findNode(this.library.imageTree, path)));
  };

  /** What is still on its way to the server is given up. */
  readonly leave = (): void => {
    this.#leaving.abort();
  };

  /** Where that fails, the server may have done it all the same, or somebody else was there before. */
  async #change(change: () => Promise<void>): Promise<void> {
    await this.exchange.saveInTurn(async () => {
      try {
        await change();
      } catch (failure) {
        await this.library.fetchImages(this.#leaving.signal).catch(() => undefined);
        this.#leaveGoneFolder();
        throw failure;
      }
    });
  }

  /** Somebody else may have deleted the open folder, or one above it. */
  #leaveGoneFolder(): void {
    const { path } = this.browser;
    const way = path.map((_, depth) => path.slice(0, depth + 1));
    const gone = way.find((folder) => !findNode(this.library.imageTree, folder));
    if (gone) this.browser.forget([gone]);
  }

  /** The page asks for another name, in a window of its own: this one must not seem to work. */
  async #rename(upload: WaitingUpload): Promise<void> {
    const answer: RenameAnswer | undefined = await askForImageName(upload);
    if (answer?.success !== true && upload.id !== undefined) {
      // Nobody could do anything about a failure of this.
      this.library.cleanUpCancelledImageUpload(upload.id).catch(() => undefined);
    }
    if (answer?.isCancelled) return;
    await this.exchange.saveInTurn(async () => this.browser.reveal(this.library.takeNode(answer)));
  }
}
