import { FolderBrowser } from "../controls/folders/FolderBrowser.ts";
import { findNode, type ItemPath } from "../controls/folders/tree.ts";
import { askForNewImageName } from "../host/dialogs.ts";
import { DialogExchange } from "../window/DialogExchange.ts";
import type { ImageNode } from "./imageNodes.ts";
import type { RenameAnswer } from "./rename/ImageRename.ts";
import { type ConflictingUpload, ServerImageLibrary } from "./ServerImageLibrary.ts";

/** The state of an image dialog in which the user can also add and delete images. */
export class ImageManager {
  readonly library: ServerImageLibrary;
  readonly exchange = new DialogExchange((signal) => this.library.loadImages(signal));
  readonly folderBrowser: FolderBrowser<ImageNode>;
  readonly #closing = new AbortController();

  constructor(selected: ItemPath | undefined, library = new ServerImageLibrary()) {
    this.library = library;
    this.folderBrowser = new FolderBrowser(() => this.library.imageTree, { selected });
  }

  /** Uploads an image to the open folder. */
  readonly uploadToOpenFolder = async (file: File): Promise<void> => {
    const folder = this.folderBrowser.path;
    let conflictingUpload: ConflictingUpload | undefined;
    await this.#saveChange(async () => {
      const upload = await this.library.uploadImage(file, folder, this.#closing.signal);
      if ("path" in upload) this.folderBrowser.selectAndScrollTo(upload.path);
      else conflictingUpload = upload.conflictingUpload;
    });
    if (conflictingUpload) await this.#askForNewName(conflictingUpload);
  };

  readonly deleteNodes = async (paths: readonly ItemPath[]): Promise<void> => {
    await this.#saveChange(() => this.library.deleteNodes(paths));
    this.folderBrowser.deselectRemoved(
      paths.filter((path) => !findNode(this.library.imageTree, path)),
    );
  };

  readonly abortRequests = (): void => {
    this.#closing.abort();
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
        await this.library.loadImages(this.#closing.signal).catch(() => undefined);
        this.#leaveDeletedFolder();
        throw failure;
      }
    });
  }

  /** Leaves the open folder if another user has deleted it, or a folder that contains it. */
  #leaveDeletedFolder(): void {
    const { path } = this.folderBrowser;
    const folders = path.map((_, depth) => path.slice(0, depth + 1));
    const deletedFolder = folders.find((folder) => !findNode(this.library.imageTree, folder));
    if (deletedFolder) this.folderBrowser.deselectRemoved([deletedFolder]);
  }

  /**
   * Lets the page ask for another name, in a window of its own. Meanwhile, this dialog must not show that it
   * is loading.
   */
  async #askForNewName(upload: ConflictingUpload): Promise<void> {
    const answer: RenameAnswer | undefined = await askForNewImageName(upload);
    if (answer?.success !== true && upload.id !== undefined) {
      // Ignore a failure, because the user can't do anything about it.
      this.library.deleteCancelledUpload(upload.id).catch(() => undefined);
    }
    if (answer?.isCancelled) return;
    await this.exchange.saveWhenReady(async () =>
      this.folderBrowser.selectAndScrollTo(this.library.addNodeFromAnswer(answer)),
    );
  }
}
