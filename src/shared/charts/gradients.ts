import type { Color } from "./colors.ts";
import type { GradientColor } from "./options.ts";

const SVG = "http://www.w3.org/2000/svg";

/** Names are unique in the page, as all its drawings share them. */
let count = 0;

function element(tag: string, attributes: { readonly [name: string]: string | number }): Element {
  const made = document.createElementNS(SVG, tag);
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, String(value));
  return made;
}

/** A stop has its opacity apart from its colour, also where that is given as "rgba(…)". */
function makeStop(offset: number, color: string): Element {
  const parts = /^rgba\(\s*([^,]+),([^,]+),([^,]+),\s*([^)]+)\)/i.exec(color);
  return element("stop", {
    offset,
    "stop-color": parts ? `rgb(${parts[1]},${parts[2]},${parts[3]})` : color,
    "stop-opacity": parts?.[4] ?? 1,
  });
}

function makeShell(id: string, { linearGradient, radialGradient }: GradientColor): Element {
  if (radialGradient) return element("radialGradient", { id, ...radialGradient });
  const isInPixels = !("x1" in linearGradient);
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = isInPixels
    ? linearGradient
    : [linearGradient.x1, linearGradient.y1, linearGradient.x2, linearGradient.y2];
  const gradientUnits = isInPixels ? "userSpaceOnUse" : "objectBoundingBox";
  return element("linearGradient", { id, x1, y1, x2, y2, gradientUnits });
}

function makeGradient(id: string, color: GradientColor): Element {
  const made = makeShell(id, color);
  made.append(...color.stops.map(([offset, stop]) => makeStop(offset, stop)));
  return made;
}

/** The gradients of one drawing, each defined once. */
export class Gradients {
  readonly #drawing: Element;
  readonly #ids = new Map<string, string>();

  constructor(drawing: Element) {
    this.#drawing = drawing;
  }

  /** A colour as an attribute takes it; gradients are referred to without the page's address. */
  toPaint(color: Color): string {
    if (typeof color === "string") return color;
    const key = JSON.stringify(color);
    let id = this.#ids.get(key);
    if (!id) {
      id = `chart-gradient-${++count}`;
      this.#drawing.append(makeGradient(id, color));
      this.#ids.set(key, id);
    }
    return `url(#${id})`;
  }
}
