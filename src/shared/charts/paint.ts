import { Gradients } from "./gradients.ts";
import { type Lettering, onTurnedPlane, type Shape, type TextLook } from "./shapes.ts";
import { type Font, fontOf } from "./text.ts";

const SVG = "http://www.w3.org/2000/svg";

/** Behind an Arabic or Hebrew name, a figure with its signs stands to the left. */
const FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufefc]/;

/** What a drawing consists of, with the attributes that each part can have, in their order. */
const parts = {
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

type Tag = keyof typeof parts;
type Values = readonly (string | number | undefined)[];

/** An element as it should be. */
interface Description {
  readonly tag: Tag;
  /** Of its attributes, in their order; what is missing or undefined is not set. */
  readonly values: Values;
  readonly text?: string;
  readonly children?: readonly Description[];
}

/** An element as it is, so that only changes reach the page. */
interface Painted {
  readonly tag: Tag;
  readonly element: Element;
  values: Values;
  readonly children: Painted[];
  text: string | undefined;
}

/** Draws shapes into an SVG element, again and again, with the elements that are already there. */
export class Painter {
  readonly #root = create("g");
  readonly #gradients: Gradients;
  /** What most texts are written in: they take it over from the whole drawing. */
  #usual = fontOf("sans-serif", 11);

  constructor(target: Element) {
    this.#gradients = new Gradients(target);
    target.append(this.#root.element);
  }

  paint(shapes: readonly Shape[]): void {
    const { font = this.#usual } = shapes.find((shape) => shape.kind === "texts") ?? {};
    this.#usual = font;
    const values = [font.size, font.weight, font.family];
    update(this.#root, { tag: "g", values, children: shapes.map(this.#describe) });
  }

  readonly #describe = (shape: Shape): Description => {
    if (shape.kind === "texts") return describeTexts(shape, shape.texts, this.#usual);
    if (shape.kind === "frame") {
      const { left, top, width, height } = shape.frame;
      return {
        // An inner drawing with the same coordinates cuts off what lies outside of it.
        tag: "svg",
        values: [left, top, width, height, `${left} ${top} ${width} ${height}`],
        children: shape.shapes.map(this.#describe),
      };
    }
    const { d, fill, stroke, strokeWidth, lineJoin, dash, opacity } = shape;
    const inside = fill === undefined ? "none" : this.#gradients.toPaint(fill);
    const line = stroke && this.#gradients.toPaint(stroke);
    return { tag: "path", values: [d, inside, line, strokeWidth, lineJoin, dash, opacity] };
  };
}

/** Texts as parts of one, which is laid out much faster than texts of their own. */
function describeTexts(look: TextLook, texts: readonly Lettering[], usual: Font): Description {
  const rotation = texts[0]?.rotation ?? 0;
  if (texts.some((text) => (text.rotation ?? 0) !== rotation))
    return describeEach(look, texts, usual);
  const { font, color, anchor, halo } = look;
  const placed = rotation ? texts.map((text) => turnBack(text, rotation)) : texts;
  return {
    tag: "text",
    values: [
      color,
      anchor,
      rotation ? `rotate(${rotation})` : undefined,
      font.size === usual.size ? undefined : font.size,
      font.weight === usual.weight ? undefined : font.weight,
      font.family === usual.family ? undefined : font.family,
      ...(halo ? [halo, 3, "round", "stroke"] : []),
    ],
    children: placed.map(({ text, x, y }, index) => ({
      tag: "tspan",
      text,
      // A part goes on at the height of the one before.
      values: [
        x,
        placed[index - 1]?.y === y ? undefined : y,
        FROM_RIGHT.test(text) ? "plaintext" : undefined,
      ],
    })),
  };
}

/** Those that are turned differently have no common drawing plane. */
function describeEach(look: TextLook, texts: readonly Lettering[], usual: Font): Description {
  const children = texts.map((text) => describeTexts(look, [text], usual));
  return { tag: "g", values: [], children };
}

function turnBack(lettering: Lettering, rotation: number): Lettering {
  const { x, y } = onTurnedPlane(lettering, rotation);
  return { ...lettering, x: Math.round(x * 100) / 100, y: Math.round(y * 100) / 100 };
}

function create(tag: Tag): Painted {
  const element = document.createElementNS(SVG, tag);
  return { tag, element, values: [], children: [], text: undefined };
}

function update(painted: Painted, { values, text, children }: Description): void {
  setAttributes(painted, values);
  if (painted.text !== text) write(painted.element, text);
  painted.text = text;
  if (children) updateChildren(painted, children);
}

/** For a new text node, the browser would build all anew that it lies in. */
function write(element: Element, text = ""): void {
  const { firstChild } = element;
  if (firstChild && text) firstChild.nodeValue = text;
  else element.textContent = text;
}

function updateChildren(parent: Painted, wanted: readonly Description[]): void {
  wanted.forEach((description, index) => {
    const present = parent.children[index];
    if (present?.tag === description.tag) {
      update(present, description);
      return;
    }
    const made = create(description.tag);
    parent.children[index] = made;
    // Whole parts enter the page at once.
    update(made, description);
    if (present) present.element.replaceWith(made.element);
    else parent.element.append(made.element);
  });
  while (parent.children.length > wanted.length) parent.children.pop()?.element.remove();
}

function setAttributes(painted: Painted, wanted: Values): void {
  const { tag, element, values } = painted;
  const names = parts[tag];
  for (let index = 0; index < names.length; index++) {
    const name = names[index];
    const value = wanted[index];
    if (!name || values[index] === value) continue;
    if (value === undefined) element.removeAttribute(name);
    else element.setAttribute(name, String(value));
  }
  painted.values = wanted;
}
