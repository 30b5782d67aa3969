import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { fetchForEver, openGrid } from "../host/viewerFixture.ts";
import { ImageFolders } from "./ImageFolders.ts";
import { ImageManager } from "./ImageManager.ts";
import { ImageRename } from "./rename/ImageRename.ts";
import type { ConflictingUpload } from "./ServerImageLibrary.ts";
import { parseImagePath, saveSelectedImage } from "./selectedImage.ts";

const IMAGES = "viewer/api/media/images";

type Viewer = Awaited<ReturnType<typeof openGrid>>;
let server: Viewer["server"];
let manager: ImageManager;

beforeEach(async () => {
  ({ server } = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict));
  manager = new ImageManager(undefined);
  await manager.exchange.load();
});
afterEach(() => vi.unstubAllGlobals());

const makeImage = (name: string, content = "<svg/>") => new File([content], name);
const namesIn = ({ folderBrowser }: Pick<ImageManager, "folderBrowser">) =>
  folderBrowser.shownNodes.map(({ name }) => name);

/**
 * Simulates the dialog in which the page asks for another name. Returns the uploads for which it was opened.
 */
function answerRename(answer: (rename: ImageRename) => unknown) {
  const uploads: ConflictingUpload[] = [];
  vi.stubGlobal("EmbeddedViewApi", {
    spawnRenameImageDialog: (
      upload: ConflictingUpload,
      onRenamed: ConstructorParameters<typeof ImageRename>[1],
    ) => {
      uploads.push(upload);
      answer(new ImageRename(upload, onRenamed));
    },
  });
  return uploads;
}

/** Loads the library again, to see what the server has really stored. */
async function reload() {
  const other = new ImageManager(undefined);
  await other.exchange.load();
  return other;
}

async function choose(name: string) {
  const onSave = vi.fn();
  const node = manager.folderBrowser.shownNodes.find((one) => one.name === name);
  if (node) manager.folderBrowser.selectOrDeselect(node);
  await manager.exchange.save(() => saveSelectedImage(manager.folderBrowser.selected, onSave));
  return onSave;
}

test("an uploaded image is stored and shown in the open folder", async () => {
  manager.folderBrowser.openFolder(["Logos", "2020"]);
  server.forgetRequests();
  await manager.uploadToOpenFolder(makeImage("a.png"));
  expect(server.requestsFor(IMAGES)[0]?.fields.path).toBe("Logos/2020");
  expect(namesIn(manager)).toContain("a.png");
  const other = await reload();
  other.folderBrowser.openFolder(["Logos", "2020"]);
  expect(namesIn(other)).toContain("a.png");
});

