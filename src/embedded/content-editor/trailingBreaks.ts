const BLOCK_SELECTOR = ":is(p, h1, h2, h3, li, td, th)";

/**
 * Whether this is a line break at the end of a block. Browsers don't show it, but it gives an empty block its
 * height.
 */
export function isTrailingBreak(node: Node | null): boolean {
  return (
    node?.nodeName === "BR" && !node.nextSibling && !!node.parentElement?.matches(BLOCK_SELECTOR)
  );
}

/** Removes line breaks at the end of blocks. The editor would show an extra line for each. */
export function removeTrailingBreaks(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, "text/html");
  for (const line of [...body.querySelectorAll("br")].filter(isTrailingBreak)) line.remove();
  return body.innerHTML;
}

/**
 * Adds a line break to each block that is empty or ends with a line break. Otherwise, browsers wouldn't show
 * the empty lines that the editor shows.
 */
export function addTrailingBreaks(body: HTMLElement): void {
  for (const block of body.querySelectorAll(BLOCK_SELECTOR)) {
    if (!block.lastChild || isTrailingBreak(block.lastChild)) {
      block.append(body.ownerDocument.createElement("br"));
    }
  }
}
