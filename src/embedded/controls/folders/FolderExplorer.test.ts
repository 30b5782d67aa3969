import { afterEach, expect, test, vi } from "vitest";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import { type ExplorerNode, FolderExplorer } from "./FolderExplorer.ts";
import type { FolderPath } from "./tree.ts";

afterEach(() => vi.unstubAllGlobals());

const FOLDERS: Readonly<Record<string, readonly string[]>> = {
  "": ["Logos", "a.png", "b.png"],
  Logos: ["c.png"],
};

async function explore(agrees = true) {
  vi.stubGlobal("RESOURCES", await loadEmbeddedTexts("english"));
  const onOpenConfirm = vi.fn(async () => agrees);
  const request = vi.fn(async () => true);
  const explorer = new FolderExplorer({
    onRequestDirectoryChildren: async (path) =>
      FOLDERS[path.join("/")]?.map((name) => ({ name, isDir: !name.includes(".") })),
    onCreateDirectoryRequest: request,
    onDeleteItemsRequest: request,
    onMoveItemsRequest: request,
    onOpenConfirm,
  });
  await explorer.loadFolder();
  const names = () => explorer.folderBrowser.shownNodes.map(({ name }) => name);
  return { explorer, browser: explorer.folderBrowser, onOpenConfirm, request, names };
}

test("if the user starts in a subfolder, each folder on the way up is loaded only once", async () => {
  const names = [["Catalogue", "Logos"], ["2020"], []];
  const onRequestDirectoryChildren = vi.fn(async ({ length }: FolderPath) =>
    names[length]?.map((name) => ({ name, isDir: true })),
  );
  const { folderBrowser, loadFolder } = new FolderExplorer({
    startPath: ["Logos", "2020"],
    onRequestDirectoryChildren,
  });
  await loadFolder();
  for (const path of [["Logos"], [], ["Logos"], ["Logos", "2020"], []]) {
    folderBrowser.openFolder(path);
    await loadFolder();
  }
  expect(folderBrowser.shownNodes.map(({ name }) => name)).toEqual(["Catalogue", "Logos"]);
  const requestedPaths = onRequestDirectoryChildren.mock.calls.map(([path]) => path.join("/"));
  expect(requestedPaths).toEqual(["Logos/2020", "Logos", ""]);
});

test("folders that are known from the start are not loaded, but a missing start folder is", async () => {
  const known = (name: string, path: FolderPath, children: readonly ExplorerNode[] = []) => ({
    name,
    path,
    children,
    loaded: true,
  });
  const originalTree = known("", [], [known("Logos", []), known("Catalogue", [])]);
  const onRequestDirectoryChildren = vi.fn(async () => undefined);
  const start = (startPath: FolderPath) =>
    new FolderExplorer({ rootName: "Images", originalTree, startPath, onRequestDirectoryChildren });
  const { folderBrowser, loadFolder } = start(["Logos"]);
  await loadFolder();
  folderBrowser.openFolder([]);
  expect(folderBrowser.rootName).toBe("Images");
  expect(folderBrowser.shownNodes).toHaveLength(2);
  expect(onRequestDirectoryChildren).not.toHaveBeenCalled();
  await start(["New"]).loadFolder();
  // The folder can't be loaded, so the one above it opens. That one must be loaded again, because the new
  // folder was not in it.
  expect(onRequestDirectoryChildren.mock.calls).toEqual([[["New"]], [[]]]);
});

test("items disappear only after the user has agreed and the server has deleted them", async () => {
  const paths = [["a.png"], ["b.png"]];
  const refused = await explore(false);
  await refused.explorer.deleteItems(paths);
  expect(refused.onOpenConfirm).toHaveBeenCalledWith(
    'Are you sure you want to delete these items: "a.png", "b.png"?',
  );
  expect(refused.request).not.toHaveBeenCalled();

  const { explorer, request, names } = await explore();
  request.mockResolvedValueOnce(false);
  await explorer.deleteItems(paths);
  expect(names()).toEqual(["Logos", "a.png", "b.png"]);
  await explorer.deleteItems(paths);
  expect(names()).toEqual(["Logos"]);
});

test("selected items stay selected while the user looks for a new folder, and appear there first", async () => {
  const { explorer, browser, names } = await explore();
  await explorer.createFolder([], "New");
  expect(names()).toEqual(["New", "Logos", "a.png", "b.png"]);
  browser.toggleMultiSelecting();
  for (const node of browser.shownNodes.slice(2)) browser.selectOrDeselect(node);
  browser.startSelectingDestination();
  expect(names()).toEqual(["New", "Logos"]);
  browser.openFolder(["Logos"]);
  await vi.waitFor(() => expect(explorer.tree.children?.[1]?.loaded).toBe(true));
  await explorer.moveItems(browser.selectedPaths, browser.destination ?? []);
  browser.stopSelectingDestination();
  expect(names()).toEqual(["New", "Logos"]);
  browser.openFolder(["Logos"]);
  expect(names()).toEqual(["b.png", "a.png", "c.png"]);
  expect(browser.shownNodes[0]?.path).toEqual(["Logos"]);
});

test("a folder that is created while its parent is loading stays in the list", async () => {
  const old = { name: "Old", isDir: true };
  let answer: (entries: (typeof old)[]) => void = () => undefined;
  const onRequestDirectoryChildren = vi
    .fn(async () => [{ name: "New", isDir: true }, old])
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const explorer = new FolderExplorer({
    onRequestDirectoryChildren,
    onCreateDirectoryRequest: async () => true,
  });
  const loading = explorer.loadFolder();
  await explorer.createFolder([], "New");
  answer([old]);
  await loading;
  expect(explorer.folderBrowser.shownNodes.map(({ name }) => name)).toEqual(["New", "Old"]);
});

test("a change that fails has no effect, and loading can be repeated after a failure", async () => {
  const { explorer, request, names } = await explore();
  request.mockRejectedValue({ message: "No line" });
  expect(await explorer.createFolder([], "New")).toBe(false);
  await explorer.moveItems([["a.png"]], ["Logos"]);
  await explorer.deleteItems([["a.png"]]);
  expect(names()).toEqual(["Logos", "a.png", "b.png"]);

  const onRequestDirectoryChildren = vi.fn(async () => [{ name: "a.png" }]);
  onRequestDirectoryChildren.mockRejectedValueOnce({ message: "No line" });
  const other = new FolderExplorer({ onRequestDirectoryChildren });
  await other.loadFolder();
  await other.loadFolder();
  expect(other.folderBrowser.shownNodes).toHaveLength(1);
});

test("when the open folder is moved, the folder that contained it opens", async () => {
  const { explorer, browser, names } = await explore();
  await explorer.createFolder([], "New");
  browser.openFolder(["Logos"]);
  await explorer.moveItems([["Logos"]], ["New"]);
  expect(names()).toEqual(["New", "a.png", "b.png"]);
});

test("a search deselects all items, because it may hide them", async () => {
  const { browser } = await explore();
  browser.toggleMultiSelecting();
  const [, item] = browser.shownNodes;
  if (item) browser.selectOrDeselect(item);
  expect(browser.multiSelection).toHaveLength(1);
  browser.search("b");
  expect(browser.multiSelection).toEqual([]);
});
