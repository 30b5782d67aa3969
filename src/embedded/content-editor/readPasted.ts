import { withoutLastBreaks } from "./lastBreaks.ts";

/** Where a picture lies that others can see, too, or that this page can take over. */
const OPEN_ADDRESSES = ["http:", "https:", "data:", `blob:${window.origin}/`];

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
    if (!OPEN_ADDRESSES.some((start) => picture.src.startsWith(start))) picture.remove();
  }
  for (const table of body.querySelectorAll("table")) {
    table.setAttribute("border", "1");
    table.setAttribute("cellspacing", "0");
    table.setAttribute("cellpadding", "4");
  }
  return body.innerHTML;
}
