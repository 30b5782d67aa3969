/** Styles, and the elements that have the same effect. */
const STYLE_ELEMENTS = [
  ["font-weight", "bold", "strong"],
  ["font-weight", "700", "strong"],
  ["font-style", "italic", "em"],
  ["text-decoration", "underline", "u"],
  ["text-decoration", "line-through", "s"],
] as const;

/**
 * Converts markup from other editors to that of this editor. Otherwise, underlines and the sizes and
 * positions of images would be lost, and the user would also be warned of losses that don't occur.
 */
export function toEditorMarkup(markup: string): string {
  // Without the `<body>` tag, comments at the start of the markup would move out of the body. The editor
  // supports `<u>`, but not `<ins>`.
  const source = `<body>${markup.replace(/<(\/?)ins(?=[\s>])/gi, "<$1u")}`;
  const page = new DOMParser().parseFromString(source, "text/html");
  for (const span of page.querySelectorAll<HTMLElement>("span[style]")) {
    for (const [property, value, name] of STYLE_ELEMENTS) {
      if (span.style.getPropertyValue(property) !== value) continue;
      span.style.removeProperty(property);
      const element = document.createElement(name);
      element.append(...span.childNodes);
      span.append(element);
    }
  }
  page.querySelectorAll("img").forEach(normalizeImage);
  return page.documentElement.outerHTML;
}

function normalizeImage(image: HTMLImageElement): void {
  const { float } = image.style;
  if (/^(?:left|right)$/.test(float)) image.setAttribute("align", float);
  image.style.float = "";
  for (const side of ["width", "height"] as const) {
    const [length, number] = /^([\d.]+%?)(?:px)?$|^auto$/.exec(image.style[side]) ?? [];
    if (!length) continue;
    image.style[side] = "";
    if (number) image.setAttribute(side, number);
    // The style was "auto", so browsers have ignored this attribute.
    else image.removeAttribute(side);
  }
}
