import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ignoreStrayTaps } from "../../../shared/ui/input/taps.ts";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import { FolderBrowser } from "./FolderBrowser.ts";
import { FolderBrowserView } from "./FolderBrowserView.tsx";
import type { TreeNode } from "./tree.ts";

interface Node extends TreeNode<Node> {}

ignoreStrayTaps("body");

const texts = await loadEmbeddedTexts("english");
const folders: readonly Node[] = [
  { name: "Logos", path: [], children: [{ name: "mark.png", path: ["Logos"] }] },
  { name: "Catalogue", path: [], children: [] },
];
const items = ["a.png", "b.png", "c.png"].map((name): Node => ({ name, path: [] }));
const button = (name: string) => page.getByRole("button", { name, exact: true });

async function open() {
  const browser = new FolderBrowser<Node>(() => ({
    name: "Images",
    path: [],
    children: [...folders, ...items],
  }));
  const onMoveNodes = vi.fn();
  const onDirectoryCreated = vi.fn(async () => true);
  const onKeyDown = vi.fn();
  const onOpen = vi.fn();
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <div
        role="dialog"
        aria-label="Images"
        tabIndex={-1}
        style={{ width: 800, height: 500 }}
        onKeyDown={(event) => event.defaultPrevented || onKeyDown(event.key)}
      >
        <FolderBrowserView
          browser={browser}
          renderImage={() => null}
          namesFolderInList
          onMoveNodes={onMoveNodes}
          onDirectoryCreated={onDirectoryCreated}
          onOpen={onOpen}
        />
      </div>
    </EmbeddedTextsProvider>,
  );
  return { browser, onMoveNodes, onDirectoryCreated, onKeyDown, onOpen };
}

/** Drags with the mouse from the centre of one button to that of the other. */
function drag(from: string, to: string, end = "pointerup") {
  const send = (type: string, name: string, x = 0) => {
    const { left, top, width, height } = button(name).element().getBoundingClientRect();
    const at = { clientX: left + width / 2 + x, clientY: top + height / 2 };
    const mouse = { pointerId: 1, pointerType: "mouse", buttons: 1 };
    const init = { ...at, ...mouse, bubbles: true, cancelable: true };
    button(name).element().dispatchEvent(new PointerEvent(type, init));
  };
  // Browsers can't capture a simulated pointer.
  vi.spyOn(Element.prototype, "setPointerCapture").mockImplementation(() => undefined);
  send("pointerdown", from);
  send("pointermove", from, 20);
  send("pointermove", to);
  if (end === "Escape") {
    button(to)
      .element()
      .dispatchEvent(new KeyboardEvent("keydown", { key: end, bubbles: true }));
  }
  send(end === "Escape" ? "pointerup" : end, to);
}

test("an item that is dropped on a folder moves there, together with all other selected items", async () => {
  const { browser, onMoveNodes } = await open();
  drag("a.png", "Logos");
  expect(onMoveNodes).toHaveBeenLastCalledWith([["a.png"]], ["Logos"]);
  browser.toggleMultiSelecting();
  for (const item of items.slice(1)) browser.selectOrDeselect(item);
  drag("b.png", "Catalogue");
  expect(onMoveNodes).toHaveBeenLastCalledWith([["b.png"], ["c.png"]], ["Catalogue"]);
  drag("a.png", "Logos");
  expect(onMoveNodes).toHaveBeenLastCalledWith([["a.png"]], ["Logos"]);
  drag("Logos", "Catalogue");
  expect(onMoveNodes).toHaveBeenLastCalledWith([["Logos"]], ["Catalogue"]);
});

test("a drop on the dragged folder itself, a drop on an item, and a cancelled drag move nothing", async () => {
  const { onMoveNodes, onKeyDown } = await open();
  drag("Logos", "Logos");
  drag("a.png", "b.png");
  drag("a.png", "Logos", "pointercancel");
  drag("a.png", "Logos", "Escape");
  expect(onMoveNodes).not.toHaveBeenCalled();
  // Otherwise, Escape would also close the dialog around the list.
  expect(onKeyDown).not.toHaveBeenCalled();
});

test("a double click on a folder doesn't select the item that appears below the pointer", async () => {
  const { browser, onOpen } = await open();
  const send = (name: string, type: string, detail: number) =>
    button(name)
      .element()
      .dispatchEvent(new MouseEvent(type, { detail, bubbles: true }));
  send("Logos", "click", 1);
  await expect.element(button("mark.png")).toBeVisible();
  send("mark.png", "click", 2);
  send("mark.png", "dblclick", 2);
  expect(browser.selected).toBeUndefined();
  expect(onOpen).not.toHaveBeenCalled();
  await button("mark.png").dblClick();
  expect(browser.selected).toEqual(["Logos", "mark.png"]);
  expect(onOpen).toHaveBeenCalledOnce();
});

test("a new folder is named in its own card, and the list then gets the focus", async () => {
  const { onDirectoryCreated, onKeyDown } = await open();
  onDirectoryCreated.mockResolvedValueOnce(false);
  await button("Create Folder").click();
  await userEvent.keyboard("220{ArrowLeft}{ArrowLeft}0{Enter}");
  const field = page.getByRole("region", { name: "Images" }).getByRole("textbox");
  await expect.element(field).toBeInvalid();
  await userEvent.keyboard("2{Enter}");
  await expect.element(field).not.toBeInTheDocument();
  expect(onDirectoryCreated.mock.calls).toEqual([
    [[], "2020"],
    [[], "20220"],
  ]);
  expect(onKeyDown).not.toHaveBeenCalledWith("Enter");
  await expect.element(page.getByRole("region", { name: "Images" })).toHaveFocus();
});

test("a folder's name loses invisible characters that were copied with it", async () => {
  const { onDirectoryCreated } = await open();
  await button("Create Folder").click();
  const field = page.getByRole("region", { name: "Images" }).getByRole("textbox");
  await field.fill("\u200bSpring\u00a0Sale\u200e ");
  await userEvent.keyboard("{Enter}");
  expect(onDirectoryCreated.mock.calls).toEqual([[[], "Spring Sale"]]);
});

test("a folder that is created slowly doesn't close the field for the next new folder", async () => {
  const { onDirectoryCreated } = await open();
  let finish: (isDone: boolean) => void = () => undefined;
  onDirectoryCreated.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  await button("Create Folder").click();
  await userEvent.keyboard("2020{Enter}{Escape}");
  await button("Create Folder").click();
  await userEvent.keyboard("20");
  finish(true);
  await userEvent.keyboard("21");
  const field = page.getByRole("region", { name: "Images" }).getByRole("textbox");
  await expect.element(field).toHaveValue("2021");
});
