import { composeChart } from "./composeChart.ts";
import { createTextMeasurer } from "./createTextMeasurer.ts";
import {
  type Drag,
  GestureRecognizer,
  isMostlyVertical,
  type PointerInput,
  type Position,
} from "./gestures.ts";
import { Painter } from "./Painter.ts";
import type { ChartInput, ChartSelection, Scene, SceneDrag, TapTarget } from "./scene.ts";
import type { Box } from "./shapes.ts";
import { WheelDrag } from "./WheelDrag.ts";

/** The function that measures texts. All charts of a page share it, because it caches the widths. */
let sharedMeasure: ChartInput["measure"] | undefined;

export interface ChartHandlers {
  tap?(target: TapTarget): void;
  /** Called when the user has selected a range of the main axis, or a box, with a drag. */
  select?(selection: ChartSelection): void;
}

export type DrawingInput = Omit<ChartInput, "measure">;

/** Draws a chart in an element of the page, and reports what the user taps or selects. */
export class Chart {
  readonly element = document.createElement("div");
  readonly #svg = document.createElementNS("http://www.w3.org/2000/svg", "svg");
  /** An invisible element over a vertical scrollbar. A drag there scrolls the chart, never the page. */
  #scrollbarHandle: HTMLElement | undefined;
  readonly #painter = new Painter(this.#svg);
  readonly #gestures = new GestureRecognizer({
    tap: (at) => {
      this.#tapPosition = at;
    },
    startDrag: (from, to) => this.#toDrag(this.#scene?.startDrag?.(from, to)),
  });
  readonly #wheelDrag = new WheelDrag((by) => this.#toDrag(this.#scene?.startWheelDrag?.(by)));
  readonly #handlers: ChartHandlers;
  readonly #measure: ChartInput["measure"];
  readonly #destroyed = new AbortController();
  #drawing: DrawingInput | undefined;
  #scene: Scene | undefined;
  #isListening = false;
  /** Set when the user taps the chart, until the browser fires the `click` event of this tap. */
  #tapPosition: Position | undefined;

  /** If this chart replaces another one, pass the scene of the other one to keep its scroll position. */
  constructor(container: Element, handlers: ChartHandlers = {}, previousScene?: Scene) {
    this.#handlers = handlers;
    this.#scene = previousScene;
    sharedMeasure ??= createTextMeasurer();
    this.#measure = sharedMeasure;
    // `position:absolute` lets the container shrink. By default, one finger acts on the chart, and two
    // fingers zoom the page. The positions of texts are calculated for `direction:ltr`.
    this.element.style.cssText =
      "position:absolute;direction:ltr;touch-action:var(--zoomed-touch, var(--chart-touch, pinch-zoom));pointer-events:var(--chart-pointers, auto)";
    this.#svg.style.display = "block";
    this.element.addEventListener("pointerdown", (event) => this.#onPointerDown(event));
    container.append(this.element);
    const { signal } = this.#destroyed;
    document.fonts.addEventListener("loadingdone", () => this.#redraw(), { signal });
  }

  draw(drawing: DrawingInput): void {
    // End all drags, because the shapes that they move are about to be replaced.
    this.#gestures.ignoreRestOfDrag();
    this.#wheelDrag.end();
    this.#resize(drawing);
    this.#drawing = drawing;
    const before = this.#scene;
    // If `composeChart` throws an error, taps must not find anything in the previous scene.
    this.#scene = undefined;
    this.#showScene(composeChart({ ...drawing, measure: this.#measure }, before));
  }

  /** Undefined if the last drawing failed. */
  get scene(): Scene | undefined {
    return this.#scene;
  }

  destroy(): void {
    this.#wheelDrag.end();
    this.#destroyed.abort();
    this.element.remove();
  }

  #resize({ width, height }: DrawingInput): void {
    // Setting the same size again would make the browser lay out all texts.
    if (width === this.#drawing?.width && height === this.#drawing.height) return;
    this.#svg.setAttribute("width", String(width));
    this.#svg.setAttribute("height", String(height));
    // With a `viewBox`, CSS can enlarge the chart, for example for printing.
    this.#svg.setAttribute("viewBox", `0 0 ${width} ${height}`);
  }

  #showScene(scene: Scene): void {
    this.#scene = scene;
    this.#painter.paint(scene.shapes);
    // Add the drawing to the page only when it is complete. That is faster than adding each of its elements.
    if (!this.#svg.parentNode) this.element.prepend(this.#svg);
    this.#placeScrollbarHandle(scene.scrollbarArea);
    // Listen only if the chart can scroll, because a wheel listener delays the scrolling of the page.
    this.element.onwheel = scene.startWheelDrag ? this.#onWheel : null;
  }

  #placeScrollbarHandle(box: Box | undefined): void {
    if (!box) {
      this.#scrollbarHandle?.remove();
      return;
    }
    this.#scrollbarHandle ??= document.createElement("div");
    const { left, top, width, height } = box;
    this.#scrollbarHandle.style.cssText = `position:absolute;touch-action:none;left:${left}px;top:${top}px;width:${width}px;height:${height}px`;
    if (!this.#scrollbarHandle.isConnected) this.element.append(this.#scrollbarHandle);
  }

  /** Called when a font has loaded, because it changes the widths of texts. */
  #redraw(): void {
    // If there is no scene, the last drawing failed, and drawing again would fail as well.
    if (this.#drawing && this.#scene) this.draw(this.#drawing);
  }

  #onPointerDown(event: PointerEvent): void {
    if (event.button !== 0) return;
    if (!this.#isListening) this.#addListeners();
    this.#tapPosition = undefined;
    this.#wheelDrag.end();
    this.element.setPointerCapture(event.pointerId);
    this.#gestures.onPointerDown(this.#toPointerInput(event));
  }

  /**
   * Called at the first touch. Most charts are never touched, and adding the listeners to all of them would
   * take time.
   */
  #addListeners(): void {
    this.#isListening = true;
    const { element } = this;
    const gestures = this.#gestures;
    element.addEventListener("pointermove", (event) =>
      gestures.onPointerMove(this.#toPointerInput(event)),
    );
    element.addEventListener("pointerup", (event) =>
      gestures.onPointerUp(this.#toPointerInput(event)),
    );
    // A drag can end without `pointerup`. If a mouse button is released outside of the page, only
    // `lostpointercapture` is fired. If the finger starts to scroll the page, Safari fires only
    // `pointercancel`.
    for (const type of ["pointercancel", "lostpointercapture"] as const) {
      element.addEventListener(type, (event) => gestures.onPointerCancel(event.pointerId));
    }
    element.addEventListener("click", () => this.#reportTap());
  }

  #toPointerInput(event: PointerEvent): PointerInput {
    const { pointerId: id, pointerType, timeStamp: time, clientX, clientY } = event;
    const { left, top, width } = this.element.getBoundingClientRect();
    // If CSS enlarges the chart, convert the position to the original size.
    const scale = width / this.element.offsetWidth || 1;
    const position = { x: (clientX - left) / scale, y: (clientY - top) / scale };
    return { id, time, isMouse: pointerType === "mouse", ...position };
  }

  /**
   * Called on `click`, the last event of a tap. An earlier call could open a dialog that then receives this
   * click.
   */
  #reportTap(): void {
    const target = this.#tapPosition && this.#scene?.findTarget(this.#tapPosition);
    this.#tapPosition = undefined;
    if (target) this.#handlers.tap?.(target);
  }

  readonly #onWheel = (event: WheelEvent): void => {
    const { deltaX, deltaY, ctrlKey } = event;
    const { touchAction } = getComputedStyle(this.element);
    const by = { x: -deltaX, y: -deltaY };
    // Leave the event to the browser if it zooms the page (with Ctrl), or if a drag in this direction would
    // scroll the page.
    if (ctrlKey || touchAction === "manipulation") return;
    if (isMostlyVertical(by) && touchAction.includes("pan-y")) return;
    if (this.#wheelDrag.tryMove(by)) event.preventDefault();
  };

  #toDrag(drag: SceneDrag | undefined): Drag | undefined {
    return (
      drag && {
        move: (at) => this.#showScene(drag.move(at)),
        end: (at) => {
          const { scene, selected } = drag.end(at);
          this.#showScene(scene);
          if (selected) this.#handlers.select?.(selected);
        },
        cancel: () => this.#showScene(drag.cancel()),
      }
    );
  }
}
