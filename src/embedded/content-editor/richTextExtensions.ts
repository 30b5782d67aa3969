import { Extension, Mark } from "@tiptap/core";
import { Image } from "@tiptap/extension-image";
import { TableKit } from "@tiptap/extension-table";
import { TextStyleKit } from "@tiptap/extension-text-style";
import { Plugin } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import StarterKit from "@tiptap/starter-kit";
import { OwnedPictures } from "./OwnedPictures.ts";
import { WholeQuotes } from "./WholeQuotes.ts";

/** The lines of a table, as its markup has them. */
const TableLines = Extension.create({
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

/** Lines that stand in the middle or at the right, and pictures beside them, as they came. */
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

/** Text above or below its line, without which 10⁶ would be 106. What is written behind it is on the line. */
const besideLine = (tag: "sub" | "sup", place: "sub" | "super") =>
  Mark.create({
    name: tag,
    inclusive: false,
    parseHTML: () => [{ tag }, { style: `vertical-align=${place}` }],
    renderHTML: () => [tag, 0],
  });

/** Shows which words are selected also while a tool for them has the focus. */
const SelectedWords = Extension.create({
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

/** Has pictures keep the form that was written for them where they have less room: a line may be one dot. */
const WrittenForms = Extension.create({
  name: "writtenForms",
  addProseMirrorPlugins() {
    const decorations: NonNullable<Plugin["props"]["decorations"]> = ({ doc }) => {
      const forms: Decoration[] = [];
      doc.descendants(({ attrs: { width, height }, nodeSize, type }, at) => {
        if (type.name !== "image" || !(width > 0 && height > 0)) return;
        const style = `block-size: auto; aspect-ratio: ${width} / ${height}`;
        forms.push(Decoration.node(at, at + nodeSize, { style }));
      });
      return DecorationSet.create(doc, forms);
    };
    return [new Plugin({ props: { decorations } })];
  },
});

/** What the rich text can hold. All other markup is lost with the first change. */
export const richTextExtensions = [
  // Of its own accord, it would add a paragraph after a table.
  StarterKit.configure({ trailingNode: false, link: { openOnClick: false } }),
  WholeQuotes,
  TextStyleKit,
  Image.configure({ inline: true, allowBase64: true }),
  OwnedPictures,
  WrittenForms,
  TableKit,
  TableLines,
  Alignment,
  besideLine("sub", "sub"),
  besideLine("sup", "super"),
  SelectedWords,
];

/** Lets nothing be changed until the user has agreed, and asks for that at the first attempt. */
export function guardChanges(isAllowed: () => boolean, ask: () => void): Extension {
  const filterTransaction: NonNullable<Plugin["spec"]["filterTransaction"]> = (transaction) => {
    if (!transaction.docChanged || isAllowed()) return true;
    // Those that follow another one are no act of the user.
    if (!transaction.getMeta("appendedTransaction")) ask();
    return false;
  };
  return Extension.create({
    name: "guardChanges",
    addProseMirrorPlugins: () => [new Plugin({ filterTransaction })],
  });
}
