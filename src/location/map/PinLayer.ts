import L from "leaflet";
import type { Position } from "../../device/Device.ts";
import { drawHere, drawPin, PIN_HEIGHT_PX, type PinLook } from "./drawPin.ts";

export interface Pin extends PinLook {
  readonly hostCode: string;
  readonly position: Position;
}

/** A finger that lands so near to a pin means it. */
const REACH_PX = 24;
/** What is drawn beyond the rim, by the size of the map: the finger can move it that far at once. */
const MARGIN = 0.5;

/**
 * Draws all pins into one picture that moves with the map. As elements of the page, thousands of
 * them would make a phone stumble.
 */
export class PinLayer {
  readonly #map: L.Map;
  readonly #canvas = L.DomUtil.create("canvas", "leaflet-zoom-hide");
  #pins: readonly Pin[] = [];
  #here: Position | undefined;

  constructor(map: L.Map) {
    this.#map = map;
    const pane = map.createPane("pins");
    // Above everything that comes from the server.
    pane.style.zIndex = "640";
    pane.append(this.#canvas);
    map.on("moveend zoomend resize viewreset", this.#draw);
  }

  /** `here` is the place of the search itself. */
  show(pins: readonly Pin[], here: Position | undefined): void {
    this.#pins = pins.toSorted((one, other) => rankOf(one) - rankOf(other));
    this.#here = here;
    this.#draw();
  }

  /** The pin at a point of the map's element; of several, the nearest. */
  find(point: L.Point): Pin | undefined {
    let nearest: Pin | undefined;
    let least = REACH_PX;
    for (const pin of this.#pins) {
      const distance = this.#middleOf(pin).distanceTo(point);
      if (distance > least) continue;
      least = distance;
      nearest = pin;
    }
    return nearest;
  }

  #middleOf({ position }: Pin): L.Point {
    return this.#place(position).subtract([0, PIN_HEIGHT_PX / 2]);
  }

  #place({ latitude, longitude }: Position): L.Point {
    return this.#map.latLngToContainerPoint([latitude, longitude]);
  }

  readonly #draw = (): void => {
    const size = this.#map.getSize();
    const margin = size.multiplyBy(MARGIN).round();
    const full = size.add(margin.multiplyBy(2));
    const canvas = this.#canvas;
    canvas.width = full.x * devicePixelRatio;
    canvas.height = full.y * devicePixelRatio;
    canvas.style.width = `${full.x}px`;
    canvas.style.height = `${full.y}px`;
    L.DomUtil.setPosition(canvas, this.#map.containerPointToLayerPoint(margin.multiplyBy(-1)));
    const context = canvas.getContext("2d");
    if (!context) return;
    context.scale(devicePixelRatio, devicePixelRatio);
    const drawAt = (position: Position, draw: (context: CanvasRenderingContext2D) => void) => {
      const { x, y } = this.#place(position).add(margin);
      if (x < 0 || y < 0 || x > full.x || y > full.y + PIN_HEIGHT_PX) return;
      context.save();
      context.translate(x, y);
      draw(context);
      context.restore();
    };
    for (const pin of this.#pins) drawAt(pin.position, (target) => drawPin(target, pin));
    if (this.#here) drawAt(this.#here, drawHere);
  };
}

/** Those that matter more lie above the others. */
function rankOf({ isChosen, isFocused }: PinLook): number {
  return Number(isFocused) * 2 + Number(isChosen);
}
