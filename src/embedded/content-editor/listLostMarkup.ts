import { isTrailingBreak } from "./trailingBreaks.ts";

/** Elements that can be added or removed without a visible difference. */
const IGNORED_ELEMENTS = new Set([
  "html",
  "head",
  "body",
  "p",
  "span",
  "thead",
  "tbody",
  "colgroup",
  "col",
]);
/** Elements that look the same as another one, such as `<b>` and `<strong>`. */
const ELEMENT_ALIASES: Readonly<Record<string, string>> = {
  b: "strong",
  i: "em",
  del: "s",
  strike: "s",
};

/**
 * Returns the names of all elements, attributes and styles that the editor has lost, for a message to the
 * user. For example, "<div>" or "color".
 */
export function listLostMarkup(before: string, after: string): readonly string[] {
  const remaining = countParts(after);
  const lost = [...countParts(before, isTrailingBreak)].filter(
    ([part, count]) => (remaining.get(part) ?? 0) < count,
  );
  return [...new Set(lost.map(([part]) => part.split("=")[0] ?? ""))];
}

function countParts(
  markup: string,
  isIgnored: (element: Element) => boolean = () => false,
): ReadonlyMap<string, number> {
  // A document that is only parsed doesn't run scripts or load images.
  const page = new DOMParser().parseFromString(markup, "text/html");
  const parts = new Map<string, number>();
  const count = (part: string, maximum = Number.POSITIVE_INFINITY) =>
    parts.set(part, Math.min((parts.get(part) ?? 0) + 1, maximum));
  for (const element of page.querySelectorAll("*")) {
    const name = ELEMENT_ALIASES[element.localName] ?? element.localName;
    // The editor merges adjacent and nested elements such as `<b>`, so count them only once.
    if (!IGNORED_ELEMENTS.has(name) && !isIgnored(element))
      count(`<${name}>`, isInlineElement(element) ? 1 : undefined);
    // Count attributes separately for each element name. Otherwise, a colour that a heading has lost would
    // not be noticed if another element keeps it.
    for (const part of describeAttributes(element)) count(`${part}=${name}`, 1);
  }
  for (const part of describeTextAndComments(page)) parts.set(part, 1);
  return parts;
}

/** Whether the element is part of a line, and not a block. */
export function isInlineElement({ localName }: Element): boolean {
  return /^(a|b|code|del|em|i|s|span|strike|strong|sub|sup|u)$/.test(localName);
}

function describeAttributes(element: Element): string[] {
  return [...element.attributes].flatMap(({ name, value }) => {
    if (name !== "style") return `${name}=${value}`;
    const { style } = element as HTMLElement;
    const styles = [...style].map((property) => `${property}=${style.getPropertyValue(property)}`);
    // `background: yellow` also sets the other background properties to `initial`.
    return styles.filter((part) => !part.endsWith("=initial"));
  });
}

/**
 * Returns the whole text, and each comment. All spaces are removed, because the editor adds and removes them
 * between elements.
 */
function describeTextAndComments(page: Document): string[] {
  // Scripts and styles are reported by the names of their elements, so their content doesn't matter.
  for (const element of page.querySelectorAll("script, style, title")) element.textContent = "";
  const comments = page.createNodeIterator(page, NodeFilter.SHOW_COMMENT);
  const texts = [`text=${removeWhitespace(page.body.textContent)}`];
  for (let comment = comments.nextNode(); comment; comment = comments.nextNode()) {
    texts.push(`<!-- -->=${removeWhitespace(comment.nodeValue)}`);
  }
  return texts;
}

function removeWhitespace(text: string | null): string {
  return (text ?? "").replaceAll(/\s+/g, "");
}
