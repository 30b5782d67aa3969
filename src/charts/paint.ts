import { Gradients } from "./gradients.ts";
import type { Lettering, Shape, TextLook } from "./shapes.ts";

const SVG = "http://www.w3.org/2000/svg";

type Attributes = readonly (readonly [name: string, value: string | number | undefined])[];

/** An element as it should be. */
interface Description {
  readonly tag: string;
  readonly attributes: Attributes;
  readonly text?: string;
  readonly children?: readonly Description[];
}

/** An element as it is, so that only changes reach the page. */
interface Painted {
  readonly tag: string;
  readonly element: Element;
  readonly attributes: Map<string, string>;
  readonly children: Painted[];
  text: string | undefined;
}

/** Draws shapes into an SVG element, again and again, with the elements that are already there. */
export class Painter {
  readonly #root: Painted;
  readonly #gradients = new Gradients();

  constructor(target: Element) {
    this.#root = create("g");
    target.replaceChildren(this.#gradients.definitions, this.#root.element);
  }

  paint(shapes: readonly Shape[]): void {
    updateChildren(this.#root, shapes.map(this.#describe));
  }

  readonly #describe = (shape: Shape): Description => {
    if (shape.kind === "texts") return describeTexts(shape, shape.texts);
    if (shape.kind === "frame") {
      const { left, top, width, height } = shape.frame;
      return {
        // An inner drawing with the same coordinates cuts off what lies outside of it.
        tag: "svg",
        attributes: [
          ["x", left],
          ["y", top],
          ["width", width],
          ["height", height],
          ["viewBox", `${left} ${top} ${width} ${height}`],
        ],
        children: shape.shapes.map(this.#describe),
      };
    }
    const { d, fill, stroke, strokeWidth, lineJoin, dash, opacity } = shape;
    return {
      tag: "path",
      attributes: [
        ["d", d],
        ["fill", fill === undefined ? "none" : this.#gradients.toPaint(fill)],
        ["stroke", stroke && this.#gradients.toPaint(stroke)],
        ["stroke-width", strokeWidth],
        ["stroke-linejoin", lineJoin],
        ["stroke-dasharray", dash],
        ["opacity", opacity],
      ],
    };
  };
}

function describeTexts(
  { font, color, anchor, halo }: TextLook,
  texts: readonly Lettering[],
): Description {
  const isTurned = texts.some(({ rotation }) => rotation);
  return {
    // Parts of one text are laid out faster than texts of their own, but cannot be turned.
    tag: isTurned ? "g" : "text",
    attributes: [
      ["font-size", font.size],
      ["font-weight", font.weight],
      ["font-family", font.family],
      ["fill", color],
      ["text-anchor", anchor],
      ["stroke", halo],
      ["stroke-width", halo && 3],
      ["stroke-linejoin", halo && "round"],
      ["paint-order", halo && "stroke"],
    ],
    children: texts.map(({ text, x, y, rotation }) => ({
      tag: isTurned ? "text" : "tspan",
      text,
      attributes: [
        ["x", x],
        ["y", y],
        ["transform", rotation ? `rotate(${rotation} ${x} ${y})` : undefined],
      ],
    })),
  };
}

function create(tag: string): Painted {
  const element = document.createElementNS(SVG, tag);
  return { tag, element, attributes: new Map(), children: [], text: undefined };
}

function update(painted: Painted, { attributes, text, children = [] }: Description): void {
  setAttributes(painted, attributes);
  if (painted.text !== text) painted.element.textContent = text ?? "";
  painted.text = text;
  updateChildren(painted, children);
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
  for (const surplus of parent.children.splice(wanted.length)) surplus.element.remove();
}

function setAttributes({ element, attributes }: Painted, wanted: Attributes): void {
  for (const [name, value] of wanted) {
    const text = value === undefined ? undefined : String(value);
    if (attributes.get(name) === text) continue;
    if (text === undefined) {
      element.removeAttribute(name);
      attributes.delete(name);
    } else {
      element.setAttribute(name, text);
      attributes.set(name, text);
    }
  }
}
