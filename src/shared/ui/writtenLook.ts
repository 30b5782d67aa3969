import type { CSSProperties } from "react";

export interface Look {
  readonly [attribute: string]: unknown;
  readonly style?: CSSProperties;
}

/** None that stands for another one, or that can't be seen. */
const COLOUR =
  /^(?!(?:inherit|initial|unset|revert|transparent|currentcolor)$|rgba\(.*, 0\)$)(?:[a-z]+|rgba?\([\d., ]+\))$/i;
const WORDS = /^[a-z -]+$/;

/** What a style may set, and to what. Nothing of it loads, runs, or lies over other things. */
const STYLES = [
  ["color", COLOUR],
  ["backgroundColor", COLOUR],
  ["fontStyle", WORDS],
  ["fontWeight", /^(?:[a-z]+|\d+)$/],
  ["textAlign", WORDS],
  ["textDecorationLine", WORDS],
] as const;

/** What editors wrote before there were styles. Browsers take only colours, sides and numbers there. */
const ATTRIBUTES = ["align", "bgcolor", "color", "size"];

/** One letter is never to fill the page. */
const LARGEST_TEXT = "3rem";
const UNITS_PER_REM: Readonly<Record<string, number>> = { px: 16, pt: 12 };

/** How the writer of a rich text wants an element to look, as far as that is harmless. */
export function lookOf(element: Element): Look {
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
    // Its bullets or its bar stand where its lines begin, which in Arabic is on the right.
    ...(/^(?:[ou]l|blockquote)$/.test(element.localName) && { dir: "auto" }),
    ...(styles.length > 0 && { style: Object.fromEntries(styles) }),
  };
}

/** Whoever chose colours for a text has seen it on white. */
export function hasColours(text: Element): boolean {
  return [...text.querySelectorAll("[style], [color], [bgcolor]")].some((element) => {
    const { bgcolor, color, style } = lookOf(element);
    return Boolean(bgcolor || color || style?.color || style?.backgroundColor);
  });
}

/** Letters grow along with those that the user has set for the device. */
function readTextSize(size: string): string | undefined {
  if (/^(?:x*-?(?:small|large)|medium)$/.test(size)) return size;
  const [, number, unit = ""] = /^([\d.]+)(px|pt|r?em|%)$/.exec(size) ?? [];
  if (!number) return undefined;
  const perRem = UNITS_PER_REM[unit];
  return `min(${perRem ? `${Number(number) / perRem}rem` : number + unit}, ${LARGEST_TEXT})`;
}

/** On which side a picture stands, or in the middle, and how large it is. */
export function lookOfPicture(picture: Element): Look {
  const { style } = picture as HTMLElement;
  const isCentred = style.marginLeft === "auto" && style.marginRight === "auto";
  const align = isCentred ? "center" : style.float || picture.getAttribute("align");
  return { ...(align && { align }), style: sizeOf(picture) };
}

/** Where a picture has less room, it keeps its form. */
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
