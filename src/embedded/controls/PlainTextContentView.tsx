import { useMemo } from "react";
import "./plain-text.css";

const BLOCKS = "p, div, ul, ol, li, h1, h2, h3, h4, h5, h6, table, tr, blockquote, pre";
/** Marks the start and the end of a block. Parsed markup never contains this character. */
const EDGE = "\0";

/** Shows only the text of markup. Its scripts don't run, and its images are not loaded. */
export function PlainTextContentView({ content = "" }: { content?: string | undefined }) {
  const text = useMemo(() => toPlainText(content), [content]);
  return <div className="plain-text-content">{text}</div>;
}

function toPlainText(markup: string): string {
  // A document that is only parsed doesn't run scripts or load images.
  const document = new DOMParser().parseFromString(markup, "text/html");
  const { body } = document;
  for (const element of body.querySelectorAll("script, style")) element.remove();
  joinSourceLines(document);
  for (const element of body.querySelectorAll("br")) element.replaceWith("\n");
  for (const element of body.querySelectorAll(":is(td, th) + :is(td, th)")) element.before("\t");
  for (const element of body.querySelectorAll(BLOCKS)) {
    element.before(EDGE);
    element.append(EDGE);
  }
  // Nested blocks start only one new line, and a `<br>` at the end of a block adds none.
  return body.textContent.replace(/ *\n?\0[ \0]*/g, "\n").trim();
}

/** Replaces line breaks in the source with spaces, as browsers do. */
function joinSourceLines(document: Document): void {
  const texts = document.createNodeIterator(document.body, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    if (!node.parentElement?.closest("pre")) {
      node.nodeValue = (node.nodeValue ?? "").replace(/[ \t\r\n]+/g, " ");
    }
  }
}
