import type { CSSProperties } from "react";

export interface SafeAttributes {
  readonly [attribute: string]: unknown;
  readonly style?: CSSProperties;
}

/** Matches colours, but not transparent ones, or words such as "inherit". */
const COLOUR =
  /^(?!(?:inherit|initial|unset|revert|transparent|currentcolor)$|rgba\(.*, 0\)$)(?:[a-z]+|rgba?\([\d., ]+\))$/i;
const WORDS = /^[a-z -]+$/;

/**
 * The allowed styles with their allowed values. None of them can load or run anything, or cover other parts
 * of the page.
 */
const STYLES = [
  ["color", COLOUR],
  ["backgroundColor", COLOUR],
  ["fontStyle", WORDS],
  ["fontWeight", /^(?:[a-z]+|\d+)$/],
  ["textAlign", WORDS],
  ["textDecorationLine", WORDS],
] as const;

/**
 * Attributes from the time before CSS. They are harmless, because browsers only accept colours, sides and
 * numbers for them.
 */
const ATTRIBUTES = ["align", "bgcolor", "color", "size"];

/** A single letter must not fill the page. */
const MAX_TEXT_SIZE = "3rem";
const UNITS_PER_REM: Readonly<Record<string, number>> = { px: 16, pt: 12 };

/** Returns the harmless styles and attributes that the author of a rich text has given an element. */
export function getSafeAttributes(element: Element): SafeAttributes {
  const attributes = ATTRIBUTES.flatMap((name) => {
    const value = element.getAttribute(name);
    return value ? [[name, value]] : [];
  });
  const { style } = element as HTMLElement;
  const styles = STYLES.flatMap(([name, allowed]) =>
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
export function hasColours(text: Element): boolean {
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
export function getImageAttributes(picture: Element): SafeAttributes {
  const { style } = picture as HTMLElement;
  const isCentred = style.marginLeft === "auto" && style.marginRight === "auto";
  const align = isCentred ? "center" : style.float || picture.getAttribute("align");
  return { ...(align && { align }), style: sizeOf(picture) };
}

/** If there is less room, the image keeps its proportions. */
function sizeOf(picture: Element): CSSProperties {
  const [width, height] = [readLength(picture, "width"), readLength(picture, "height")];
  if (!width) return height ? { height, objectFit: "contain" } : {};
  if (!height || width.endsWith("%")) return { width };
  return { width, aspectRatio: `${Number.parseFloat(width)} / ${Number.parseFloat(height)}` };
}

function readLength(picture: Element, name: "width" | "height"): string | undefined {
  const given = (picture as HTMLElement).style[name] || picture.getAttribute(name);
  const [, number, unit = "px"] = /^\s*([\d.]+)(px|%)?\s*$/.exec(given ?? "") ?? [];
  return number && number + unit;
}
