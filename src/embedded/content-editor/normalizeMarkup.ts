/** Styles, and the elements that have the same effect. */
const ELEMENTS = [
  ["font-weight", "bold", "strong"],
  ["font-weight", "700", "strong"],
  ["font-style", "italic", "em"],
  ["text-decoration", "underline", "u"],
  ["text-decoration", "line-through", "s"],
] as const;

/**
 * Converts markup from other editors to that of this editor, which would otherwise lose underlines and the
 * sizes and positions of images. It would also warn of losses where there are none.
 */
export function normalizeMarkup(markup: string): string {
  // A document that is only parsed doesn't run scripts or load images. With the `<body>` tag, comments at the
  // start of the markup stay in the body.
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
  page.querySelectorAll("img").forEach(normalizeImage);
  return page.documentElement.outerHTML;
}

function normalizeImage(picture: HTMLImageElement): void {
  const { float } = picture.style;
  if (/^(?:left|right)$/.test(float)) picture.setAttribute("align", float);
  picture.style.float = "";
  for (const side of ["width", "height"] as const) {
    const [length, number] = /^([\d.]+%?)(?:px)?$|^auto$/.exec(picture.style[side]) ?? [];
    if (!length) continue;
    picture.style[side] = "";
    if (number) picture.setAttribute(side, number);
    // The style "auto" overrides this attribute, so the image keeps its aspect ratio.
    else picture.removeAttribute(side);
  }
}
