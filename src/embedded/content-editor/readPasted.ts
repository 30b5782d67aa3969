import { keepReadable } from "./keepReadable.ts";
import { gatherPoints, writeSigns } from "./officeSigns.ts";

/** Where a picture lies that others can see, too, or that this page can take over. */
const OPEN_ADDRESSES = ["http:", "https:", "data:", `blob:${window.origin}/`];
/** Chats draw them as pictures, some by styles that don't come along. */
const EMOJI = /^[\p{Extended_Pictographic}\p{Regional_Indicator}]\P{L}*$/u;

/**
 * What comes from other programs. These draw the lines of a table with styles, which are lost on the way,
 * and name pictures by files on the computer of whoever writes. Pages may name them by what they alone can
 * read. Others would see but the addresses.
 */
export function readPasted(markup: string): string {
  const isOwn = markup.includes("data-pm-slice");
  if (isOwn) return markup;
  // Word processors end a line of their markup there. The last break would count as one between others.
  const joined = markup.replace(/(<br[^>]*>)[\r\n]+/gi, "$1");
  const { body } = new DOMParser().parseFromString(joined, "text/html");
  for (const picture of body.querySelectorAll("img")) {
    if (EMOJI.test(picture.alt)) picture.replaceWith(picture.alt);
    else if (!OPEN_ADDRESSES.some((start) => picture.src.startsWith(start))) picture.remove();
  }
  for (const table of body.querySelectorAll("table")) drawLines(table);
  // Between blocks it is an empty line, which two breaks would make of it.
  for (const line of body.querySelectorAll("br:not(.Apple-interchange-newline)")) {
    const before = line.previousSibling;
    if (before instanceof Element && before.matches("p, ul, ol, table, h1, h2, h3"))
      line.replaceWith(body.ownerDocument.createElement("p"));
  }
  gatherPoints(body);
  writeSigns(body);
  // So mail programs colour words. The editor knows but styles.
  for (const font of body.querySelectorAll<HTMLFontElement>("font[color]")) {
    const words = body.ownerDocument.createElement("span");
    words.style.color = font.color;
    words.append(...font.childNodes);
    font.replaceWith(words);
  }
  keepReadable(body);
  return body.innerHTML;
}

function drawLines(table: HTMLTableElement): void {
  table.setAttribute("border", "1");
  table.setAttribute("cellspacing", "0");
  table.setAttribute("cellpadding", "4");
  if (!table.caption) return;
  // Behind it, the editor would begin another table, without these lines.
  const title = table.ownerDocument.createElement("p");
  title.append(...table.caption.childNodes);
  table.before(title);
  table.deleteCaption();
}
