import { measureOnCanvas } from "./canvasMeasure.ts";
import { compose } from "./compose.ts";
import { type Drag, Gestures, type PointerInput, type Position } from "./gestures.ts";
import { Painter } from "./paint.ts";
import type { Range } from "./range.ts";
import type { ChartInput, Scene, Target } from "./scene.ts";

/** All charts of a page write the same names and numbers. */
let sharedMeasure: ChartInput["measure"] | undefined;

export interface ChartHandlers {
  tap?(target: Target): void;
  /** A stretch of the main axis was marked by a drag. */
  select?(range: Range): void;
}

export type Drawing = Omit<ChartInput, "measure">;

/** A chart in the page. It draws when told to, and reports taps and selections. */
export class Chart {
  readonly element = document.createElement("div");
  readonly #svg = document.createElementNS("http://www.w3.org/2000/svg", "svg");
  /** Lies where a finger drags something even if it scrolls the page elsewhere. */
  readonly #grip = document.createElement("div");
  readonly #painter = new Painter(this.#svg);
  readonly #gestures = new Gestures({
    tap: (at) => {
      this.#tapped = at;
    },
    startDrag: (from, to) => this.#startDrag(from, to),
  });
  readonly #handlers: ChartHandlers;
  readonly #measure: ChartInput["measure"];
  readonly #destroyed = new AbortController();
  #drawing: Drawing | undefined;
  #scene: Scene | undefined;
  /** Where a finger tapped whose click is still to come. */
  #tapped: Position | undefined;

  constructor(container: Element, handlers: ChartHandlers = {}) {
    this.#handlers = handlers;
    sharedMeasure ??= measureOnCanvas();
    this.#measure = sharedMeasure;
    // Out of the flow, so that a chart never holds open the room that it is measured by. One finger
    // works on it, unless a style lets it scroll the page; two may enlarge it.
    this.element.style.cssText = "position:absolute;touch-action:var(--chart-touch, pinch-zoom)";
    this.#svg.style.display = "block";
    this.#grip.style.cssText = "position:absolute;touch-action:none";
    this.#grip.hidden = true;
    this.element.append(this.#svg, this.#grip);
    this.#listen();
    container.append(this.element);
    const { signal } = this.#destroyed;
    document.fonts.addEventListener("loadingdone", () => this.#measureAgain(), { signal });
  }

  draw(drawing: Drawing): void {
    // What a finger drags is no longer there.
    this.#gestures.abandonDrag();
    const { width, height } = drawing;
    // Even the same size, given again, would have the browser lay out every text.
    if (width !== this.#drawing?.width) this.#svg.setAttribute("width", String(width));
    if (height !== this.#drawing?.height) this.#svg.setAttribute("height", String(height));
    this.#drawing = drawing;
    const before = this.#scene;
    // Nothing lies anywhere on a chart that cannot be drawn.
    this.#scene = undefined;
    this.#show(compose({ ...drawing, measure: this.#measure }, before));
  }

  destroy(): void {
    this.#destroyed.abort();
    this.element.remove();
  }

  #show(scene: Scene): void {
    this.#scene = scene;
    this.#painter.paint(scene.shapes);
    const { grip } = scene;
    this.#grip.hidden = !grip;
    if (!grip) return;
    for (const side of ["left", "top", "width", "height"] as const)
      this.#grip.style[side] = `${grip[side]}px`;
  }

  /** Texts have other widths once their font has arrived. */
  #measureAgain(): void {
    // What could not be drawn before cannot be drawn now, and whoever asked for it knows.
    if (this.#drawing && this.#scene) this.draw(this.#drawing);
  }

  #listen(): void {
    const { element } = this;
    const gestures = this.#gestures;
    const input = (event: PointerEvent): PointerInput => {
      const { left, top } = element.getBoundingClientRect();
      return {
        id: event.pointerId,
        time: event.timeStamp,
        x: event.clientX - left,
        y: event.clientY - top,
      };
    };
    element.addEventListener("pointerdown", (event) => {
      if (event.button !== 0) return;
      this.#tapped = undefined;
      element.setPointerCapture(event.pointerId);
      gestures.press(input(event));
    });
    element.addEventListener("pointermove", (event) => gestures.move(input(event)));
    element.addEventListener("pointerup", (event) => gestures.release(input(event)));
    element.addEventListener("pointercancel", (event) => gestures.cancel(event.pointerId));
    element.addEventListener("click", () => this.#reportTap());
  }

  /** With the click, a tap's last event, or that would hit whatever opens under the finger. */
  #reportTap(): void {
    const target = this.#tapped && this.#scene?.find(this.#tapped);
    this.#tapped = undefined;
    if (target) this.#handlers.tap?.(target);
  }

  #startDrag(from: Position, to: Position): Drag | undefined {
    const drag = this.#scene?.startDrag?.(from, to);
    return (
      drag && {
        move: (at) => this.#show(drag.move(at)),
        end: (at) => {
          const { scene, selected } = drag.end(at);
          this.#show(scene);
          if (selected) this.#handlers.select?.(selected);
        },
        cancel: () => this.#show(drag.cancel()),
      }
    );
  }
}
