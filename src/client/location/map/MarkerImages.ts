import type { MarkerKind } from "./markers.ts";

/** A small image, and the point in it that is drawn at the marker's position, in pixels of the image. */
export interface MarkerImage {
  readonly canvas: OffscreenCanvas;
  readonly x: number;
  readonly y: number;
}

const PIN = { width: 17, height: 24, middle: 8 };
/** How much larger the pin is whose location is shown below the map. */
const FOCUSED_PIN_SCALE = 1.4;
const PIN_SHAPE = new Path2D(
  "M8 23.2C6.5 18.5 1 14.4 1 8.4a7.25 7.25 0 0 1 14.5 0c0 6-6 10.1-7.5 14.8Z",
);
const TICK_SHAPE = new Path2D("m5 8.6 2.3 2.4 4.4-4.9");

const PIN_LIGHT = "#ffffff";
const PIN_DARK = "#0b6170";
const USER_POSITION_COLOR = "#2468d8";
const USER_POSITION_PX = 32;

type Draw = (context: OffscreenCanvasRenderingContext2D) => void;

/** Draws each kind of pin only once. Copying the image is much faster than drawing it again. */
export class MarkerImages {
  readonly #scale: number;
  readonly #images = new Map<MarkerKind, MarkerImage>();

  /** `scale` is the number of image pixels for each pixel of the page. */
  constructor(scale: number) {
    this.#scale = scale;
  }

  getImage(kind: MarkerKind): MarkerImage {
    const known = this.#images.get(kind);
    if (known) return known;
    const image = kind === "here" ? this.#drawUserPosition() : this.#drawPin(kind);
    this.#images.set(kind, image);
    return image;
  }

  #drawPin(kind: MarkerKind): MarkerImage {
    const isSelected = kind.endsWith("chosen");
    const size = kind.startsWith("focused") ? FOCUSED_PIN_SCALE : 1;
    const box = { width: PIN.width, height: PIN.height, x: PIN.middle, y: PIN.height };
    return this.#draw(box, size, (context) => {
      context.fillStyle = isSelected ? PIN_DARK : PIN_LIGHT;
      context.strokeStyle = isSelected ? PIN_LIGHT : PIN_DARK;
      context.lineWidth = 1.5;
      context.fill(PIN_SHAPE);
      context.stroke(PIN_SHAPE);
      context.lineWidth = 2;
      if (isSelected) context.stroke(TICK_SHAPE);
      else drawDisc(context, { x: 8.25, y: 8.4 }, 2.6, PIN_DARK);
    });
  }

  #drawUserPosition(): MarkerImage {
    const middle = { x: USER_POSITION_PX / 2, y: USER_POSITION_PX / 2 };
    return this.#draw(
      { width: USER_POSITION_PX, height: USER_POSITION_PX, ...middle },
      1,
      (context) => {
        drawDisc(context, middle, 15, `${USER_POSITION_COLOR}33`);
        drawDisc(context, middle, 8, PIN_LIGHT);
        drawDisc(context, middle, 5.5, USER_POSITION_COLOR);
      },
    );
  }

  #draw(
    box: { width: number; height: number; x: number; y: number },
    size: number,
    draw: Draw,
  ): MarkerImage {
    const scale = size * this.#scale;
    const canvas = new OffscreenCanvas(Math.ceil(box.width * scale), Math.ceil(box.height * scale));
    const context = canvas.getContext("2d");
    context?.scale(scale, scale);
    if (context) draw(context);
    return { canvas, x: box.x * scale, y: box.y * scale };
  }
}

function drawDisc(
  context: OffscreenCanvasRenderingContext2D,
  { x, y }: { x: number; y: number },
  radius: number,
  color: string,
): void {
  context.fillStyle = color;
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
}
