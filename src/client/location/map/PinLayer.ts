import L from "leaflet";
import type { Position } from "../../device/Device.ts";
import { Stamps } from "./Stamps.ts";
import { HIDDEN_PX, levelOf, type Sign, signsByTile, TILE_PX } from "./signs.ts";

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
/** Finer pictures only take longer. */
const FINEST = 2;
/** So many signs are drawn in one go. */
const AT_ONCE = 100;

interface Tile {
  readonly canvas: HTMLCanvasElement;
  readonly coords: L.Coords;
  readonly onDone: L.DoneCallback;
  /** What it shows by now. */
  painted: string;
}

/**
 * Draws all pins on tiles like those of the server. As elements of the page, thousands of them would
 * make a phone stumble; and tiles come one by one, where a single picture would take too long.
 */
export class PinLayer {
  readonly #map: L.Map;
  readonly #scale = Math.min(devicePixelRatio, FINEST);
  readonly #stamps = new Stamps(this.#scale);
  readonly #tiles = new Map<HTMLElement, Tile>();
  readonly #waiting = new Set<Tile>();
  /** For each zoom, what lies on which tile. */
  readonly #signs = new Map<number, ReadonlyMap<string, readonly Sign[]>>();
  #isPainting = false;
  #shown: ShownPins | undefined;

  constructor(map: L.Map) {
    this.#map = map;
    // Above everything that comes from the server.
    map.createPane("pins").style.zIndex = "640";
    const layer = new L.GridLayer({ pane: "pins", tileSize: TILE_PX });
    Object.assign(layer, { createTile: this.#createTile });
    layer.on("tileunload", ({ tile }: { tile: HTMLElement }) => {
      const unloaded = this.#tiles.get(tile);
      if (unloaded) this.#waiting.delete(unloaded);
      this.#tiles.delete(tile);
    });
    layer.addTo(map);
  }

  show(shown: ShownPins): void {
    this.#shown = shown;
    this.#signs.clear();
    for (const tile of this.#tiles.values()) this.#waiting.add(tile);
    this.#begin();
  }

  /** The pin at a point of the map's element: the nearest and, of those that hide each other, the uppermost. */
  find(point: L.Point): Pin | undefined {
    const shown = this.#shown;
    if (!shown) return undefined;
    const aimed = point.add([0, PIN_HEIGHT_PX / 2]);
    const near = shown.pins
      .map((pin) => {
        const place = this.#map.latLngToContainerPoint(toLatLng(pin.position));
        return { pin, place, distance: place.distanceTo(aimed) };
      })
      .filter(({ distance }) => distance <= REACH_PX)
      .toSorted((one, other) => one.distance - other.distance);
    const [uppermost] = near
      .filter(({ place }) => near[0] && place.distanceTo(near[0].place) <= HIDDEN_PX)
      .toSorted((one, other) => levelOf(other.pin, shown) - levelOf(one.pin, shown));
    return uppermost?.pin;
  }

  readonly #createTile = (coords: L.Coords, onDone: L.DoneCallback): HTMLElement => {
    const canvas = document.createElement("canvas");
    const tile = { canvas, coords, onDone, painted: "" };
    this.#tiles.set(canvas, tile);
    this.#waiting.add(tile);
    this.#begin();
    return canvas;
  };

  #begin(): void {
    if (this.#isPainting) return;
    this.#isPainting = true;
    void this.#paintWaiting();
  }

  async #paintWaiting(): Promise<void> {
    await nextTask();
    for (const tile of this.#waiting) {
      this.#waiting.delete(tile);
      const hasChanged = await this.#paint(tile);
      tile.onDone(undefined, tile.canvas);
      // The page takes over one picture for each frame, so that the finger is never kept waiting.
      if (hasChanged) await nextFrame();
    }
    this.#isPainting = false;
  }

  /** False if the tile shows already what it is to show. */
  async #paint(tile: Tile): Promise<boolean> {
    const { canvas, coords } = tile;
    const signs = this.#signsAt(coords.z).get(`${coords.x} ${coords.y}`) ?? [];
    const wanted = signs.map(({ kind, x, y }) => `${kind} ${x} ${y}`).join();
    if (tile.painted === wanted) return false;
    tile.painted = wanted;
    const side = Math.ceil(TILE_PX * this.#scale);
    const sheet = new OffscreenCanvas(side, side);
    const context = sheet.getContext("2d");
    for (const [index, { kind, x, y }] of signs.entries()) {
      if (index % AT_ONCE === AT_ONCE - 1) await nextTask();
      const stamp = this.#stamps.get(kind);
      const [left, top] = [x * this.#scale - stamp.x, y * this.#scale - stamp.y];
      // Pixel upon pixel, there is nothing to smooth.
      context?.drawImage(stamp.picture, Math.round(left), Math.round(top));
    }
    canvas.width = side;
    canvas.height = side;
    // As a finished picture: otherwise all tiles would be worked out together in the next frame.
    canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(sheet.transferToImageBitmap());
    return true;
  }

  #signsAt(zoom: number): ReadonlyMap<string, readonly Sign[]> {
    if (!this.#shown) return new Map();
    const project = (position: Position) => this.#map.project(toLatLng(position), zoom);
    const signs = this.#signs.get(zoom) ?? signsByTile(this.#shown, project);
    this.#signs.set(zoom, signs);
    return signs;
  }
}

function nextTask(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}

function nextFrame(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}

export function toLatLng({ latitude, longitude }: Position): L.LatLngTuple {
  return [latitude, longitude];
}
