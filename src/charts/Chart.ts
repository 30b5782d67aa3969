import type { MemberView } from "./axes/mainAxis.ts";
import type { Range } from "./axes/valueAxis.ts";
import { measureOnCanvas } from "./canvasMeasure.ts";
import { findTarget, SCROLLBAR_REACH, type Target } from "./find.ts";
import { type Drag, Gestures, type PointerInput, type Position } from "./gestures.ts";
import type { ChartInput } from "./layout.ts";
import { placeScrollbar } from "./marks/scrollbar.ts";
import { Painter } from "./paint.ts";
import { mainScaling } from "./place.ts";
import { compose, type Scene } from "./scene.ts";

export type { Target } from "./find.ts";

/** All charts of a page write the same names and numbers. */
let sharedMeasure: ChartInput["measure"] | undefined;

const selectionColor = "rgba(69,114,167,0.25)";

export interface ChartHandlers {
  tap?(target: Target): void;
  /** A stretch of the main axis was marked by a drag. */
  select?(range: Range): void;
}

export interface Drawing extends Omit<ChartInput, "measure" | "view"> {
  /** The member to have in view: at first, and whenever another one is named. */
  readonly focus?: number | undefined;
}

function hasSameMembers({ options: one }: Drawing, { options: other }: Drawing): boolean {
  const [axis, otherAxis] = [one.xAxis?.[0], other.xAxis?.[0]];
  return (
    axis?.categories === otherAxis?.categories &&
    axis?.groupedCategories === otherAxis?.groupedCategories
  );
}

/** A chart in the page. It draws when told to, and reports taps and selections. */
export class Chart {
  readonly element = document.createElement("div");
  readonly #svg: SVGSVGElement;
  readonly #painter: Painter;
  readonly #selection: SVGRectElement;
  readonly #handlers: ChartHandlers;
  readonly #measure: ChartInput["measure"];
  readonly #destroyed = new AbortController();
  #drawing: Drawing | undefined;
  #scene: Scene | undefined;
  #view: MemberView | undefined;
  /** Over the scrollbar: a finger there moves the chart, even where it may scroll the page elsewhere. */
  readonly #grip = document.createElement("div");
  /** Where a finger tapped whose click is still to come. */
  #tapped: Position | undefined;

  constructor(container: Element, handlers: ChartHandlers = {}) {
    const namespace = "http://www.w3.org/2000/svg";
    this.#svg = document.createElementNS(namespace, "svg");
    this.#svg.style.display = "block";
    this.element.append(this.#svg, this.#grip);
    this.#selection = document.createElementNS(namespace, "rect");
    this.#handlers = handlers;
    sharedMeasure ??= measureOnCanvas();
    this.#measure = sharedMeasure;
    const drawing = document.createElementNS(namespace, "g");
    this.#svg.append(drawing, this.#selection);
    this.#painter = new Painter(drawing);
    this.#selection.setAttribute("fill", selectionColor);
    // Out of the flow, so that a chart never holds open the room that it is measured by. One finger
    // works on it, unless a style lets it scroll the page; two may enlarge it.
    this.element.style.cssText = "position:absolute;touch-action:var(--chart-touch, pinch-zoom)";
    this.#grip.style.cssText = "position:absolute;touch-action:none";
    this.#listen();
    container.append(this.element);
    const { signal } = this.#destroyed;
    document.fonts.addEventListener("loadingdone", () => this.#measureAgain(), { signal });
  }

  get scene(): Scene | undefined {
    return this.#scene;
  }

  draw(drawing: Drawing): void {
    this.#view = this.#viewFor(drawing);
    const { width, height } = drawing;
    // Even the same size, given again, would have the browser lay out every text.
    if (width !== this.#drawing?.width) this.#svg.setAttribute("width", String(width));
    if (height !== this.#drawing?.height) this.#svg.setAttribute("height", String(height));
    this.#drawing = drawing;
    this.#redraw();
  }

  destroy(): void {
    this.#destroyed.abort();
    this.element.remove();
  }

  /** Keeps what the user scrolled to, unless there are other members, or another one to look at. */
  #viewFor(drawing: Drawing): MemberView | undefined {
    const { focus = 0, width, height } = drawing;
    const before = this.#drawing;
    const shown = this.#scene?.layout.main.window;
    if (!before || !hasSameMembers(before, drawing)) {
      return { member: focus, from: { min: 0, max: Number.POSITIVE_INFINITY } };
    }
    if (!shown) return this.#view;
    if ((before.focus ?? 0) !== focus) return { member: focus, from: shown };
    const isResized = before.width !== width || before.height !== height;
    return isResized ? { member: Math.round(shown.min), from: shown } : this.#view;
  }

  #redraw(): void {
    if (!this.#drawing) return;
    this.#scene = undefined;
    this.#scene = compose({ ...this.#drawing, measure: this.#measure, view: this.#view });
    this.#painter.paint(this.#scene.shapes);
    this.#placeGrip(this.#scene);
  }

  /** Texts have other widths once their font has arrived. */
  #measureAgain(): void {
    // What could not be drawn before cannot be drawn now, and whoever asked for it knows.
    if (this.#scene) this.#redraw();
  }

  #placeGrip({ layout }: Scene): void {
    const track = layout.isInverted ? placeScrollbar(layout)?.track : undefined;
    this.#grip.hidden = !track;
    if (!track) return;
    const { style } = this.#grip;
    style.left = `${track.left - SCROLLBAR_REACH}px`;
    style.top = `${track.top - SCROLLBAR_REACH}px`;
    style.width = `${track.width + 2 * SCROLLBAR_REACH}px`;
    style.height = `${track.height + 2 * SCROLLBAR_REACH}px`;
  }

  #listen(): void {
    const gestures = new Gestures({
      tap: (at) => {
        this.#tapped = at;
      },
      startDrag: (from, to) => this.#startDrag(from, to),
    });
    const input = (event: PointerEvent): PointerInput => {
      const { left, top } = this.element.getBoundingClientRect();
      return {
        id: event.pointerId,
        time: event.timeStamp,
        x: event.clientX - left,
        y: event.clientY - top,
      };
    };
    const { element } = this;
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
    const at = this.#tapped;
    this.#tapped = undefined;
    const target = at && this.#scene && findTarget(this.#scene, at.x, at.y);
    if (target && target.kind !== "scrollbar") this.#handlers.tap?.(target);
  }

  #startDrag(from: Position, to: Position): Drag | undefined {
    const scene = this.#scene;
    if (!scene) return undefined;
    const { main, options, isInverted } = scene.layout;
    if (main.window && findTarget(scene, from.x, from.y)?.kind === "scrollbar")
      return this.#dragWindow(scene, from, false);
    if (options.chart?.zoomType === "x" && this.#handlers.select) {
      const [across, down] = [Math.abs(to.x - from.x), Math.abs(to.y - from.y)];
      const isAlong = isInverted ? down > across : across > down;
      return isAlong ? this.#dragSelection(scene, from) : undefined;
    }
    return main.window && options.chart?.panning !== false
      ? this.#dragWindow(scene, from, true)
      : undefined;
  }

