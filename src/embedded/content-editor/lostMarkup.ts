import { isLastBreak } from "./lastBreaks.ts";

/** Elements that stand in a rich text without being written, or that say nothing by themselves. */
const IMPLIED = new Set(["html", "head", "body", "p", "span", "thead", "tbody", "colgroup", "col"]);
/** Two names of one look. */
const SAME: Readonly<Record<string, string>> = { b: "strong", i: "em", del: "s", strike: "s" };

/** What of a markup is missing in another one that was made of it, named for the user. */
export function lostMarkup(before: string, after: string): readonly string[] {
  const kept = countParts(after);
  const lost = [...countParts(before, isLastBreak)].filter(
    ([part, count]) => (kept.get(part) ?? 0) < count,
  );
  return [...new Set(lost.map(([part]) => part.split("=")[0] ?? ""))];
}

function countParts(
  markup: string,
  isUnseen: (element: Element) => boolean = () => false,
): ReadonlyMap<string, number> {
  // Nothing runs or loads in a document that is not shown.
  const page = new DOMParser().parseFromString(markup, "text/html");
  const parts = new Map<string, number>();
  const count = (part: string, most = Number.POSITIVE_INFINITY) =>
    parts.set(part, Math.min((parts.get(part) ?? 0) + 1, most));
  for (const element of page.querySelectorAll("*")) {
    const name = SAME[element.localName] ?? element.localName;
    // Neighbours and layers of one emphasis become one.
    if (!IMPLIED.has(name) && !isUnseen(element))
      count(`<${name}>`, isInline(element) ? 1 : undefined);
    // Words can keep a colour that a line or a link has lost.
    for (const part of describeAttributes(element)) count(`${part}=${name}`, 1);
  }
  for (const part of describeTexts(page)) parts.set(part, 1);
  return parts;
}

/** It stands within a line. */
export function isInline({ localName }: Element): boolean {
  return /^(a|b|code|del|em|i|s|span|strike|strong|sub|sup|u)$/.test(localName);
}

function describeAttributes(element: Element): string[] {
  return [...element.attributes].flatMap(({ name, value }) => {
    if (name !== "style") return `${name}=${value}`;
    const { style } = element as HTMLElement;
    const said = [...style].map((property) => `${property}=${style.getPropertyValue(property)}`);
    // "background: yellow" also sets pictures and their places, to none.
    return said.filter((part) => !part.endsWith("=initial"));
  });
}

/** All words in one, as blanks between elements come and go. Remarks count, too. */
function describeTexts(page: Document): string[] {
  // Their names tell enough.
  for (const unseen of page.querySelectorAll("script, style, title")) unseen.textContent = "";
  const remarks = page.createNodeIterator(page, NodeFilter.SHOW_COMMENT);
  const texts = [`text=${squeeze(page.body.textContent)}`];
  for (let remark = remarks.nextNode(); remark; remark = remarks.nextNode()) {
    texts.push(`<!-- -->=${squeeze(remark.nodeValue)}`);
  }
  return texts;
}

function squeeze(text: string | null): string {
  return (text ?? "").replaceAll(/\s+/g, "");
}
