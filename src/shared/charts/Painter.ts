import { Gradients } from "./gradients.ts";
import { type PlacedText, rotatePosition, type Shape, type TextAppearance } from "./shapes.ts";
import { createFont, type Font } from "./text.ts";

const SVG = "http://www.w3.org/2000/svg";

/**
 * Matches Arabic and Hebrew letters. Texts with such letters run from right to left, so that a number after a
 * name appears to the left of the name.
 */
const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufefc]/;

/** The SVG elements that charts consist of, each with its possible attributes. */
const attributeNames = {
  g: ["font-size", "font-weight", "font-family"],
  svg: ["x", "y", "width", "height", "viewBox"],
  path: ["d", "fill", "stroke", "stroke-width", "stroke-linejoin", "stroke-dasharray", "opacity"],
  text: [
    "fill",
    "text-anchor",
    "transform",
    "font-size",
    "font-weight",
    "font-family",
    "stroke",
    "stroke-width",
    "stroke-linejoin",
    "paint-order",
  ],
  tspan: ["x", "y", "unicode-bidi"],
} as const;

type Tag = keyof typeof attributeNames;
type AttributeValues = readonly (string | number | undefined)[];

/** An SVG element that the next drawing needs. */
interface ElementDescription {
  readonly tag: Tag;
  /** The values of the attributes, in the order of `attributeNames`. Undefined ones are not set. */
  readonly values: AttributeValues;
  readonly text?: string;
  readonly children?: readonly ElementDescription[];
}

/**
 * An SVG element in the page. Its current values are stored here, so that only those that change are set
 * again.
 */
interface PaintedElement {
  readonly tag: Tag;
  readonly element: Element;
  values: AttributeValues;
  readonly children: PaintedElement[];
  text: string | undefined;
}

/** Draws shapes into an SVG element. The next drawing reuses the elements of the previous one. */
export class Painter {
  readonly #root = createPaintedElement("g");
  readonly #gradients: Gradients;
  /** The font of the whole drawing. Only texts with another font set their own. */
  #defaultFont = createFont("sans-serif", 11);

  constructor(target: Element) {
    this.#gradients = new Gradients(target);
    target.append(this.#root.element);
  }

  paint(shapes: readonly Shape[]): void {
    const { font = this.#defaultFont } = shapes.find((shape) => shape.kind === "texts") ?? {};
    this.#defaultFont = font;
    const values = [font.size, font.weight, font.family];
    updateElement(this.#root, { tag: "g", values, children: shapes.map(this.#describe) });
  }

  readonly #describe = (shape: Shape): ElementDescription => {
    if (shape.kind === "texts") return describeTexts(shape, shape.texts, this.#defaultFont);
    if (shape.kind === "frame") {
      const { left, top, width, height } = shape.frame;
      return {
        // A nested `svg` element clips everything outside of its box. The `viewBox` keeps the coordinates of
        // the chart.
        tag: "svg",
        values: [left, top, width, height, `${left} ${top} ${width} ${height}`],
        children: shape.shapes.map(this.#describe),
      };
    }
    const { d, fill, stroke, strokeWidth, lineJoin, dash, opacity } = shape;
    const inside = fill === undefined ? "none" : this.#gradients.toSvgPaint(fill);
    const line = stroke && this.#gradients.toSvgPaint(stroke);
    return { tag: "path", values: [d, inside, line, strokeWidth, lineJoin, dash, opacity] };
  };
}

/**
 * Writes several texts into one `text` element, because browsers lay out one element much faster than many.
 */
function describeTexts(
  appearance: TextAppearance,
  texts: readonly PlacedText[],
  defaultFont: Font,
): ElementDescription {
  const rotation = texts[0]?.rotation ?? 0;
  if (texts.some((text) => (text.rotation ?? 0) !== rotation))
    return describeTextsSeparately(appearance, texts, defaultFont);
  const { font, color, anchor, halo } = appearance;
  const placed = rotation ? texts.map((text) => toRotatedCoordinates(text, rotation)) : texts;
  return {
    tag: "text",
    values: [
      color,
      anchor,
      rotation ? `rotate(${rotation})` : undefined,
      font.size === defaultFont.size ? undefined : font.size,
      font.weight === defaultFont.weight ? undefined : font.weight,
      font.family === defaultFont.family ? undefined : font.family,
      ...(halo ? [halo, 3, "round", "stroke"] : []),
    ],
    children: placed.map(({ text, x, y }, index) => ({
      tag: "tspan",
      text,
      // A `tspan` without a `y` has the same baseline as the previous one.
      values: [
        x,
        placed[index - 1]?.y === y ? undefined : y,
        RIGHT_TO_LEFT.test(text) ? "plaintext" : undefined,
      ],
    })),
  };
}

/** Texts with different rotations can't share a `text` element. */
function describeTextsSeparately(
  appearance: TextAppearance,
  texts: readonly PlacedText[],
  defaultFont: Font,
): ElementDescription {
  const children = texts.map((text) => describeTexts(appearance, [text], defaultFont));
  return { tag: "g", values: [], children };
}

function toRotatedCoordinates(placedText: PlacedText, rotation: number): PlacedText {
  const { x, y } = rotatePosition(placedText, rotation);
  return { ...placedText, x: Math.round(x * 100) / 100, y: Math.round(y * 100) / 100 };
}

function createPaintedElement(tag: Tag): PaintedElement {
  const element = document.createElementNS(SVG, tag);
  return { tag, element, values: [], children: [], text: undefined };
}

function updateElement(
  painted: PaintedElement,
  { values, text, children }: ElementDescription,
): void {
  setAttributes(painted, values);
  if (painted.text !== text) setText(painted.element, text);
  painted.text = text;
  if (children) updateChildren(painted, children);
}

/**
 * Changes the text of the existing node. If it were replaced, the browser would build the whole `text`
 * element again.
 */
function setText(element: Element, text = ""): void {
  const { firstChild } = element;
  if (firstChild && text) firstChild.nodeValue = text;
  else element.textContent = text;
}

function updateChildren(parent: PaintedElement, descriptions: readonly ElementDescription[]): void {
  descriptions.forEach((description, index) => {
    const present = parent.children[index];
    if (present?.tag === description.tag) {
      updateElement(present, description);
      return;
    }
    const made = createPaintedElement(description.tag);
    parent.children[index] = made;
    // Add the element to the page only after it has its attributes and children, because that is faster.
    updateElement(made, description);
    if (present) present.element.replaceWith(made.element);
    else parent.element.append(made.element);
  });
  while (parent.children.length > descriptions.length) parent.children.pop()?.element.remove();
}

function setAttributes(painted: PaintedElement, newValues: AttributeValues): void {
  const { tag, element, values } = painted;
  const names = attributeNames[tag];
  for (let index = 0; index < names.length; index++) {
    const name = names[index];
    const value = newValues[index];
    if (!name || values[index] === value) continue;
    if (value === undefined) element.removeAttribute(name);
    else element.setAttribute(name, String(value));
  }
  painted.values = newValues;
}
