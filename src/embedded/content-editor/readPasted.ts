import { withoutLastBreaks } from "./lastBreaks.ts";

/**
 * What comes from other programs. These draw the lines of a table with styles, which are lost on the way.
 */
export function readPasted(markup: string): string {
  const isOwn = markup.includes("data-pm-slice");
  if (isOwn) return markup;
  const { body } = new DOMParser().parseFromString(withoutLastBreaks(markup), "text/html");
  for (const table of body.querySelectorAll("table")) {
    table.setAttribute("border", "1");
    table.setAttribute("cellspacing", "0");
    table.setAttribute("cellpadding", "4");
  }
  return body.innerHTML;
}
