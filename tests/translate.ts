import type { Page } from "playwright";

/**
 * Imitates a browser that translates the page: puts each text into a new element, also texts that appear
 * later.
 */
export function translate(page: Page): Promise<void> {
  return page.evaluate(() => {
    const replace = (text: Node) => {
      const { parentElement: parent, textContent } = text;
      if (!textContent?.trim() || parent?.closest("font, script, style, svg, [translate=no]"))
        return;
      const translated = document.createElement("font");
      translated.textContent = textContent;
      parent?.replaceChild(translated, text);
    };
    const replaceAll = () => {
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
      const found: Node[] = [];
      while (texts.nextNode()) found.push(texts.currentNode);
      for (const text of found) replace(text);
    };
    replaceAll();
    new MutationObserver(replaceAll).observe(document.body, { childList: true, subtree: true });
  });
}
