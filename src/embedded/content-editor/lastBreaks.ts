const BLOCKS = ":is(p, h1, h2, h3, li, td, th)";

/**
 * Pages don't show a break at the end of a block, though it gives an empty one its height. An editor
 * shows each break that it knows of, and empty blocks too.
 */
export function isLastBreak(node: Node | null): boolean {
  return node?.nodeName === "BR" && !node.nextSibling && !!node.parentElement?.matches(BLOCKS);
}

/** For an editor, which would show a line too many. */
export function withoutLastBreaks(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, "text/html");
  for (const line of [...body.querySelectorAll("br")].filter(isLastBreak)) line.remove();
  return body.innerHTML;
}

/** For a page, which would leave out the empty lines of an editor. */
export function addLastBreaks(body: HTMLElement): void {
  for (const block of body.querySelectorAll(BLOCKS)) {
    if (!block.lastChild || isLastBreak(block.lastChild)) {
      block.append(body.ownerDocument.createElement("br"));
    }
  }
}
