import type { MarkerKind } from "./signs.ts";

/** A small image, and the point in it that is drawn at the marker's position, in pixels of the image. */
export interface MarkerImage {
  readonly picture: OffscreenCanvas;
  readonly x: number;
  readonly y: number;
}

const PIN = { width: 17, height: 24, middle: 8 };
/** The scale of the pin whose location is shown below the map. */
const FOCUSED_SIZE = 1.4;
const SHAPE = new Path2D(
  "M8 23.2C6.5 18.5 1 14.4 1 8.4a7.25 7.25 0 0 1 14.5 0c0 6-6 10.1-7.5 14.8Z",
);
const TICK = new Path2D("m5 8.6 2.3 2.4 4.4-4.9");

const PAPER = "#ffffff";
const INK = "#0b6170";
const HERE = "#2468d8";
const HERE_PX = 32;

type Draw = (context: OffscreenCanvasRenderingContext2D) => void;

/** Draws each kind of pin only once. Copying the image is much faster than drawing it again. */
export class MarkerImages {
  readonly #scale: number;
  readonly #images = new Map<MarkerKind, MarkerImage>();

  /** `scale` is the number of image pixels for each pixel of the page. */
  constructor(scale: number) {
    this.#scale = scale;
  }

  get(kind: MarkerKind): MarkerImage {
    const known = this.#images.get(kind);
    if (known) return known;
    const stamp = kind === "here" ? this.#drawUserPosition() : this.#drawPin(kind);
    this.#images.set(kind, stamp);
    return stamp;
  }

  #drawPin(kind: MarkerKind): MarkerImage {
    const isChosen = kind.endsWith("chosen");
    const size = kind.startsWith("focused") ? FOCUSED_SIZE : 1;
    const place = { width: PIN.width, height: PIN.height, x: PIN.middle, y: PIN.height };
    return this.#draw(place, size, (context) => {
      context.fillStyle = isChosen ? INK : PAPER;
      context.strokeStyle = isChosen ? PAPER : INK;
      context.lineWidth = 1.5;
      context.fill(SHAPE);
      context.stroke(SHAPE);
      context.lineWidth = 2;
      if (isChosen) context.stroke(TICK);
      else drawDisc(context, { x: 8.25, y: 8.4 }, 2.6, INK);
    });
  }

  #drawUserPosition(): MarkerImage {
    const middle = { x: HERE_PX / 2, y: HERE_PX / 2 };
    return this.#draw({ width: HERE_PX, height: HERE_PX, ...middle }, 1, (context) => {
      drawDisc(context, middle, 15, `${HERE}33`);
      drawDisc(context, middle, 8, PAPER);
      drawDisc(context, middle, 5.5, HERE);
    });
  }

  #draw(
    place: { width: number; height: number; x: number; y: number },
    size: number,
    draw: Draw,
  ): MarkerImage {
    const scale = size * this.#scale;
    const picture = new OffscreenCanvas(
      Math.ceil(place.width * scale),
      Math.ceil(place.height * scale),
    );
    const context = picture.getContext("2d");
    context?.scale(scale, scale);
    if (context) draw(context);
    return { picture, x: place.x * scale, y: place.y * scale };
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
