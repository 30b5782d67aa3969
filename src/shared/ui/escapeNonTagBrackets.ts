/** Known elements that aren't HTML elements. */
const FOREIGN_ELEMENTS = new Set(["svg", "math"]);

/**
 * Escapes each "<" that doesn't start an element, such as in "<budget", "<5 %" or "<p.meier@…>". Otherwise,
 * the browser would leave out this text, and sometimes everything after it.
 */
export function escapeNonTagBrackets(markup: string): string {
  const lastEnd = markup.lastIndexOf(">");
  return markup.replace(
    /<\/?([a-z][^\s/<>]*)([^<>]*)/gi,
    (tag, name: string, rest: string, start) => {
      const isTag = start < lastEnd && (isElementName(name.toLowerCase()) || /^\s.*=/s.test(rest));
      return isTag ? tag : `&lt;${tag.slice(1)}`;
    },
  );
}

/**
 * Whether HTML has an element with this name. Also accepts names that editors have invented, such as "o:p".
 */
function isElementName(name: string): boolean {
  if (FOREIGN_ELEMENTS.has(name) || /^\w+[:-][\w:-]+$/.test(name)) return true;
  return /^\w+$/.test(name) && !(document.createElement(name) instanceof HTMLUnknownElement);
}
