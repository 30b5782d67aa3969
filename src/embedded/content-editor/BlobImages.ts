import { type Editor, Extension } from "@tiptap/core";
import { Fragment, Slice } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { imageToDataUrl } from "./imageToDataUrl.ts";

/**
 * Stores pasted and dropped images as data in the text. Safari gives them `blob:` addresses, which are only
 * valid until this page is closed, so other users wouldn't see them.
 */
export const BlobImages = Extension.create<object, { readonly addressesInProgress: Set<string> }>({
  name: "ownedPictures",
  addStorage: () => ({ addressesInProgress: new Set() }),
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handlePaste: (view, { clipboardData }, slice) =>
          insertImageFiles(view, clipboardData, slice),
        handleDrop: (view, { clientX: left, clientY: top, dataTransfer }, slice) =>
          insertImageFiles(view, dataTransfer, slice, view.posAtCoords({ left, top })?.pos),
      },
    }),
  ],
  onUpdate({ editor }) {
    const { addressesInProgress } = this.storage;
    for (const address of listBlobAddresses(editor)) {
      if (addressesInProgress.has(address)) continue;
      addressesInProgress.add(address);
      // A redo can restore the `blob:` address, which must then be replaced again.
      void embedBlobImage(editor, address).then(() => addressesInProgress.delete(address));
    }
  },
});

/**
 * Inserts pasted or dropped image files. Returns false if the browser may handle the event. Browsers would
 * insert photos of up to 50 MB, and open other dropped files in place of the page.
 */
function insertImageFiles(
  { dispatch, state: { schema, tr } }: EditorView,
  transfer: DataTransfer | null,
  { content }: Slice,
  dropPosition?: number,
): boolean {
  const files = [...(transfer?.files ?? [])];
  // When the user copies files on a Mac, the clipboard also contains their names as text. Ignore that text.
  const names = files.map(({ name }) => name).join("");
  const isEmpty = ["", names].includes(content.textBetween(0, content.size, "", "x").trim());
  if (!isEmpty || files.length === 0) return false;
  const images = files
    .filter(({ type }) => type.startsWith("image/"))
    .flatMap((file) => schema.nodes.image?.create({ src: URL.createObjectURL(file) }) ?? []);
  if (images.length === 0) return dropPosition !== undefined;
  const inserted = new Slice(Fragment.from(images), 0, 0);
  if (dropPosition === undefined) tr.replaceSelection(inserted);
  else tr.replace(dropPosition, dropPosition, inserted);
  dispatch(tr.scrollIntoView());
  return true;
}

function listBlobAddresses({ state }: Editor): ReadonlySet<string> {
  const found = new Set<string>();
  state.doc.descendants(({ attrs: { src } }) => {
    if (typeof src === "string" && src.startsWith("blob:")) found.add(src);
  });
  return found;
}

/**
 * Replaces the address of an image with its data. Removes an image that this browser can't show, because
 * other users couldn't see it either.
 */
async function embedBlobImage(editor: Editor, address: string): Promise<void> {
  const dataUrl = await imageToDataUrl(address).catch(() => undefined);
  if (editor.isDestroyed) return;
  const { doc, tr } = editor.state;
  doc.descendants(({ attrs, nodeSize }, position) => {
    if (attrs.src !== address) return;
    const start = tr.mapping.map(position);
    if (dataUrl) tr.setNodeAttribute(start, "src", dataUrl);
    else tr.delete(start, start + nodeSize);
  });
  // Undo must remove the image, not restore its temporary address.
  editor.view.dispatch(tr.setMeta("addToHistory", false));
}
