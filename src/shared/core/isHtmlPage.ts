/**
 * True for an HTML page, which hosts and proxies send instead of the requested data. XML doesn't count,
 * because some servers use it to confirm a request.
 */
export function isHtmlPage(text: string): boolean {
  const isXml = /^\s*<(\?xml|\w+ xmlns=)/i.test(text) && !/<html/i.test(text);
  return !isXml && text.trimStart().startsWith("<");
}
