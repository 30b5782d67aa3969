import { FolderBrowser } from "../controls/folders/FolderBrowser.ts";
import { findNode, type ItemPath } from "../controls/folders/tree.ts";
import { askForImageName } from "../host/dialogs.ts";
import { Exchange } from "../window/Exchange.ts";
import { ImageManagerState, type WaitingUpload } from "./ImageManagerState.ts";
import type { ImageNode } from "./imageNodes.ts";
import type { RenameAnswer } from "./rename/ImageRename.ts";

/** The state of an image dialog in which the user can also add and delete images. */
export class ImageManager {
  readonly library: ImageManagerState;
  readonly exchange = new Exchange((signal) => this.library.fetchImages(signal));
  readonly browser: FolderBrowser<ImageNode>;
  readonly #leaving = new AbortController();

  constructor(selected: ItemPath | undefined, library = new ImageManagerState()) {
    this.library = library;
    this.browser = new FolderBrowser(() => this.library.imageTree, { selected });
  }

  /** Uploads an image to the open folder. */
  readonly upload = async (file: File): Promise<void> => {
    const folder = this.browser.path;
    let waiting: WaitingUpload | undefined;
    await this.#saveChange(async () => {
      const upload = await this.library.uploadImage(file, folder, this.#leaving.signal);
      if ("path" in upload) this.browser.reveal(upload.path);
      else waiting = upload.waiting;
    });
    if (waiting) await this.#askForNewName(waiting);
  };

  readonly deleteNodes = async (paths: readonly ItemPath[]): Promise<void> => {
    await this.#saveChange(() => this.library.deleteNodes(paths));
    this.browser.forget(paths.filter((path) => !findNode(this.library.imageTree, path)));
  };

  readonly abortRequests = (): void => {
    this.#leaving.abort();
  };

  /**
   * Runs a change. If it fails, the library is loaded again: the server may have made the change without
   * answering, or another user may have changed the library before.
   */
  async #saveChange(change: () => Promise<void>): Promise<void> {
    await this.exchange.saveWhenReady(async () => {
      try {
        await change();
      } catch (failure) {
        await this.library.fetchImages(this.#leaving.signal).catch(() => undefined);
        this.#leaveDeletedFolder();
        throw failure;
      }
    });
  }

  /** Leaves the open folder if another user has deleted it, or one around it. */
  #leaveDeletedFolder(): void {
    const { path } = this.browser;
    const way = path.map((_, depth) => path.slice(0, depth + 1));
    const gone = way.find((folder) => !findNode(this.library.imageTree, folder));
    if (gone) this.browser.forget([gone]);
  }

  /**
   * Lets the page ask for another name, in a window of its own. Meanwhile, this dialog must not show that it
   * is loading.
   */
  async #askForNewName(upload: WaitingUpload): Promise<void> {
    const answer: RenameAnswer | undefined = await askForImageName(upload);
    if (answer?.success !== true && upload.id !== undefined) {
      // Ignore a failure, because the user can't do anything about it.
      this.library.cleanUpCancelledImageUpload(upload.id).catch(() => undefined);
    }
    if (answer?.isCancelled) return;
    await this.exchange.saveWhenReady(async () =>
      this.browser.reveal(this.library.addCreatedNode(answer)),
    );
  }
}
