import { measureOnCanvas } from "./canvasMeasure.ts";
import { composeChart } from "./composeChart.ts";
import {
  type Drag,
  GestureRecognizer,
  isMostlyVertical,
  type PointerInput,
  type Position,
} from "./gestures.ts";
import { Painter } from "./paint.ts";
import type { Range } from "./range.ts";
import type { ChartInput, Scene, SceneDrag, Target } from "./scene.ts";
import type { Box } from "./shapes.ts";
import { WheelDrag } from "./WheelDrag.ts";

/** Shared by all charts of a page, because it remembers the widths of texts. */
let sharedMeasure: ChartInput["measure"] | undefined;

export interface ChartHandlers {
  tap?(target: Target): void;
  /** Called when the user has selected a range of the main axis with a drag. */
  select?(range: Range): void;
}

export type Drawing = Omit<ChartInput, "measure">;

/** Draws a chart in an element of the page, and reports what the user taps or selects. */
export class Chart {
  readonly element = document.createElement("div");
  readonly #svg = document.createElementNS("http://www.w3.org/2000/svg", "svg");
  /**
   * An invisible element over an upright scrollbar. A drag there moves the scrollbar, even if drags elsewhere
   * in the chart scroll the page.
   */
  #scrollbarHandle: HTMLElement | undefined;
  readonly #painter = new Painter(this.#svg);
  readonly #gestures = new GestureRecognizer({
    tap: (at) => {
      this.#tapped = at;
    },
    startDrag: (from, to) => this.#toDrag(this.#scene?.startDrag?.(from, to)),
  });
  readonly #wheelDrag = new WheelDrag((by) => this.#toDrag(this.#scene?.startWheelDrag?.(by)));
  readonly #handlers: ChartHandlers;
  readonly #measure: ChartInput["measure"];
  readonly #destroyed = new AbortController();
  #drawing: Drawing | undefined;
  #scene: Scene | undefined;
  #isListening = false;
  /** The position of a tap whose click has not arrived yet. */
  #tapped: Position | undefined;

  /** `before` is the scene of the chart that this one replaces. Its scroll position is kept. */
  constructor(container: Element, handlers: ChartHandlers = {}, before?: Scene) {
    this.#handlers = handlers;
    this.#scene = before;
    sharedMeasure ??= measureOnCanvas();
    this.#measure = sharedMeasure;
    // Absolutely positioned: otherwise, the chart would keep its container from shrinking. By default, one
    // finger acts on the chart, and two fingers zoom the page. The positions of texts are calculated for
    // `ltr`.
    this.element.style.cssText =
      "position:absolute;direction:ltr;touch-action:var(--zoomed-touch, var(--chart-touch, pinch-zoom));pointer-events:var(--chart-pointers, auto)";
    this.#svg.style.display = "block";
    this.element.addEventListener("pointerdown", (event) => this.#onPointerDown(event));
    container.append(this.element);
    const { signal } = this.#destroyed;
    document.fonts.addEventListener("loadingdone", () => this.#redraw(), { signal });
  }

  draw(drawing: Drawing): void {
    // The dragged shapes are about to be replaced.
    this.#gestures.abandonDrag();
    this.#wheelDrag.end();
    this.#resize(drawing);
    this.#drawing = drawing;
    const before = this.#scene;
    // If `compose` throws, taps must not find anything of the previous scene.
    this.#scene = undefined;
    this.#show(composeChart({ ...drawing, measure: this.#measure }, before));
  }

  /** Undefined if the chart can't be drawn. */
  get scene(): Scene | undefined {
    return this.#scene;
  }

  destroy(): void {
    this.#wheelDrag.end();
    this.#destroyed.abort();
    this.element.remove();
  }

  #resize({ width, height }: Drawing): void {
    // Even if the size is the same, setting it again would make the browser lay out all texts.
    if (width === this.#drawing?.width && height === this.#drawing.height) return;
    this.#svg.setAttribute("width", String(width));
    this.#svg.setAttribute("height", String(height));
    // Lets a style scale the chart, for example for printing.
    this.#svg.setAttribute("viewBox", `0 0 ${width} ${height}`);
  }

  #show(scene: Scene): void {
    this.#scene = scene;
    this.#painter.paint(scene.shapes);
    // Add the drawing to the page only when it is complete. That is faster than adding each of its elements.
    if (!this.#svg.parentNode) this.element.prepend(this.#svg);
    this.#placeScrollbarHandle(scene.scrollbarArea);
    // Listen only if the chart can scroll. Browsers wait for a wheel listener before they scroll the page.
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
    // Without a scene, drawing has failed before, and would fail again.
    if (this.#drawing && this.#scene) this.draw(this.#drawing);
  }

  #onPointerDown(event: PointerEvent): void {
    if (event.button !== 0) return;
    if (!this.#isListening) this.#addListeners();
    this.#tapped = undefined;
    this.#wheelDrag.end();
    this.element.setPointerCapture(event.pointerId);
    this.#gestures.press(this.#toPointerInput(event));
  }

  /** Adds the other listeners at the first touch. That takes some time, and most charts are never touched. */
  #addListeners(): void {
    this.#isListening = true;
    const { element } = this;
    const gestures = this.#gestures;
    element.addEventListener("pointermove", (event) => gestures.move(this.#toPointerInput(event)));
    element.addEventListener("pointerup", (event) => gestures.release(this.#toPointerInput(event)));
    // If a mouse button is released where the page can't notice it, for example in another window, only
    // `lostpointercapture` is fired. If a finger scrolls the page from here, Safari fires only
    // `pointercancel`.
    for (const type of ["pointercancel", "lostpointercapture"] as const) {
      element.addEventListener(type, (event) => gestures.cancel(event.pointerId));
    }
    element.addEventListener("click", () => this.#reportTap());
  }

  #toPointerInput(event: PointerEvent): PointerInput {
    const { pointerId: id, pointerType, timeStamp: time, clientX, clientY } = event;
    const { left, top, width } = this.element.getBoundingClientRect();
    // The page may show the chart enlarged, but positions are those of the original size.
    const scale = width / this.element.offsetWidth || 1;
    const place = { x: (clientX - left) / scale, y: (clientY - top) / scale };
    return { id, time, isMouse: pointerType === "mouse", ...place };
  }

  /**
   * Called at the click, which is the last event of a tap. If the tap were reported earlier, the click would
   * hit what it has opened.
   */
  #reportTap(): void {
    const target = this.#tapped && this.#scene?.find(this.#tapped);
    this.#tapped = undefined;
    if (target) this.#handlers.tap?.(target);
  }

  readonly #onWheel = (event: WheelEvent): void => {
    const { deltaX, deltaY, ctrlKey } = event;
    const { touchAction } = getComputedStyle(this.element);
    const by = { x: -deltaX, y: -deltaY };
    // With Ctrl, the wheel zooms the page. Without Ctrl, it scrolls the page wherever a drag would do so.
    if (ctrlKey || touchAction === "manipulation") return;
    if (isMostlyVertical(by) && touchAction.includes("pan-y")) return;
    if (this.#wheelDrag.move(by)) event.preventDefault();
  };

  #toDrag(drag: SceneDrag | undefined): Drag | undefined {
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
