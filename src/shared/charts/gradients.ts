import type { Color } from "./colors.ts";
import type { GradientColor } from "./options.ts";

const SVG = "http://www.w3.org/2000/svg";

/** Numbers the gradients of all drawings, because ids must be unique in the whole page. */
let gradientCount = 0;

function createSvgElement(
  tag: string,
  attributes: { readonly [name: string]: string | number },
): Element {
  const made = document.createElementNS(SVG, tag);
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, String(value));
  return made;
}

/** Splits "rgba(…)" into a colour and an opacity, which are separate attributes in SVG. */
function makeStop(offset: number, color: string): Element {
  const parts = /^rgba\(\s*([^,]+),([^,]+),([^,]+),\s*([^)]+)\)/i.exec(color);
  return createSvgElement("stop", {
    offset,
    "stop-color": parts ? `rgb(${parts[1]},${parts[2]},${parts[3]})` : color,
    "stop-opacity": parts?.[4] ?? 1,
  });
}

function makeEmptyGradient(id: string, { linearGradient, radialGradient }: GradientColor): Element {
  if (radialGradient) return createSvgElement("radialGradient", { id, ...radialGradient });
  const isInPixels = !("x1" in linearGradient);
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = isInPixels
    ? linearGradient
    : [linearGradient.x1, linearGradient.y1, linearGradient.x2, linearGradient.y2];
  const gradientUnits = isInPixels ? "userSpaceOnUse" : "objectBoundingBox";
  return createSvgElement("linearGradient", { id, x1, y1, x2, y2, gradientUnits });
}

function makeGradient(id: string, color: GradientColor): Element {
  const made = makeEmptyGradient(id, color);
  made.append(...color.stops.map(([offset, stop]) => makeStop(offset, stop)));
  return made;
}

/** Adds the gradients of a drawing to its SVG element. Equal gradients are added only once. */
export class Gradients {
  readonly #svg: Element;
  readonly #ids = new Map<string, string>();

  constructor(drawing: Element) {
    this.#svg = drawing;
  }

  /**
   * Returns a value for `fill` or `stroke`: the colour itself, or "url(#chart-gradient-1)" for a gradient.
   */
  toSvgPaint(color: Color): string {
    if (typeof color === "string") return color;
    const key = JSON.stringify(color);
    let id = this.#ids.get(key);
    if (!id) {
      id = `chart-gradient-${++gradientCount}`;
      this.#svg.append(makeGradient(id, color));
      this.#ids.set(key, id);
    }
    return `url(#${id})`;
  }
}
