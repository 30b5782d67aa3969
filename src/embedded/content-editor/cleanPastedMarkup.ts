import { convertOfficeLists, replaceWingdings } from "./officeMarkup.ts";
import { removeUnreadableColors } from "./removeUnreadableColors.ts";

/** Images with other addresses are removed from pasted markup, because other users couldn't load them. */
const ALLOWED_IMAGE_PREFIXES = ["http:", "https:", "data:", `blob:${window.origin}/`];
/** Chat programs copy emojis as images. This matches their alternative text, which is the emoji itself. */
const EMOJI = /^[\p{Extended_Pictographic}\p{Regional_Indicator}]\P{L}*$/u;

/**
 * Prepares markup from other programs for the editor. It adds borders to tables, because the original ones
 * are lost. It removes images with addresses that only the user's computer or another page can load.
 */
export function cleanPastedMarkup(markup: string): string {
  const isOwn = markup.includes("data-pm-slice");
  if (isOwn) return markup;
  // Word processors put a line end after `<br>` in their markup. Remove it, so that the editor recognises the
  // last `<br>` of a paragraph.
  const joined = markup.replace(/(<br[^>]*>)[\r\n]+/gi, "$1");
  const { body } = new DOMParser().parseFromString(joined, "text/html");
  for (const image of body.querySelectorAll("img")) {
    if (EMOJI.test(image.alt)) image.replaceWith(image.alt);
    else if (!ALLOWED_IMAGE_PREFIXES.some((start) => image.src.startsWith(start))) image.remove();
  }
  for (const table of body.querySelectorAll("table")) addTableBorders(table);
  // A `<br>` after a block means one empty line, but the editor would show two. Replace it with an empty
  // paragraph.
  for (const line of body.querySelectorAll("br:not(.Apple-interchange-newline)")) {
    const previousNode = line.previousSibling;
    if (previousNode instanceof Element && previousNode.matches("p, ul, ol, table, h1, h2, h3"))
      line.replaceWith(body.ownerDocument.createElement("p"));
  }
  convertOfficeLists(body);
  replaceWingdings(body);
  // Mail programs colour words with `<font>`, but the editor only supports styles.
  for (const font of body.querySelectorAll<HTMLFontElement>("font[color]")) {
    const span = body.ownerDocument.createElement("span");
    span.style.color = font.color;
    span.append(...font.childNodes);
    font.replaceWith(span);
  }
  removeUnreadableColors(body);
  return body.innerHTML;
}

function addTableBorders(table: HTMLTableElement): void {
  table.setAttribute("border", "1");
  table.setAttribute("cellspacing", "0");
  table.setAttribute("cellpadding", "4");
  if (!table.caption) return;
  // Move the caption above the table. Otherwise, the editor would start a second table after it, without
  // borders.
  const title = table.ownerDocument.createElement("p");
  title.append(...table.caption.childNodes);
  table.before(title);
  table.deleteCaption();
}
