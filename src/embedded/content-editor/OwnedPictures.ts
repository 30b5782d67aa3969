import { type Editor, Extension } from "@tiptap/core";
import { Fragment, Slice } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { drawPicture } from "./drawPicture.ts";

/**
 * Safari gives what is pasted or dropped an address that means something to this page alone, and only
 * until it is left. Everybody else would miss the picture, so the text gets it whole.
 */
export const OwnedPictures = Extension.create<object, { readonly taken: Set<string> }>({
  name: "ownedPictures",
  addStorage: () => ({ taken: new Set() }),
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handlePaste: (view, { clipboardData }, slice) => takeFiles(view, clipboardData, slice),
        handleDrop: (view, { clientX: left, clientY: top, dataTransfer }, slice) =>
          takeFiles(view, dataTransfer, slice, view.posAtCoords({ left, top })?.pos),
      },
    }),
  ],
  onUpdate({ editor }) {
    const { taken } = this.storage;
    for (const address of listOwned(editor)) {
      if (taken.has(address)) continue;
      taken.add(address);
      // It may come back with a redo.
      void takeWhole(editor, address).then(() => taken.delete(address));
    }
  },
});

/**
 * Who has copied nothing but pictures brings them as files, beside markup that names them at best. Browsers
 * would write them into the text as they are, and a photo takes fifty megabytes there. Any file that is
 * dropped would open in place of the page.
 */
function takeFiles(
  { dispatch, state: { schema, tr } }: EditorView,
  given: DataTransfer | null,
  { content }: Slice,
  place?: number,
): boolean {
  const files = [...(given?.files ?? [])];
  // From a folder on a Mac, the names come as a text, too.
  const names = files.map(({ name }) => name).join("");
  const isEmpty = ["", names].includes(content.textBetween(0, content.size, "", "x").trim());
  if (!isEmpty || files.length === 0) return false;
  const pictures = files
    .filter(({ type }) => type.startsWith("image/"))
    .flatMap((file) => schema.nodes.image?.create({ src: URL.createObjectURL(file) }) ?? []);
  if (pictures.length === 0) return place !== undefined;
  const taken = new Slice(Fragment.from(pictures), 0, 0);
  if (place === undefined) tr.replaceSelection(taken);
  else tr.replace(place, place, taken);
  dispatch(tr.scrollIntoView());
  return true;
}

function listOwned({ state }: Editor): ReadonlySet<string> {
  const found = new Set<string>();
  state.doc.descendants(({ attrs: { src } }) => {
    if (typeof src === "string" && src.startsWith("blob:")) found.add(src);
  });
  return found;
}

/** A photo that this browser can't draw, as those of some phones, is taken out: others would miss it, too. */
async function takeWhole(editor: Editor, address: string): Promise<void> {
  const whole = await drawPicture(address).catch(() => undefined);
  if (editor.isDestroyed) return;
  const { doc, tr } = editor.state;
  doc.descendants(({ attrs, nodeSize }, place) => {
    if (attrs.src !== address) return;
    const start = tr.mapping.map(place);
    if (whole) tr.setNodeAttribute(start, "src", whole);
    else tr.delete(start, start + nodeSize);
  });
  // Undo takes the picture away, and not back to where it came from.
  editor.view.dispatch(tr.setMeta("addToHistory", false));
}
