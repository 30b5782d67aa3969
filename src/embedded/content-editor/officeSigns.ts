/** What office programs make of "-->" or ":)", by its letter in a font that phones lack. */
const SIGNS: Readonly<Record<string, string>> = {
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
 * Word processors write the points of a list as lines with a sign before them. Its font is missing on phones,
 * where a tick would be an "ü". Numbers can be read anywhere, and others may name them: they stay as they are.
 */
export function gatherPoints(body: HTMLElement): void {
  const { ownerDocument: page } = body;
  const levels = new Map<Element, number>();
  for (const line of body.querySelectorAll('p[style*="mso-list:"]')) {
    const sign = line.querySelector('[style*="mso-list:Ignore"]');
    if (!sign || !/^\D$/u.test(sign.textContent.trim())) continue;
    sign.remove();
    const before = line.previousElementSibling;
    let list = before?.localName === "ul" ? before : page.createElement("ul");
    if (list !== before) line.before(list);
    const level = Number(/level(\d)/.exec(line.getAttribute("style") ?? "")?.[1] ?? 1);
    // Below a number, a list may begin at any level.
    let last = list.lastElementChild;
    while (last && (levels.get(last) ?? 1) < level) {
      const inner: Element = last.querySelector(":scope > ul") ?? page.createElement("ul");
      last.append(inner);
      list = inner;
      last = list.lastElementChild;
    }
    const point = page.createElement("li");
    levels.set(point, level);
    point.append(...line.childNodes);
    list.append(point);
    line.remove();
  }
}

/** To be called after that, as points have such signs, too. */
export function writeSigns(body: HTMLElement): void {
  for (const letter of body.querySelectorAll<HTMLElement>('span[style*="Wingdings"]')) {
    const sign = SIGNS[letter.textContent.trim()];
    if (sign && letter.style.fontFamily.includes("Wingdings")) letter.replaceWith(sign);
  }
}
