import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { FolderBrowser, type ViewId } from "./FolderBrowser.ts";
import {
  addNode,
  changeFolder,
  type FolderPath,
  findNode,
  type ItemPath,
  keepFirstNamed,
  moveNode,
  removeNodes,
  type TreeNode,
} from "./tree.ts";

/** Something in a folder, as its owner lists it. */
export interface FolderEntry {
  readonly name: string;
  readonly isDir?: boolean;
  readonly thumbnailUrl?: string | undefined;
}

export interface ExplorerNode extends TreeNode<ExplorerNode> {
  readonly thumbnailUrl?: string | undefined;
  /** The content of a folder is known. */
  readonly loaded: boolean;
}

/** What the owner of the folders does. Where something fails or rejects, the owner has told the user. */
interface Owner {
  readonly rootName?: string;
  /** What is known of the folders from the start. */
  readonly originalTree?: ExplorerNode;
  /** The folder that is open at first. */
  readonly startPath?: FolderPath;
  readonly selected?: ItemPath | undefined;
  readonly view?: ViewId;
  /** Gives nothing if that fails. */
  readonly onRequestDirectoryChildren: (
    path: FolderPath,
  ) => Promise<readonly FolderEntry[] | undefined>;
  /** These say whether it is done. */
  readonly onCreateDirectoryRequest?: (path: FolderPath, name: string) => Promise<boolean>;
  readonly onDeleteItemsRequest?: (paths: readonly ItemPath[]) => Promise<boolean>;
  readonly onMoveItemsRequest?: (
    destination: FolderPath,
    paths: readonly ItemPath[],
  ) => Promise<boolean>;
  /** Asks the user, and says whether he or she agrees. */
  readonly onOpenConfirm?: (question: string) => Promise<boolean>;
}

/** Folders whose content is asked for when they are first opened, and then kept. */
export class FolderExplorer {
  tree: ExplorerNode;
  readonly browser: FolderBrowser<ExplorerNode>;
  readonly #owner: Owner;
  readonly #asked = new Set<string>();

  constructor(owner: Owner) {
    const { rootName = "root", originalTree, startPath = [], selected, view = "card" } = owner;
    this.#owner = owner;
    const tree = originalTree ?? { path: [], children: [], loaded: false };
    this.tree = addWay({ ...tree, name: rootName }, startPath);
    this.browser = new FolderBrowser(() => this.tree, {
      path: startPath,
      selected,
      view,
      onPathChanged: (path) => void this.load(path),
    });
    observeFields(this);
  }

  async load(path = this.browser.shownPath): Promise<void> {
    const key = path.join("/");
    if (findNode(this.tree, path)?.loaded || this.#asked.has(key)) return;
    this.#asked.add(key);
    const known = this.#listNames(path);
    const entries = await settle(this.#owner.onRequestDirectoryChildren(path));
    this.#asked.delete(key);
    // The answer may not know yet what was done there meanwhile.
    if (entries && this.#listNames(path) !== known) await this.load(path);
    else if (entries) this.store(path, entries);
    // From the folder above, it can be opened again.
    else if (path.length > 0 && this.browser.shownPath === path) {
      this.browser.openFolder(path.slice(0, -1));
    }
  }

  async createDirectory(path: FolderPath, name: string): Promise<boolean> {
    // It would seem to be a folder in another one.
    if (name.includes("/")) return false;
    const isDone = await settle(this.#owner.onCreateDirectoryRequest?.(path, name));
    if (isDone) this.tree = addNode(this.tree, makeFolder(path, name));
    return isDone === true;
  }

  async deleteItems(paths: readonly ItemPath[]): Promise<void> {
    if (!(await this.#confirm("CONFIRM_DELETING_ITEMS", paths))) return;
    if (!(await settle(this.#owner.onDeleteItemsRequest?.(paths)))) return;
    this.tree = removeNodes(this.tree, paths);
    this.browser.forget(paths);
  }

  async moveItems(paths: readonly ItemPath[], destination: FolderPath): Promise<void> {
    if (!(await this.#confirm("CONFIRM_MOVING_ITEMS", paths))) return;
    if (!(await settle(this.#owner.onMoveItemsRequest?.(destination, paths)))) return;
    this.tree = paths.reduce((tree, path) => moveNode(tree, path, destination), this.tree);
    this.browser.forget(paths);
  }

  #listNames(path: FolderPath): string | undefined {
    return findNode(this.tree, path)
      ?.children?.map(({ name }) => name)
      .join("/");
  }

  async #confirm(question: keyof EmbeddedTexts, paths: readonly ItemPath[]): Promise<boolean> {
    const names = paths.map((path) => `"${path.at(-1)}"`).join(", ");
    const text = format(getResourceText(question), names);
    return (await settle(this.#owner.onOpenConfirm?.(text))) === true;
  }

  /** What lies in a folder is known from now on. Of the folders in it, more may be known already. */
  store(path: FolderPath, entries: readonly FolderEntry[]): void {
    this.tree = changeFolder(this.tree, path, (folder) => ({
      ...folder,
      loaded: true,
      children: keepFirstNamed(entries).map(({ name, isDir, thumbnailUrl }) => {
        if (!isDir) return { name, path, thumbnailUrl, loaded: false };
        const known = folder.children?.find((child) => child.name === name && child.children);
        return known ?? makeFolder(path, name);
      }),
    }));
  }
}

/** Nothing for what was rejected. Only a mistake in the code has yet to be told. */
async function settle<Answer>(answer: Promise<Answer> | undefined): Promise<Answer | undefined> {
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

/** Puts in what is missing on the way to a folder. What else lies beside that has yet to be asked for. */
function addWay(tree: ExplorerNode, path: FolderPath): ExplorerNode {
  return path.reduce((grown, name, depth) => {
    const above = path.slice(0, depth);
    if (findNode(grown, [...above, name])?.children) return grown;
    const folder = makeFolder(above, name);
    return changeFolder(addNode(grown, folder), above, (one) => ({ ...one, loaded: false }));
  }, tree);
}
