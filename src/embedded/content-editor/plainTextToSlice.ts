import { Fragment, type ResolvedPos, Slice } from "@tiptap/pm/model";

/**
 * Converts pasted plain text. Only an empty line starts a new paragraph. By default, the editor would make a
 * paragraph of each line, and leave out empty ones.
 */
export function plainTextToSlice(text: string, position: ResolvedPos): Slice {
  const { schema } = position.doc.type;
  const paragraphs = text
    .replace(/\r\n?/g, "\n")
    .replace(/\n+$/, "")
    .split(/\n{2,}/);
  const nodes = paragraphs.map((paragraph) => {
    const lines = paragraph
      .split("\n")
      .map((line) => (line ? [schema.text(line, position.marks())] : []));
    const content = lines.flatMap((line, index) =>
      index === 0 ? line : [schema.node("hardBreak"), ...line],
    );
    return schema.node("paragraph", null, content);
  });
  return Slice.maxOpen(Fragment.from(nodes));
}
