/**
 * The characters that these letters show in the font Wingdings, which phones lack. Office programs insert
 * them, for example when a user types "-->" or ":)".
 */
const WINGDINGS: Readonly<Record<string, string>> = {
  à: "→",
  ß: "←",
  è: "⇒",
  ç: "⇐",
  ó: "⇔",
  J: "☺",
  K: "😐",
  L: "☹",
  ü: "✓",
  û: "✗",
};

/**
 * Converts bullet lists from word processors into real lists. They are pasted as paragraphs that start with a
 * bullet in a special font. Phones lack that font, and would show a tick as "ü". Numbered paragraphs are not
 * converted: their numbers are readable, and other texts may refer to them.
 */
export function convertOfficeLists(body: HTMLElement): void {
  const { ownerDocument: page } = body;
  const levels = new Map<Element, number>();
  for (const line of body.querySelectorAll('p[style*="mso-list:"]')) {
    const bullet = line.querySelector('[style*="mso-list:Ignore"]');
    if (!bullet || !/^\D$/u.test(bullet.textContent.trim())) continue;
    bullet.remove();
    const previous = line.previousElementSibling;
    let list = previous?.localName === "ul" ? previous : page.createElement("ul");
    if (list !== previous) line.before(list);
    const level = Number(/level(\d)/.exec(line.getAttribute("style") ?? "")?.[1] ?? 1);
    // Find or create the list for this level. Even the first item may be indented, for example after a
    // numbered paragraph.
    let last = list.lastElementChild;
    while (last && (levels.get(last) ?? 1) < level) {
      const inner: Element = last.querySelector(":scope > ul") ?? page.createElement("ul");
      last.append(inner);
      list = inner;
      last = list.lastElementChild;
    }
    const item = page.createElement("li");
    levels.set(item, level);
    item.append(...line.childNodes);
    list.append(item);
    line.remove();
  }
}

/**
 * Replaces letters in the font Wingdings with the characters that they show. Call `convertOfficeLists` first,
 * because bullets use this font, too.
 */
export function replaceWingdings(body: HTMLElement): void {
  for (const letter of body.querySelectorAll<HTMLElement>('span[style*="Wingdings"]')) {
    const character = WINGDINGS[letter.textContent.trim()];
    if (character && letter.style.fontFamily.includes("Wingdings")) letter.replaceWith(character);
  }
}
