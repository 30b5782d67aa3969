import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { FolderBrowser, type FolderLayout } from "./FolderBrowser.ts";
import {
  addNode,
  changeFolder,
  type FolderPath,
  findNode,
  type ItemPath,
  moveNode,
  removeDuplicateNames,
  removeNodes,
  type TreeNode,
} from "./tree.ts";

/** An item or a folder, as the `FolderStore` lists it. */
export interface FolderEntry {
  readonly name: string;
  readonly isDir?: boolean;
  readonly thumbnailUrl?: string | undefined;
}

export interface ExplorerNode extends TreeNode<ExplorerNode> {
  readonly thumbnailUrl?: string | undefined;
  /** Whether the content of the folder has been loaded. */
  readonly loaded: boolean;
}

/**
 * The caller's functions that load and change the folders. If one of them fails, it has already shown a
 * message to the user.
 */
interface FolderStore {
  readonly rootName?: string;
  /** The folders that are known from the start, and needn't be loaded. */
  readonly originalTree?: ExplorerNode;
  readonly startPath?: FolderPath;
  readonly selected?: ItemPath | undefined;
  readonly layout?: FolderLayout;
  /** Returns undefined if the request fails. */
  readonly onRequestDirectoryChildren: (
    path: FolderPath,
  ) => Promise<readonly FolderEntry[] | undefined>;
  /** This function and the next two return whether they were successful. */
  readonly onCreateDirectoryRequest?: (path: FolderPath, name: string) => Promise<boolean>;
  readonly onDeleteItemsRequest?: (paths: readonly ItemPath[]) => Promise<boolean>;
  readonly onMoveItemsRequest?: (
    destination: FolderPath,
    paths: readonly ItemPath[],
  ) => Promise<boolean>;
  /** Asks the user, and returns whether the user agrees. */
  readonly onOpenConfirm?: (question: string) => Promise<boolean>;
}

/** A tree of folders. The content of each folder is loaded when the user opens it for the first time. */
export class FolderExplorer {
  tree: ExplorerNode;
  readonly folderBrowser: FolderBrowser<ExplorerNode>;
  readonly #store: FolderStore;
  readonly #loadingPaths = new Set<string>();

  constructor(store: FolderStore) {
    const { rootName = "root", originalTree, startPath = [], selected, layout = "card" } = store;
    this.#store = store;
    const tree = originalTree ?? { path: [], children: [], loaded: false };
    this.tree = addMissingFolders({ ...tree, name: rootName }, startPath);
    this.folderBrowser = new FolderBrowser(() => this.tree, {
      path: startPath,
      selected,
      layout,
      onPathChanged: (path) => void this.loadFolder(path),
    });
    observeFields(this);
  }

  async loadFolder(path = this.folderBrowser.shownPath): Promise<void> {
    const key = path.join("/");
    if (findNode(this.tree, path)?.loaded || this.#loadingPaths.has(key)) return;
    this.#loadingPaths.add(key);
    const known = this.#joinChildNames(path);
    const entries = await ignoreRejection(this.#store.onRequestDirectoryChildren(path));
    this.#loadingPaths.delete(key);
    // The folder has changed since the request was sent, so the answer may be outdated.
    if (entries && this.#joinChildNames(path) !== known) await this.loadFolder(path);
    else if (entries) this.setFolderContent(path, entries);
    // Loading has failed. Return to the folder above, from which the user can try again.
    else if (path.length > 0 && this.folderBrowser.shownPath === path) {
      this.folderBrowser.openFolder(path.slice(0, -1));
    }
  }

  async createFolder(path: FolderPath, name: string): Promise<boolean> {
    // A name with a slash would look like a folder inside another one.
    if (name.includes("/")) return false;
    const isDone = await ignoreRejection(this.#store.onCreateDirectoryRequest?.(path, name));
    if (isDone) this.tree = addNode(this.tree, makeFolder(path, name));
    return isDone === true;
  }

  async deleteItems(paths: readonly ItemPath[]): Promise<void> {
    if (!(await this.#confirm("CONFIRM_DELETING_ITEMS", paths))) return;
    if (!(await ignoreRejection(this.#store.onDeleteItemsRequest?.(paths)))) return;
    this.tree = removeNodes(this.tree, paths);
    this.folderBrowser.deselectRemoved(paths);
  }

  async moveItems(paths: readonly ItemPath[], destination: FolderPath): Promise<void> {
    if (!(await this.#confirm("CONFIRM_MOVING_ITEMS", paths))) return;
    if (!(await ignoreRejection(this.#store.onMoveItemsRequest?.(destination, paths)))) return;
    this.tree = paths.reduce((tree, path) => moveNode(tree, path, destination), this.tree);
    this.folderBrowser.deselectRemoved(paths);
  }

  #joinChildNames(path: FolderPath): string | undefined {
    return findNode(this.tree, path)
      ?.children?.map(({ name }) => name)
      .join("/");
  }

  async #confirm(question: keyof EmbeddedTexts, paths: readonly ItemPath[]): Promise<boolean> {
    const names = paths.map((path) => `"${path.at(-1)}"`).join(", ");
    const text = format(getResourceText(question), names);
    return (await ignoreRejection(this.#store.onOpenConfirm?.(text))) === true;
  }

  /** Stores the content of a folder. Folders in it that have already been loaded stay as they are. */
  setFolderContent(path: FolderPath, entries: readonly FolderEntry[]): void {
    this.tree = changeFolder(this.tree, path, (folder) => ({
      ...folder,
      loaded: true,
      children: removeDuplicateNames(entries).map(({ name, isDir, thumbnailUrl }) => {
        if (!isDir) return { name, path, thumbnailUrl, loaded: false };
        const known = folder.children?.find((child) => child.name === name && child.children);
        return known ?? makeFolder(path, name);
      }),
    }));
  }
}

/**
 * Returns undefined if the promise rejects. The `FolderStore` has already shown a message to the user, so
 * this only reports errors in the code.
 */
async function ignoreRejection<Answer>(
  answer: Promise<Answer> | undefined,
): Promise<Answer | undefined> {
  try {
    return await answer;
  } catch (failure) {
    if (failure instanceof Error) reportError(failure);
    return undefined;
  }
}

function makeFolder(path: FolderPath, name: string): ExplorerNode {
  return { name, path, children: [], loaded: false };
}

/**
 * Adds the folders that are missing on this path. The folders that contain them are loaded again later,
 * because they may have more content.
 */
function addMissingFolders(tree: ExplorerNode, path: FolderPath): ExplorerNode {
  return path.reduce((grown, name, depth) => {
    const above = path.slice(0, depth);
    if (findNode(grown, [...above, name])?.children) return grown;
    const folder = makeFolder(above, name);
    return changeFolder(addNode(grown, folder), above, (one) => ({ ...one, loaded: false }));
  }, tree);
}
