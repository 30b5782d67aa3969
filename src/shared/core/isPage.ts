/**
 * The text is a page, as hosts and proxies give it in place of what was asked for. Where a server has only to
 * agree, it may do so in XML.
 */
export function isPage(text: string): boolean {
  const isXml = /^\s*<(\?xml|\w+ xmlns=)/i.test(text) && !/<html/i.test(text);
  return !isXml && text.trimStart().startsWith("<");
}
