/** Elements of their own kind, which a page does not count among its own. */
const FOREIGN_ELEMENTS = new Set(["svg", "math"]);

/**
 * People who write a rich text by hand mean some brackets as they stand: "<budget", "<5 %". What
 * begins no element becomes text here, or all behind it would be lost.
 */
export function keepPlainBrackets(markup: string): string {
  const lastEnd = markup.lastIndexOf(">");
  return markup.replace(
    /<\/?([a-z][\w:-]*)([^<>]*)/gi,
    (tag, name: string, rest: string, start) => {
      const isTag = start < lastEnd && (isElement(name.toLowerCase()) || rest.includes("="));
      return isTag ? tag : `&lt;${tag.slice(1)}`;
    },
  );
}

/** Editors also write elements with names of their own, such as "o:p". */
function isElement(name: string): boolean {
  if (FOREIGN_ELEMENTS.has(name) || /[:-]/.test(name)) return true;
  return !(document.createElement(name) instanceof HTMLUnknownElement);
}
