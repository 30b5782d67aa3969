import { Fragment, type ResolvedPos, Slice } from "@tiptap/pm/model";

/**
 * An empty line ends a paragraph. By itself, the editor would make one of each line, and leave out those that
 * are empty.
 */
export function readPlainText(text: string, place: ResolvedPos): Slice {
  const { schema } = place.doc.type;
  const paragraphs = text
    .replace(/\r\n?/g, "\n")
    .replace(/\n+$/, "")
    .split(/\n{2,}/);
  const written = paragraphs.map((paragraph) => {
    const lines = paragraph
      .split("\n")
      .map((line) => (line ? [schema.text(line, place.marks())] : []));
    const content = lines.flatMap((line, index) =>
      index === 0 ? line : [schema.node("hardBreak"), ...line],
    );
    return schema.node("paragraph", null, content);
  });
  return Slice.maxOpen(Fragment.from(written));
}
