import type { Fragment, Node, Slice } from "@tiptap/pm/model";

/**
 * The text between the parts of a block, by the type of the block. In all other blocks, this is an empty
 * line.
 */
const SEPARATORS: { readonly [block: string]: string } = {
  bulletList: "\n",
  orderedList: "\n",
  listItem: "\n",
  table: "\n",
  tableRow: "\t",
};

/**
 * Converts copied content to plain text, for example for a chat. By default, the editor would leave five
 * empty lines between two list items.
 */
export function sliceToPlainText({ content }: Slice): string {
  // Selected table cells are copied as rows, without their table.
  const areRows = content.firstChild?.type.name === "tableRow";
  return joinParts(content, areRows ? "\n" : "\n\n");
}

function joinParts(parts: Fragment, between: string): string {
  return parts.content.map(nodeToPlainText).join(between);
}

function nodeToPlainText(node: Node): string {
  if (node.type.name === "hardBreak") return "\n";
  return (
    node.text ??
    joinParts(node.content, node.inlineContent ? "" : (SEPARATORS[node.type.name] ?? "\n\n"))
  );
}
