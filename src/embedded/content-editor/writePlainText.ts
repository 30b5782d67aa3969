import type { Fragment, Node, Slice } from "@tiptap/pm/model";

/** What parts their lines and cells. Between other blocks is an empty line. */
const BETWEEN: { readonly [block: string]: string } = {
  bulletList: "\n",
  orderedList: "\n",
  listItem: "\n",
  table: "\n",
  tableRow: "\t",
};

/** What is copied, for chats and fields. By itself, the editor would leave five empty lines between two points. */
export function writePlainText({ content }: Slice): string {
  // Cells that are marked come without their table.
  const areRows = content.firstChild?.type.name === "tableRow";
  return join(content, areRows ? "\n" : "\n\n");
}

function join(parts: Fragment, between: string): string {
  return parts.content.map(write).join(between);
}

function write(node: Node): string {
  if (node.type.name === "hardBreak") return "\n";
  return (
    node.text ?? join(node.content, node.inlineContent ? "" : (BETWEEN[node.type.name] ?? "\n\n"))
  );
}
