import { isInlineElement } from "./listLostMarkup.ts";
import { addTrailingBreaks } from "./trailingBreaks.ts";

/**
 * Removes from the editor's markup what only the editor needs: paragraphs in list items and table cells,
 * which would add space, and column widths that the user has not set.
 */
export function toSavedMarkup(editorMarkup: string): string {
  const { body } = new DOMParser().parseFromString(editorMarkup, "text/html");
  for (const paragraph of body.querySelectorAll(":is(li, td, th) > p:first-child")) {
    const isAlone =
      !paragraph.nextElementSibling?.matches("p") && paragraph.attributes.length === 0;
    if (isAlone) paragraph.replaceWith(...paragraph.childNodes);
  }
  addTrailingBreaks(body);
  preserveVisibleSpaces(body);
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

/**
 * Makes spaces non-breaking where browsers would hide them: at the start of a line, and after another space.
 */
function preserveVisibleSpaces(body: HTMLElement): void {
  const nodes = body.ownerDocument.createNodeIterator(body);
  let isAfterSpace = true;
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
    if (node instanceof Element) {
      isAfterSpace = node.localName !== "img" && (isAfterSpace || !isInlineElement(node));
    } else if (node instanceof Text && !node.parentElement?.closest("pre")) {
      const text: string = isAfterSpace ? node.data.replace(/^ /, "\u00a0") : node.data;
      isAfterSpace = text.endsWith(" ");
      node.data = text.replace(/ (?= )/g, "\u00a0");
    }
  }
}
