/** The text is a page, as hosts and proxies give it in place of what was asked for. */
export function isPage(text: string): boolean {
  return text.trimStart().startsWith("<");
}
