import { useEffect, useState } from "react";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { FolderBrowserView } from "../folders/FolderBrowserView.tsx";
import { type ExplorerNode, FolderExplorer } from "../folders/FolderExplorer.ts";
import {
  addNode,
  type FolderPath,
  findNode,
  getNodePath,
  moveNode,
  removeNodes,
} from "../folders/tree.ts";

const FOLDERS: Readonly<Record<string, readonly string[]>> = {
  "": ["Catalogue/", "Logos/", "readme.txt", "a-name-that-is-too-long-for-its-card.txt"],
  Catalogue: ["chairs.txt", "tables.txt"],
  Logos: ["2020/", "mark.txt"],
  "Logos/2020": [],
};
/** Simulates the time that a server needs to answer. */
const DELAY_MS = 300;

type Props = { say: (text: string) => void };

/** Folders with all tools. Each folder is loaded when it is first opened. */
export function Folders({ say }: Props) {
  const [explorer] = useState(() => explore(say, { startPath: ["Logos"] }));
  useEffect(() => void explorer.loadFolder(), [explorer]);
  return (
    <div className="controls-folders">
      <FolderBrowserView {...toolsOf(explorer, say)} canSearch={false} namesFolderInList />
    </div>
  );
}

/** Folders that are all known from the start, so that they can be searched. */
export function KnownFolders({ say }: Props) {
  const [explorer] = useState(() =>
    explore(say, { layout: "list", originalTree: describeFolder([], "") }),
  );
  return (
    <div className="controls-folders">
      <FolderBrowserView
        {...toolsOf(explorer, say)}
        renderSettings={(node) => (
          <p>{`Settings of ${getNodePath(node).join("/")} would stand here.`}</p>
        )}
      />
    </div>
  );
}

type Start = Partial<ConstructorParameters<typeof FolderExplorer>[0]>;

/** Creates folders whose changes are lost when the page closes. */
function explore(say: Props["say"], start: Start): FolderExplorer {
  let files = describeFolder([], "");
  const isFree = (path: FolderPath) => {
    const isTaken = findNode(files, path) !== undefined;
    say(isTaken ? `There is already something named ${path.at(-1)}` : path.join("/"));
    return !isTaken;
  };
  return new FolderExplorer({
    rootName: "Files",
    ...start,
    onRequestDirectoryChildren: async (path) => {
      say(`Asked for ${["Files", ...path].join("/")}`);
      await new Promise((resolve) => setTimeout(resolve, DELAY_MS));
      const { children } = findNode(files, path) ?? {};
      return children?.map((node) => ({ name: node.name, isDir: !!node.children }));
    },
    onCreateDirectoryRequest: async (path, name) => {
      if (!isFree([...path, name])) return false;
      files = addNode(files, { name, path, children: [], loaded: true });
      return true;
    },
    onDeleteItemsRequest: async (paths) => {
      files = removeNodes(files, paths);
      return true;
    },
    onMoveItemsRequest: async (destination, paths) => {
      if (!paths.every((path) => isFree([...destination, path.at(-1) ?? ""]))) return false;
      files = paths.reduce((tree, path) => moveNode(tree, path, destination), files);
      return true;
    },
    onOpenConfirm: async (question) => confirm(question),
  });
}

const toolsOf = (explorer: FolderExplorer, say: Props["say"]) => ({
  browser: explorer.folderBrowser,
  renderImage: () => <Icon src="file.svg" className="controls-file" />,
  onOpen: () => say(explorer.folderBrowser.selected?.join("/") ?? ""),
  onDirectoryCreated: explorer.createFolder,
  onMoveNodes: explorer.moveItems,
  onDeleteNodes: explorer.deleteItems,
});

function listFolder(path: FolderPath) {
  return (FOLDERS[path.join("/")] ?? []).map((name) => ({
    name: name.replace("/", ""),
    isDir: name.endsWith("/"),
  }));
}

function describeFolder(path: FolderPath, name: string): ExplorerNode {
  const own = name ? [...path, name] : path;
  const children = listFolder(own).map((entry) =>
    entry.isDir ? describeFolder(own, entry.name) : { name: entry.name, path: own, loaded: true },
  );
  return { name, path, children, loaded: true };
}
