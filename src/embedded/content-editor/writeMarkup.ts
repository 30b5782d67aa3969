import { addLastBreaks } from "./lastBreaks.ts";
import { isInline } from "./lostMarkup.ts";

/**
 * The markup of a rich text without what its editor needs for itself: paragraphs in all lines of
 * lists and cells of tables, which would stand further apart than before, and widths of nobody's
 * choice.
 */
export function writeMarkup(fromEditor: string): string {
  const { body } = new DOMParser().parseFromString(fromEditor, "text/html");
  for (const paragraph of body.querySelectorAll(":is(li, td, th) > p:first-child")) {
    const isAlone =
      !paragraph.nextElementSibling?.matches("p") && paragraph.attributes.length === 0;
    if (isAlone) paragraph.replaceWith(...paragraph.childNodes);
  }
  addLastBreaks(body);
  keepBlanks(body);
  for (const name of ["colspan", "rowspan"]) {
    for (const cell of body.querySelectorAll(`[${name}="1"]`)) cell.removeAttribute(name);
  }
  for (const table of body.querySelectorAll("table")) {
    const columns = table.querySelector("colgroup");
    if (columns?.querySelector('[style^="width"]')) continue;
    columns?.remove();
    table.removeAttribute("style");
  }
  return body.innerHTML;
}

/** Pages show one of several blanks, and none where a line begins, and an editor shows them all. */
function keepBlanks(body: HTMLElement): void {
  const nodes = body.ownerDocument.createNodeIterator(body);
  let isAfterBlank = true;
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
    if (node instanceof Element) {
      isAfterBlank = node.localName !== "img" && (isAfterBlank || !isInline(node));
    } else if (node instanceof Text && !node.parentElement?.closest("pre")) {
      const text: string = isAfterBlank ? node.data.replace(/^ /, "\u00a0") : node.data;
      isAfterBlank = text.endsWith(" ");
      node.data = text.replace(/ (?= )/g, "\u00a0");
    }
  }
}