test.each(["a.png", "100%.png", "#1 (b)!.png", "庭.png", "50%ab.png"])(
  "the page gets an address from which the selected image %s can be loaded",
  async (name) => {
    manager.folderBrowser.openFolder(["Logos"]);
    await manager.uploadToOpenFolder(makeImage(name, name));
    const onSave = await choose(name);
    const [path, address] = onSave.mock.lastCall ?? [];
    expect(path).toBe(`Logos/${name}`);
    expect(address).toMatch(/^UploadedImages\/Logos%2F[^/#!()]+$/);
    expect(await (await fetch(address)).text()).toBe(name);
    // The page may pass the path back as it is, or encoded.
    expect(parseImagePath(path)).toEqual(["Logos", name]);
    expect(parseImagePath(encodeURIComponent(path))).toEqual(["Logos", name]);
  },
);

test("an image name that looks encoded is refused, in uploads and in selections", async () => {
  await manager.uploadToOpenFolder(makeImage("a%20b.png"));
  expect(manager.exchange.message).toContain("a%20b.png");
  vi.stubGlobal("RESOURCES", { IMAGE_NAME_UNUSABLE: "Not this one." });
  manager.library.addNodeFromAnswer({ success: true, imageNode: { name: "a%20b.png", path: [] } });
  expect(await choose("a%20b.png")).not.toHaveBeenCalled();
  expect(manager.exchange.message).toBe("Not this one.");
});

test("if the name of an upload is taken, the image is stored under the name that the user enters", async () => {
  answerRename(async (rename) => {
    rename.setName("returns.svg");
    expect(await rename.rename()).toBe(false);
    expect(rename.exchange.message).toContain("returns.svg");
    rename.setName("mine.svg");
    expect(await rename.rename()).toBe(true);
    rename.cancel();
  });
  await manager.uploadToOpenFolder(makeImage("window.svg"));
  expect(namesIn(manager)).toContain("mine.svg");
  expect(namesIn(await reload())).toContain("mine.svg");
  expect(manager.exchange.message).toBeUndefined();
});

test("if the user enters no other name, the upload is deleted without a message", async () => {
  const before = namesIn(manager);
  const uploads = answerRename((rename) => rename.cancel());
  await manager.uploadToOpenFolder(makeImage("window.svg"));
  // The page's own dialog may need all fields that the server has sent.
  expect(uploads).toMatchObject([{ name: "window.svg", path: [], size: 6 }]);
  expect(manager.exchange).toMatchObject({ message: undefined, isLoading: false });
  expect(namesIn(await reload())).toEqual(before);
  // The server has already deleted the upload.
  await expect(manager.library.deleteCancelledUpload(uploads[0]?.id ?? "")).rejects.toBeDefined();
});

test("closing the dialog aborts an upload, and the user needn't enter another name", async () => {
  const uploads = answerRename(() => undefined);
  vi.stubGlobal("fetch", fetchForEver);
  const uploading = manager.uploadToOpenFolder(makeImage("window.svg"));
  await new Promise((resolve) => setTimeout(resolve));
  manager.abortRequests();
  await uploading;
  expect(uploads).toEqual([]);
});

test("images that are uploaded at the same time, while the library is loading, all appear", async () => {
  manager = new ImageManager(undefined);
  void manager.exchange.load();
  await Promise.all(["a.png", "b.png"].map((name) => manager.uploadToOpenFolder(makeImage(name))));
  expect(namesIn(manager)).toEqual(expect.arrayContaining(["a.png", "b.png", "window.svg"]));
});

test("an image with the name of a deleted one gets another address, so that browsers don't show the old one", async () => {
  const addressAfter = async (content: string) => {
    await manager.uploadToOpenFolder(makeImage("a.svg", content));
    return manager.folderBrowser.shownNodes.find(({ name }) => name === "a.svg")?.thumbnailUrl;
  };
  const before = await addressAfter("<svg/>");
  await manager.deleteNodes([["a.svg"]]);
  expect(await addressAfter("<svg/>")).not.toBe(before);
});

test("if the user closes the rename dialog while the server is renaming, the image still appears", async () => {
  answerRename((rename) => {
    rename.setName("mine.svg");
    const renaming = rename.rename();
    rename.cancel();
    return renaming;
  });
  await manager.uploadToOpenFolder(makeImage("window.svg"));
  expect(namesIn(manager)).toContain("mine.svg");
});

test("if a file is too large, only the dialog shows a message", async () => {
  vi.stubGlobal("RESOURCES", { FILE_SIZE_TOO_LARGE: "Too large" });
  const error = vi.fn();
  vi.stubGlobal("MessageBox", { error });
  await manager.uploadToOpenFolder(makeImage("big.png", "x".repeat(5_000_001)));
  expect(manager.exchange.message).toBe("Too large");
  expect(error).not.toHaveBeenCalled();
});

test("deleting a search result leaves images with the same name in other folders", async () => {
  manager.folderBrowser.search("ORVANE-MARK");
  manager.folderBrowser.toggleMultiSelecting();
  const found = manager.folderBrowser.shownNodes.find(({ path }) => path.length === 2);
  if (found) manager.folderBrowser.selectOrDeselect(found);
  await manager.deleteNodes(manager.folderBrowser.multiSelection);
  for (const { folderBrowser } of [manager, await reload()]) {
    folderBrowser.search("orvane-mark ");
    expect(folderBrowser.shownNodes.map(({ path }) => path)).toEqual([["Logos"]]);
  }
});

test.each([
  { answer: { status: 200, body: false }, message: "Unexpected" },
  { answer: undefined, message: "A dashboard shows window.svg, so it can't be deleted." },
])("an image that can't be deleted stays in the library: $message", async ({ answer, message }) => {
  if (answer) server.fail(IMAGES, answer);
  await manager.deleteNodes([["window.svg"]]);
  expect(namesIn(manager)).toContain("window.svg");
  expect(manager.exchange.message).toBe(message);
});

test("a deleted image is no longer selected", async () => {
  manager.folderBrowser.openFolder(["Logos"]);
  expect(await choose("orvane-mark.svg")).toHaveBeenCalledOnce();
  await manager.deleteNodes([["Logos", "orvane-mark.svg"]]);
  expect(manager.folderBrowser.selected).toBeUndefined();
});

/** The server handles the next request, but its answer is lost. */
function loseAnswer(): void {
  const send = fetch;
  const lose: typeof fetch = async (...args) => {
    await send(...args);
    throw new TypeError("Failed to fetch");
  };
  vi.stubGlobal("fetch", vi.fn(send).mockImplementationOnce(lose));
}

test("if another user has deleted the open folder, the nearest existing folder opens", async () => {
  manager.folderBrowser.openFolder(["Logos", "2020"]);
  await (await reload()).deleteNodes([["Logos"]]);
  await manager.uploadToOpenFolder(makeImage("a.png"));
  expect(manager.exchange.message).toBe("This is not there any more.");
  expect(manager.folderBrowser.path).toEqual([]);
  expect(namesIn(manager)).toContain("window.svg");
});

test("after a lost answer, the library shows what the server has done", async () => {
  vi.stubGlobal("RESOURCES", { SERVER_UNABLE_TO_RESPOND: "No line." });
  loseAnswer();
  await manager.uploadToOpenFolder(makeImage("a.png"));
  expect(manager.exchange.message).toBe("No line.");
  expect(await choose("a.png")).toHaveBeenCalledOnce();
  loseAnswer();
  await manager.deleteNodes([["a.png"]]);
  expect(manager.exchange.message).toBe("No line.");
  expect(namesIn(manager)).not.toContain("a.png");
  expect(manager.folderBrowser.selected).toBeUndefined();
});

test("new folders and moved images appear where the server has put them", async () => {
  const { library, folderBrowser } = manager;
  await library.createFolder({ path: ["Logos"], name: "2027" });
  const from = { path: ["Logos"], name: "orvane-mark.svg" };
  const to = { path: ["Logos", "2027"], name: "mark.svg" };
  const gone = { path: [], name: "gone.svg" };
  const answers = await library.moveImages([
    { from: gone, to },
    { from, to },
  ]);
  expect(answers).toMatchObject([{ success: false }, { success: true }]);
  folderBrowser.openFolder(["Logos"]);
  expect(namesIn(manager)).toEqual(["2027", "2020"]);
  folderBrowser.openFolder(["Logos", "2027"]);
  expect(namesIn(manager)).toEqual(["mark.svg"]);
});

test("a folder whose name is a number appears, and duplicate names appear once", async () => {
  server.fail(IMAGES, {
    status: 200,
    body: {
      children: [null, {}, { name: 2021, children: [{ name: "a.png" }, { name: "a.png" }] }],
    },
  });
  const { folderBrowser } = await reload();
  folderBrowser.openFolder(["2021"]);
  expect(folderBrowser.shownNodes).toMatchObject([{ name: "a.png", path: ["2021"] }]);
  server.fail(`${IMAGES}/by-path`, {
    status: 200,
    body: [{ name: 2021, isDir: true }, { name: "2021" }],
  });
  const folders = new ImageFolders(undefined);
  await folders.exchange.load();
  expect(namesIn(folders)).toEqual(["2021"]);
});

test("each folder is loaded once, and again only after a failure", async () => {
  const folders = new ImageFolders(["Logos", "orvane-mark.svg"]);
  const { folderBrowser, exchange } = folders;
  await exchange.load();
  const open = async (...path: string[]) => {
    folderBrowser.openFolder(path);
    // Loading starts a moment later.
    await new Promise((resolve) => setTimeout(resolve));
    await vi.waitFor(() => expect(exchange.isLoading).toBe(false));
  };
  server.fail(`${IMAGES}/by-path`, { status: 503 });
  await open("Catalogue");
  expect(folderBrowser.path).toEqual([]);
  expect(exchange.message).toBe("Unexpected");
  server.forgetRequests();
  for (const path of [["Catalogue"], ["Catalogue", "Spring 2027"], ["Catalogue"], []]) {
    await open(...path);
  }
  const requestedPaths = server.requestsFor(`${IMAGES}/by-path`).map(({ fields }) => fields.path);
  expect(requestedPaths).toEqual(["Catalogue", "Catalogue/Spring 2027"]);

  // With the keyboard, users can be faster than the server.
  folderBrowser.openFolder(["Logos"]);
  await open("Logos", "2020");
  expect(namesIn(folders)).toEqual(["orvane-mark.svg"]);

  await open("Catalogue", "Spring 2027");
  const [, banner] = folderBrowser.shownNodes;
  expect(banner?.thumbnailUrl).toMatch(
    /^\.\/UploadedImages\/Catalogue\/Spring%202027\/.*%231.svg$/,
  );
  expect(folderBrowser.selected).toEqual(["Logos", "orvane-mark.svg"]);
});

test("if a folder fails to load after the dialog was closed, the page gets no error", async () => {
  const fireEvent = vi.fn();
  vi.stubGlobal("GlobalEvents", { fireEvent });
  const { exchange, folderBrowser } = new ImageFolders(undefined);
  const close = exchange.open();
  await vi.waitFor(() => expect(exchange.isReady).toBe(true));
  let breakLine = () => {};
  const answer = new Promise((_, reject) => {
    breakLine = () => reject(new TypeError());
  });
  vi.stubGlobal("fetch", () => answer);
  folderBrowser.openFolder(["Catalogue"]);
  await vi.waitFor(() => expect(exchange.isLoading).toBe(true));
  close();
  breakLine();
  await new Promise((resolve) => setTimeout(resolve));
  expect(fireEvent).not.toHaveBeenCalled();
});
