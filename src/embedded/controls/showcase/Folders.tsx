import { useState } from "react";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { FolderExplorer } from "../folders/FolderExplorer.ts";
import { NestedList } from "../folders/NestedList.tsx";
import { type FolderPath, pathTo } from "../folders/tree.ts";

const FOLDERS: Readonly<Record<string, readonly string[]>> = {
  "": ["Catalogue/", "Logos/", "readme.txt", "a-name-that-is-too-long-for-its-card.txt"],
  Catalogue: ["chairs.txt", "tables.txt"],
  Logos: ["2020/", "mark.txt"],
  "Logos/2020": [],
};

/** Folders in which everything can be done. Nothing of it is kept. */
export function Folders({ say }: { say: (text: string) => void }) {
  const [explorer] = useState(() => {
    const made = new FolderExplorer({
      rootName: "Files",
      view: "list",
      onRequestDirectoryChildren: async (path) => listFolder(path),
      onCreateDirectoryRequest: async (path, name) => {
        const isTaken = made.browser.nodes.some((node) => node.name === name);
        say(isTaken ? `There is already something named ${name}` : [...path, name].join("/"));
        return !isTaken;
      },
      onDeleteItemsRequest: async () => true,
      onMoveItemsRequest: async () => true,
      onOpenConfirm: async (question) => confirm(question),
    });
    made.store([], listFolder([]));
    return made;
  });
  return (
    <div className="controls-folders">
      <NestedList
        browser={explorer.browser}
        picture={() => <Icon src="file.svg" className="controls-file" />}
        onOpen={() => say(explorer.browser.selected?.join("/") ?? "")}
        onDirectoryCreated={explorer.createDirectory}
        onMoveNodes={explorer.moveItems}
        onDeleteNodes={explorer.deleteItems}
        contextPanel={(node) => <p>{`Settings of ${pathTo(node).join("/")} would stand here.`}</p>}
      />
    </div>
  );
}

function listFolder(path: FolderPath) {
  return (FOLDERS[path.join("/")] ?? []).map((name) => ({
    name: name.replace("/", ""),
    isDir: name.endsWith("/"),
  }));
}
