import type { CSSProperties } from "react";

export interface SafeAttributes {
  readonly [attribute: string]: unknown;
  readonly style?: CSSProperties;
}

/** Matches colours, but not transparent ones, or words such as "inherit". */
const COLOR_PATTERN =
  /^(?!(?:inherit|initial|unset|revert|transparent|currentcolor)$|rgba\(.*, 0\)$)(?:[a-z]+|rgba?\([\d., ]+\))$/i;
const KEYWORD_PATTERN = /^[a-z -]+$/;

/**
 * The allowed styles with their allowed values. None of them can load or run anything, or cover other parts
 * of the page.
 */
const ALLOWED_STYLES = [
  ["color", COLOR_PATTERN],
  ["backgroundColor", COLOR_PATTERN],
  ["fontStyle", KEYWORD_PATTERN],
  ["fontWeight", /^(?:[a-z]+|\d+)$/],
  ["textAlign", KEYWORD_PATTERN],
  ["textDecorationLine", KEYWORD_PATTERN],
] as const;

/**
 * Attributes from the time before CSS. They are harmless, because browsers only accept colours, sides and
 * numbers for them.
 */
const ALLOWED_ATTRIBUTES = ["align", "bgcolor", "color", "size"];

/** Larger text gets this size, so that a single letter can't fill the page. */
const MAX_TEXT_SIZE = "3rem";
const UNITS_PER_REM: Readonly<Record<string, number>> = { px: 16, pt: 12 };

/** Returns the harmless styles and attributes that the author of a rich text has given an element. */
export function getSafeAttributes(element: Element): SafeAttributes {
  const attributes = ALLOWED_ATTRIBUTES.flatMap((name) => {
    const value = element.getAttribute(name);
    return value ? [[name, value]] : [];
  });
  const { style } = element as HTMLElement;
  const styles = ALLOWED_STYLES.flatMap(([name, allowed]) =>
    allowed.test(style[name]) ? [[name, style[name]]] : [],
  );
  const fontSize = readTextSize(style.fontSize);
  if (fontSize) styles.push(["fontSize", fontSize]);
  return {
    ...Object.fromEntries(attributes),
    // Puts bullets, and the line beside a quotation, where the text starts. In Arabic, this is on the right.
    ...(/^(?:[ou]l|blockquote)$/.test(element.localName) && { dir: "auto" }),
    ...(styles.length > 0 && { style: Object.fromEntries(styles) }),
  };
}

/** Whether a text has its own colours, which its author has chosen for a white background. */
export function hasOwnColors(text: Element): boolean {
  return [...text.querySelectorAll("[style], [color], [bgcolor]")].some((element) => {
    const { bgcolor, color, style } = getSafeAttributes(element);
    return Boolean(bgcolor || color || style?.color || style?.backgroundColor);
  });
}

/** Converts a text size to `rem`, so that it grows with the text size of the device. */
function readTextSize(size: string): string | undefined {
  if (/^(?:x*-?(?:small|large)|medium)$/.test(size)) return size;
  const [, number, unit = ""] = /^([\d.]+)(px|pt|r?em|%)$/.exec(size) ?? [];
  if (!number) return undefined;
  const perRem = UNITS_PER_REM[unit];
  return `min(${perRem ? `${Number(number) / perRem}rem` : number + unit}, ${MAX_TEXT_SIZE})`;
}

/** Returns the alignment and size of an image. */
export function getSafeImageAttributes(image: Element): SafeAttributes {
  const { style } = image as HTMLElement;
  const isCentered = style.marginLeft === "auto" && style.marginRight === "auto";
  const align = isCentered ? "center" : style.float || image.getAttribute("align");
  return { ...(align && { align }), style: getImageSize(image) };
}

/** If there is less room, the image keeps its proportions. */
function getImageSize(image: Element): CSSProperties {
  const [width, height] = [readLength(image, "width"), readLength(image, "height")];
  if (!width) return height ? { height, objectFit: "contain" } : {};
  if (!height || width.endsWith("%")) return { width };
  return { width, aspectRatio: `${Number.parseFloat(width)} / ${Number.parseFloat(height)}` };
}

function readLength(image: Element, name: "width" | "height"): string | undefined {
  const value = (image as HTMLElement).style[name] || image.getAttribute(name);
  const [, number, unit = "px"] = /^\s*([\d.]+)(px|%)?\s*$/.exec(value ?? "") ?? [];
  return number && number + unit;
}
