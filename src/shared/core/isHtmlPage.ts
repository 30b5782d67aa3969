/**
 * Whether an answer is an HTML page, which proxies and web hosts may send instead of the data. XML doesn't
 * count, because some servers confirm requests with it.
 */
export function isHtmlPage(text: string): boolean {
  const isXml = /^\s*<(\?xml|\w+ xmlns=)/i.test(text) && !/<html/i.test(text);
  return !isXml && text.trimStart().startsWith("<");
}