  /** The bar leads the window; the plot itself follows the finger, against the list's direction. */
  #dragWindow({ layout }: Scene, from: Position, isPlot: boolean): Drag {
    const { plot, isInverted, main } = layout;
    const window = main.window ?? { min: 0, max: 0, count: 1 };
    const span = window.max - window.min;
    const length = isInverted ? plot.height : plot.width;
    const perPixel = isPlot ? -(span + 1) / length : window.count / length;
    const show = (min: number, fitted?: Range) => {
      const first = Math.min(Math.max(min, 0), window.count - 1 - span);
      this.#view = { min: first, max: first + span, ...(fitted && { fitted }) };
      this.#redraw();
    };
    const firstAt = (to: Position) =>
      window.min + (isInverted ? to.y - from.y : to.x - from.x) * perPixel;
    return {
      move: (to) => show(firstAt(to), { min: window.min, max: window.max }),
      end: (at) => show(Math.round(firstAt(at))),
      cancel: () => show(window.min),
    };
  }

  #dragSelection({ layout }: Scene, from: Position): Drag {
    const { plot, isInverted } = layout;
    const scaling = mainScaling(layout);
    const extent = (to: Position): readonly [number, number] => {
      const [one, other] = isInverted ? [from.y, to.y] : [from.x, to.x];
      const start = isInverted ? plot.top : plot.left;
      const length = isInverted ? plot.height : plot.width;
      const [low, high] = [Math.min(one, other), Math.max(one, other)];
      return [Math.max(low, start), Math.min(high, start + length)];
    };
    const mark = (low: number, high: number) => {
      const size = Math.max(high - low, 0);
      const [x, y, width, height] = isInverted
        ? [plot.left, low, plot.width, size]
        : [low, plot.top, size, plot.height];
      for (const [name, value] of Object.entries({ x, y, width, height }))
        this.#selection.setAttribute(name, String(value));
    };
    return {
      move: (to) => mark(...extent(to)),
      end: (to) => {
        mark(0, 0);
        const [low, high] = extent(to).map((pixel) => (pixel - scaling.start) / scaling.factor);
        if (low === undefined || high === undefined || low === high) return;
        this.#handlers.select?.({ min: Math.min(low, high), max: Math.max(low, high) });
      },
      cancel: () => mark(0, 0),
    };
  }
}
