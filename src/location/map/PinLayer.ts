import L from "leaflet";
import type { Position } from "../../device/Device.ts";
import { type Stamp, Stamps } from "./Stamps.ts";

export interface Pin {
  readonly hostCode: string;
  readonly position: Position;
}

export interface ShownPins {
  readonly pins: readonly Pin[];
  /** By the codes of their places. */
  readonly chosen: { has(hostCode: string): boolean };
  /** The one whose place is shown below the map. */
  readonly focused: string | undefined;
  /** Where the search began. */
  readonly here: Position;
}

const PIN_HEIGHT_PX = 24;
/** A finger that lands so near to a pin means it. */
const REACH_PX = 24;

/** Of pins that hide each other, one is drawn. So many pixels are the most that lie between them. */
const HIDDEN_PX = 3;
const TILE_PX = 256;
/** No sign reaches further from its place. */
const OVERLAP_PX = 36;

interface Tile {
  readonly canvas: HTMLCanvasElement;
  /** Its top left corner on the map of the whole world. */
  readonly corner: L.Point;
  readonly zoom: number;
}

/**
 * Draws all pins on tiles like those of the server. As elements of the page, thousands of them would
 * make a phone stumble; and tiles come one by one, where a single picture would take too long.
 */
export class PinLayer {
  readonly #map: L.Map;
  readonly #stamps = new Stamps();
  readonly #tiles = new Set<Tile>();
  #shown: ShownPins | undefined;

  constructor(map: L.Map) {
    this.#map = map;
    // Above everything that comes from the server.
    map.createPane("pins").style.zIndex = "640";
    const layer = new L.GridLayer({ pane: "pins", tileSize: TILE_PX });
    Object.assign(layer, { createTile: this.#createTile });
    layer.on("tileunload", ({ tile }: { tile: HTMLElement }) => {
      for (const each of this.#tiles) if (each.canvas === tile) this.#tiles.delete(each);
    });
    layer.addTo(map);
  }

  show(shown: ShownPins): void {
    this.#shown = shown;
    for (const tile of this.#tiles) this.#paint(tile);
  }

  /** The pin at a point of the map's element; of several, the nearest. */
  find(point: L.Point): Pin | undefined {
    const aimed = point.add([0, PIN_HEIGHT_PX / 2]);
    let nearest: Pin | undefined;
    let least = REACH_PX;
    for (const pin of this.#shown?.pins ?? []) {
      const distance = this.#map.latLngToContainerPoint(toLatLng(pin.position)).distanceTo(aimed);
      if (distance > least) continue;
      least = distance;
      nearest = pin;
    }
    return nearest;
  }

  readonly #createTile = (coords: L.Coords, done: L.DoneCallback): HTMLElement => {
    const canvas = document.createElement("canvas");
    const tile = { canvas, corner: coords.multiplyBy(TILE_PX), zoom: coords.z };
    this.#tiles.add(tile);
    // Each in a task of its own, so that the finger is never kept waiting.
    setTimeout(() => {
      if (this.#tiles.has(tile)) this.#paint(tile);
      done(undefined, canvas);
    });
    return canvas;
  };

  #paint({ canvas, corner, zoom }: Tile): void {
    const side = Math.ceil(TILE_PX * devicePixelRatio);
    const sheet = new OffscreenCanvas(side, side);
    const context = sheet.getContext("2d");
    if (!context || !this.#shown) return;
    const { pins, chosen, focused, here } = this.#shown;
    const drawn = new Set<string>();
    const stamp = (position: Position, { picture, x, y }: Stamp, kind: number) => {
      const point = this.#map.project(toLatLng(position), zoom).subtract(corner);
      const isNear = (length: number) => length > -OVERLAP_PX && length < TILE_PX + OVERLAP_PX;
      const spot = [kind, ...[point.x, point.y].map((at) => Math.round(at / HIDDEN_PX))].join(" ");
      if (!isNear(point.x) || !isNear(point.y) || drawn.has(spot)) return;
      drawn.add(spot);
      const { x: left, y: top } = point.multiplyBy(devicePixelRatio);
      // Pixel upon pixel, there is nothing to smooth.
      context.drawImage(picture, Math.round(left - x), Math.round(top - y));
    };
    const isChosen = ({ hostCode }: Pin) => chosen.has(hostCode);
    const isFocused = ({ hostCode }: Pin) => hostCode === focused;
    // Those that matter more lie above the others.
    const rankOf = (pin: Pin) => Number(isFocused(pin)) * 2 + Number(isChosen(pin));
    for (const pin of pins.toSorted((one, other) => rankOf(one) - rankOf(other))) {
      stamp(pin.position, this.#stamps.pin(isChosen(pin), isFocused(pin)), rankOf(pin));
    }
    stamp(here, this.#stamps.here, -1);
    canvas.width = side;
    canvas.height = side;
    // As a finished picture: otherwise all tiles would be worked out together in the next frame.
    canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(sheet.transferToImageBitmap());
  }
}

function toLatLng({ latitude, longitude }: Position): L.LatLngTuple {
  return [latitude, longitude];
}
