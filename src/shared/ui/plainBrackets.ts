/** Elements of their own kind, which a page does not count among its own. */
const FOREIGN_ELEMENTS = new Set(["svg", "math"]);

/**
 * People who write a rich text by hand mean some brackets as they stand: "<budget", "<5 %", or around what a
 * mail program copies: "<p.meier@…>", "<https://…>". What begins no element becomes text here, or it would be
 * lost, and at times all behind it.
 */
export function keepPlainBrackets(markup: string): string {
  const lastEnd = markup.lastIndexOf(">");
  return markup.replace(
    /<\/?([a-z][^\s/<>]*)([^<>]*)/gi,
    (tag, name: string, rest: string, start) => {
      const isTag = start < lastEnd && (isElement(name.toLowerCase()) || /^\s.*=/s.test(rest));
      return isTag ? tag : `&lt;${tag.slice(1)}`;
    },
  );
}

/** Editors also write elements with names of their own, such as "o:p". */
function isElement(name: string): boolean {
  if (FOREIGN_ELEMENTS.has(name) || /^\w+[:-][\w:-]+$/.test(name)) return true;
  return /^\w+$/.test(name) && !(document.createElement(name) instanceof HTMLUnknownElement);
}
