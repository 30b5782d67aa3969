/** Styles that say the same as an element. */
const ELEMENTS = [
  ["font-weight", "bold", "strong"],
  ["font-weight", "700", "strong"],
  ["font-style", "italic", "em"],
  ["text-decoration", "underline", "u"],
  ["text-decoration", "line-through", "s"],
] as const;

/**
 * What other editors have written, in the words of ours. Else it would lose underlines, and the sizes
 * and sides of pictures, and warn of losses where there are none.
 */
export function readMarkup(markup: string): string {
  // Nothing runs or loads in it. What stands before the text of a whole page, as remarks, stays there.
  const written = `<body>${markup.replace(/<(\/?)ins(?=[\s>])/gi, "<$1u")}`;
  const page = new DOMParser().parseFromString(written, "text/html");
  for (const words of page.querySelectorAll<HTMLElement>("span[style]")) {
    for (const [property, value, name] of ELEMENTS) {
      if (words.style.getPropertyValue(property) !== value) continue;
      words.style.removeProperty(property);
      const element = document.createElement(name);
      element.append(...words.childNodes);
      words.append(element);
    }
  }
  page.querySelectorAll("img").forEach(readPicture);
  return page.documentElement.outerHTML;
}

function readPicture(picture: HTMLImageElement): void {
  const { float } = picture.style;
  if (/^(?:left|right)$/.test(float)) picture.setAttribute("align", float);
  picture.style.float = "";
  for (const side of ["width", "height"] as const) {
    const [length, number] = /^([\d.]+%?)(?:px)?$|^auto$/.exec(picture.style[side]) ?? [];
    if (!length) continue;
    picture.style[side] = "";
    if (number) picture.setAttribute(side, number);
    // Its own form counts, whatever else its tag says.
    else picture.removeAttribute(side);
  }
}
