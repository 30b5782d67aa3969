import { contrastOf } from "../../shared/charts/colors.ts";
import { withoutLastBreaks } from "./lastBreaks.ts";

/** Where a picture lies that others can see, too, or that this page can take over. */
const OPEN_ADDRESSES = ["http:", "https:", "data:", `blob:${window.origin}/`];
/** Chats draw them as pictures, some by styles that don't come along. */
const EMOJI = /^[\p{Extended_Pictographic}\p{Regional_Indicator}]\P{L}*$/u;

/** What office programs make of "-->" or ":)", by its letter in a font that phones lack. */
const SIGNS: Readonly<Record<string, string>> = {
  à: "→",
  ß: "←",
  è: "⇒",
  ç: "⇐",
  ó: "⇔",
  J: "☺",
  K: "😐",
  L: "☹",
  ü: "✓",
  û: "✗",
};

/** With less, nobody finds the words. A yellowish green, as in traffic lights, has more. */
const LEAST_CONTRAST = 1.5;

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
  gatherPoints(body);
  for (const letter of body.querySelectorAll<HTMLElement>('span[style*="Wingdings"]')) {
    const sign = SIGNS[letter.textContent.trim()];
    if (sign && letter.style.fontFamily.includes("Wingdings")) letter.replaceWith(sign);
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

/**
 * Word processors write the points of a list as lines with a sign before them. Its font is missing on phones,
 * where a tick would be an "ü". Numbers can be read anywhere, and others may name them: they stay as they are.
 */
function gatherPoints(body: HTMLElement): void {
  const { ownerDocument: page } = body;
  for (const line of body.querySelectorAll('p[style*="mso-list:"]')) {
    const sign = line.querySelector('[style*="mso-list:Ignore"]');
    if (!sign || !/^\D$/u.test(sign.textContent.trim())) continue;
    sign.remove();
    const before = line.previousElementSibling;
    let list = before?.localName === "ul" ? before : page.createElement("ul");
    if (list !== before) line.before(list);
    const level = Number(/level(\d)/.exec(line.getAttribute("style") ?? "")?.[1] ?? 1);
    for (let depth = 1; depth < level && list.lastElementChild; depth += 1) {
      const point: Element = list.lastElementChild;
      const inner = point.querySelector(":scope > ul") ?? page.createElement("ul");
      point.append(inner);
      list = inner;
    }
    const point = page.createElement("li");
    point.append(...line.childNodes);
    list.append(point);
    line.remove();
  }
}

/** Of dark pages and cells, only the words come along, and what lies behind single ones. */
function keepReadable(body: HTMLElement): void {
  const context = document.createElement("canvas").getContext("2d", { willReadFrequently: true });
  if (!context) return;
  const paint = (color: string) => {
    context.fillStyle = color;
    context.fillRect(0, 0, 1, 1);
    const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data;
    return { red, green, blue };
  };
  const coloured = 'span:is([style*="color"], [style*="background"])';
  for (const words of body.querySelectorAll<HTMLElement>(coloured)) {
    const paper = paint("white");
    const behind = paint(findStyle(words, "backgroundColor") || "white");
    const letters = paint(findStyle(words, "color") || "black");
    // To the outermost words, browsers write the look of the whole page, with this among it.
    const isOfPage = Boolean(words.style.orphans);
    const isDarkPage = isOfPage && contrastOf(paper, behind) >= LEAST_CONTRAST;
    const isReadable = !isDarkPage && contrastOf(letters, behind) >= LEAST_CONTRAST;
    if (!isReadable) words.style.color = "";
    if (!isReadable || isOfPage) words.style.backgroundColor = "";
    // The words between them would stand out.
    if (isOfPage) Object.assign(words.style, { fontFamily: "", fontSize: "" });
  }
}

function findStyle(words: HTMLElement, name: "color" | "backgroundColor"): string {
  const around = words.parentElement?.closest("span");
  return words.style[name] || (around ? findStyle(around, name) : "");
}
