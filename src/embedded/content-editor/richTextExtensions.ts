import { Extension, Mark } from "@tiptap/core";
import { Image } from "@tiptap/extension-image";
import { TableKit } from "@tiptap/extension-table";
import { TextStyleKit } from "@tiptap/extension-text-style";
import { Plugin } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import StarterKit from "@tiptap/starter-kit";
import { BlobImages } from "./BlobImages.ts";
import { BlockquoteToggle } from "./BlockquoteToggle.ts";

/** Keeps the attributes for the borders of tables. */
const TableBorders = Extension.create({
  name: "tableLines",
  addGlobalAttributes: () => [
    {
      types: ["table"],
      attributes: {
        border: { default: null },
        cellspacing: { default: null },
        cellpadding: { default: null },
      },
    },
  ],
});

/** Keeps the alignment of paragraphs, headings, table cells and images. */
const Alignment = Extension.create({
  name: "alignment",
  addGlobalAttributes: () => [
    { types: ["image"], attributes: { align: { default: null } } },
    {
      types: ["paragraph", "heading", "tableCell", "tableHeader"],
      attributes: {
        textAlign: {
          default: null,
          parseHTML: ({ style }) => style.textAlign || null,
          renderHTML: ({ textAlign }) => textAlign && { style: `text-align: ${textAlign}` },
        },
      },
    },
  ],
});

/**
 * Keeps superscript and subscript, because 10⁶ would otherwise become 106. Text that the user types after it
 * is normal.
 */
const createSubOrSuperscript = (tag: "sub" | "sup", verticalAlign: "sub" | "super") =>
  Mark.create({
    name: tag,
    inclusive: false,
    parseHTML: () => [{ tag }, { style: `vertical-align=${verticalAlign}` }],
    renderHTML: () => [tag, 0],
  });

/** Highlights the selected words while another control, such as the link field, has the focus. */
const SelectionHighlight = Extension.create({
  name: "selectedWords",
  addProseMirrorPlugins() {
    const { editor } = this;
    const decorations: NonNullable<Plugin["props"]["decorations"]> = ({ doc, selection }) => {
      if (editor.isFocused || !editor.isEditable) return null;
      const { from, to } = selection;
      return DecorationSet.create(doc, [Decoration.inline(from, to, { class: "selected-words" })]);
    };
    return [new Plugin({ props: { decorations } })];
  },
});

/**
 * When an image has to shrink, it keeps the aspect ratio from the markup. The ratio of the file may be
 * different: for example, a line can be a single stretched pixel.
 */
const ImageAspectRatios = Extension.create({
  name: "writtenForms",
  addProseMirrorPlugins() {
    const decorations: NonNullable<Plugin["props"]["decorations"]> = ({ doc }) => {
      const aspectRatios: Decoration[] = [];
      doc.descendants(({ attrs: { width, height }, nodeSize, type }, at) => {
        if (type.name !== "image" || !(width > 0 && height > 0)) return;
        const style = `block-size: auto; aspect-ratio: ${width} / ${height}`;
        aspectRatios.push(Decoration.node(at, at + nodeSize, { style }));
      });
      return DecorationSet.create(doc, aspectRatios);
    };
    return [new Plugin({ props: { decorations } })];
  },
});

/** Everything that the editor supports. All other markup is lost with the first change. */
export const richTextExtensions = [
  // `trailingNode` would add an empty paragraph after a table.
  StarterKit.configure({ trailingNode: false, link: { openOnClick: false } }),
  BlockquoteToggle,
  TextStyleKit,
  Image.configure({ inline: true, allowBase64: true }),
  BlobImages,
  ImageAspectRatios,
  TableKit,
  TableBorders,
  Alignment,
  createSubOrSuperscript("sub", "sub"),
  createSubOrSuperscript("sup", "super"),
  SelectionHighlight,
];

/**
 * Prevents all changes until `isAllowed` returns true. Calls `ask` when the user tries to change something.
 */
export function createChangeGuard(isAllowed: () => boolean, ask: () => void): Extension {
  const filterTransaction: NonNullable<Plugin["spec"]["filterTransaction"]> = (transaction) => {
    if (!transaction.docChanged || isAllowed()) return true;
    // Appended transactions were made by the editor, not by the user.
    if (!transaction.getMeta("appendedTransaction")) ask();
    return false;
  };
  return Extension.create({
    name: "guardChanges",
    addProseMirrorPlugins: () => [new Plugin({ filterTransaction })],
  });
}
