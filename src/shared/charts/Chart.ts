import { measureOnCanvas } from "./canvasMeasure.ts";
import { compose } from "./compose.ts";
import { type Drag, Gestures, isUpright, type PointerInput, type Position } from "./gestures.ts";
import { Painter } from "./paint.ts";
import { Rolling } from "./Rolling.ts";
import type { Range } from "./range.ts";
import type { ChartInput, Scene, SceneDrag, Target } from "./scene.ts";
import type { Box } from "./shapes.ts";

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
  #grip: HTMLElement | undefined;
  readonly #painter = new Painter(this.#svg);
  readonly #gestures = new Gestures({
    tap: (at) => {
      this.#tapped = at;
    },
    startDrag: (from, to) => this.#hold(this.#scene?.startDrag?.(from, to)),
  });
  readonly #rolling = new Rolling((by) => this.#hold(this.#scene?.startRolling?.(by)));
  readonly #handlers: ChartHandlers;
  readonly #measure: ChartInput["measure"];
  readonly #destroyed = new AbortController();
  #drawing: Drawing | undefined;
  #scene: Scene | undefined;
  #isFollowing = false;
  /** Where a finger tapped whose click is still to come. */
  #tapped: Position | undefined;

  /** Of a scene that was on show before, it keeps what the user scrolled to. */
  constructor(container: Element, handlers: ChartHandlers = {}, before?: Scene) {
    this.#handlers = handlers;
    this.#scene = before;
    sharedMeasure ??= measureOnCanvas();
    this.#measure = sharedMeasure;
    // Out of the flow, so that a chart never holds open the room that it is measured by. One finger
    // works on it, unless a style lets it scroll the page; two may enlarge it. Texts stand where they were
    // placed, also on pages that are read from right to left.
    this.element.style.cssText =
      "position:absolute;direction:ltr;touch-action:var(--zoomed-touch, var(--chart-touch, pinch-zoom));pointer-events:var(--chart-pointers, auto)";
    this.#svg.style.display = "block";
    this.element.addEventListener("pointerdown", (event) => this.#press(event));
    container.append(this.element);
    const { signal } = this.#destroyed;
    document.fonts.addEventListener("loadingdone", () => this.#measureAgain(), { signal });
  }

  draw(drawing: Drawing): void {
    // What a finger drags is no longer there.
    this.#gestures.abandonDrag();
    this.#rolling.end();
    this.#resize(drawing);
    this.#drawing = drawing;
    const before = this.#scene;
    // Nothing lies anywhere on a chart that cannot be drawn.
    this.#scene = undefined;
    this.#show(compose({ ...drawing, measure: this.#measure }, before));
  }

  /** What it shows; undefined where it can't be drawn. */
  get scene(): Scene | undefined {
    return this.#scene;
  }

  destroy(): void {
    this.#rolling.end();
    this.#destroyed.abort();
    this.element.remove();
  }

  #resize({ width, height }: Drawing): void {
    // Even the same size, given again, would have the browser lay out every text.
    if (width === this.#drawing?.width && height === this.#drawing.height) return;
    this.#svg.setAttribute("width", String(width));
    this.#svg.setAttribute("height", String(height));
    // Paper may show it in another size.
    this.#svg.setAttribute("viewBox", `0 0 ${width} ${height}`);
  }

  #show(scene: Scene): void {
    this.#scene = scene;
    this.#painter.paint(scene.shapes);
    // Only a whole drawing enters the page, or each of its parts would have the browser look.
    if (!this.#svg.parentNode) this.element.prepend(this.#svg);
    this.#placeGrip(scene.grip);
    // Where somebody listens, the browser has to ask before it scrolls.
    this.element.onwheel = scene.startRolling ? this.#roll : null;
  }

  #placeGrip(box: Box | undefined): void {
    if (!box) {
      this.#grip?.remove();
      return;
    }
    this.#grip ??= document.createElement("div");
    const { left, top, width, height } = box;
    this.#grip.style.cssText = `position:absolute;touch-action:none;left:${left}px;top:${top}px;width:${width}px;height:${height}px`;
    if (!this.#grip.isConnected) this.element.append(this.#grip);
  }

  /** Texts have other widths once their font has arrived. */
  #measureAgain(): void {
    // What could not be drawn before cannot be drawn now, and whoever asked for it knows.
    if (this.#drawing && this.#scene) this.draw(this.#drawing);
  }

  #press(event: PointerEvent): void {
    if (event.button !== 0) return;
    if (!this.#isFollowing) this.#follow();
    this.#tapped = undefined;
    this.#rolling.end();
    this.element.setPointerCapture(event.pointerId);
    this.#gestures.press(this.#locate(event));
  }

  /** Listeners take a browser some time, and most charts are never touched. */
  #follow(): void {
    this.#isFollowing = true;
    const { element } = this;
    const gestures = this.#gestures;
    element.addEventListener("pointermove", (event) => gestures.move(this.#locate(event)));
    element.addEventListener("pointerup", (event) => gestures.release(this.#locate(event)));
    // A mouse may be let go where nobody hears of it. Of a finger that is taken away at once, Safari
    // tells the first alone.
    for (const type of ["pointercancel", "lostpointercapture"] as const) {
      element.addEventListener(type, (event) => gestures.cancel(event.pointerId));
    }
    element.addEventListener("click", () => this.#reportTap());
  }

  #locate(event: PointerEvent): PointerInput {
    const { pointerId: id, pointerType, timeStamp: time, clientX, clientY } = event;
    const { left, top, width } = this.element.getBoundingClientRect();
    // The page may show the chart enlarged.
    const scale = width / this.element.offsetWidth || 1;
    const place = { x: (clientX - left) / scale, y: (clientY - top) / scale };
    return { id, time, isMouse: pointerType === "mouse", ...place };
  }

  /** With the click, a tap's last event, or that would hit whatever opens under the finger. */
  #reportTap(): void {
    const target = this.#tapped && this.#scene?.find(this.#tapped);
    this.#tapped = undefined;
    if (target) this.#handlers.tap?.(target);
  }

  readonly #roll = (event: WheelEvent): void => {
    const { deltaX, deltaY, ctrlKey } = event;
    const { touchAction } = getComputedStyle(this.element);
    const by = { x: -deltaX, y: -deltaY };
    // With Ctrl it zooms the page. Where a finger would move that, so does a wheel.
    if (ctrlKey || touchAction === "manipulation") return;
    if (isUpright(by) && touchAction.includes("pan-y")) return;
    if (this.#rolling.move(by)) event.preventDefault();
  };

  #hold(drag: SceneDrag | undefined): Drag | undefined {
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
