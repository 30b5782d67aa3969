/** Elements that browsers know, but not as HTML elements. */
const FOREIGN_ELEMENTS = new Set(["svg", "math"]);

/**
 * Replaces brackets that don't start an element by "&lt;". Users who write rich text by hand mean some
 * brackets literally, such as "<budget" or "<5 %". Mail programs copy "<p.meier@…>" and "<https://…>".
 * Otherwise, this text would be lost, and sometimes everything after it.
 */
export function escapePlainBrackets(markup: string): string {
  const lastEnd = markup.lastIndexOf(">");
  return markup.replace(
    /<\/?([a-z][^\s/<>]*)([^<>]*)/gi,
    (tag, name: string, rest: string, start) => {
      const isTag = start < lastEnd && (isElement(name.toLowerCase()) || /^\s.*=/s.test(rest));
      return isTag ? tag : `&lt;${tag.slice(1)}`;
    },
  );
}

/** Also accepts names that editors have invented, such as "o:p". */
function isElement(name: string): boolean {
  if (FOREIGN_ELEMENTS.has(name) || /^\w+[:-][\w:-]+$/.test(name)) return true;
  return /^\w+$/.test(name) && !(document.createElement(name) instanceof HTMLUnknownElement);
}
