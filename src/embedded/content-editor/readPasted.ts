import { keepReadable } from "./keepReadable.ts";
import { withoutLastBreaks } from "./lastBreaks.ts";
import { gatherPoints, writeSigns } from "./officeSigns.ts";

/** Where a picture lies that others can see, too, or that this page can take over. */
const OPEN_ADDRESSES = ["http:", "https:", "data:", `blob:${window.origin}/`];
/** Chats draw them as pictures, some by styles that don't come along. */
const EMOJI = /^[\p{Extended_Pictographic}\p{Regional_Indicator}]\P{L}*$/u;
const BLOCKS = "blockquote, div, h1, h2, h3, h4, h5, h6, hr, ol, p, pre, table, ul";
/** What others have in place of paragraphs. In headings and code, the editor knows better. */
const LINES = `div:not(:has(${BLOCKS}), :is(h1, h2, h3, h4, h5, h6, pre) *)`;

/**
 * What comes from other programs. These draw the lines of a table with styles, which are lost on the way,
 * and name pictures by files on the computer of whoever writes. Pages may name them by what they alone can
 * read. Others would see but the addresses.
 */
export function readPasted(markup: string): string {
  const isOwn = markup.includes("data-pm-slice");
  if (isOwn) return markup;
  const { body } = new DOMParser().parseFromString(withoutLastBreaks(markup), "text/html");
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
  joinLines(body);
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

/** Mails and notes have an element for each line, also for an empty one, which ends a paragraph. */
function joinLines(body: HTMLElement): void {
  const { ownerDocument: page } = body;
  let paragraph: Element | undefined;
  for (const line of body.querySelectorAll(LINES)) {
    // Behind the words of a line, nobody sees it.
    if (line.lastChild?.nodeName === "BR") line.lastChild.remove();
    let before = line.previousSibling;
    while (before instanceof Text && before.data.trim() === "") before = before.previousSibling;
    const isEmpty = line.textContent.trim() === "" && !line.querySelector("img");
    if (isEmpty) {
      paragraph = undefined;
      // It still parts the words around it.
      line.replaceChildren();
      continue;
    }
    if (paragraph && paragraph === before) {
      paragraph.append(page.createElement("br"), ...line.childNodes);
    } else {
      paragraph = page.createElement("p");
      paragraph.append(...line.childNodes);
      line.before(paragraph);
    }
    line.remove();
  }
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
