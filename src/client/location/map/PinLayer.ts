import L from "leaflet";
import type { Position } from "../../device/Device.ts";
import { MarkerImages } from "./MarkerImages.ts";
import { HIDDEN_PX, layerOf, type Marker, markersByTile, TILE_PX } from "./signs.ts";

export interface Pin {
  readonly hostCode: string;
  readonly position: Position;
}

export interface ShownPins {
  readonly pins: readonly Pin[];
  /** The host codes of the selected locations. */
  readonly chosen: { has(hostCode: string): boolean };
  /** The host code of the location whose details are shown below the map. */
  readonly focused: string | undefined;
  /** The user's position, around which the client has searched. */
  readonly here: Position;
}

const PIN_HEIGHT_PX = 24;
/** A tap this close to a pin counts as a tap on it. */
const TAP_RADIUS_PX = 24;
/** The highest resolution. Sharper images would only take longer to draw. */
const MAX_PIXEL_RATIO = 2;
/** After so many markers, the browser gets time to react to the user. */
const MARKERS_PER_TASK = 100;

interface Tile {
  readonly canvas: HTMLCanvasElement;
  readonly coords: L.Coords;
  readonly onDone: L.DoneCallback;
  /** Describes what the tile shows, so that it is only drawn again after a change. */
  painted: string;
}

/**
 * Draws all pins on tiles, like those of the server's layers. Thousands of pins would make a phone slow if
 * each were an element of the page. A single large image would take too long to draw.
 */
export class PinLayer {
  readonly #map: L.Map;
  readonly #scale = Math.min(devicePixelRatio, MAX_PIXEL_RATIO);
  readonly #markerImages = new MarkerImages(this.#scale);
  readonly #tiles = new Map<HTMLElement, Tile>();
  readonly #pendingTiles = new Set<Tile>();
  /** For each zoom level, the markers on each tile. */
  readonly #markers = new Map<number, ReadonlyMap<string, readonly Marker[]>>();
  #isPainting = false;
  #shown: ShownPins | undefined;

  constructor(map: L.Map) {
    this.#map = map;
    // Draw the pins above all layers from the server.
    map.createPane("pins").style.zIndex = "640";
    const layer = new L.GridLayer({ pane: "pins", tileSize: TILE_PX });
    Object.assign(layer, { createTile: this.#createTile });
    layer.on("tileunload", ({ tile }: { tile: HTMLElement }) => {
      const unloaded = this.#tiles.get(tile);
      if (unloaded) this.#pendingTiles.delete(unloaded);
      this.#tiles.delete(tile);
    });
    layer.addTo(map);
  }

  show(shown: ShownPins): void {
    this.#shown = shown;
    this.#markers.clear();
    for (const tile of this.#tiles.values()) this.#pendingTiles.add(tile);
    this.#startPainting();
  }

  /**
   * Returns the pin nearest to a point of the map's element. If pins cover each other, returns the uppermost.
   */
  find(point: L.Point): Pin | undefined {
    const shown = this.#shown;
    if (!shown) return undefined;
    const aimed = point.add([0, PIN_HEIGHT_PX / 2]);
    const near = shown.pins
      .map((pin) => {
        const place = this.#map.latLngToContainerPoint(toLatLng(pin.position));
        return { pin, place, distance: place.distanceTo(aimed) };
      })
      .filter(({ distance }) => distance <= TAP_RADIUS_PX)
      .toSorted((one, other) => one.distance - other.distance);
    const [uppermost] = near
      .filter(({ place }) => near[0] && place.distanceTo(near[0].place) <= HIDDEN_PX)
      .toSorted((one, other) => layerOf(other.pin, shown) - layerOf(one.pin, shown));
    return uppermost?.pin;
  }

  readonly #createTile = (coords: L.Coords, onDone: L.DoneCallback): HTMLElement => {
    const canvas = document.createElement("canvas");
    const tile = { canvas, coords, onDone, painted: "" };
    this.#tiles.set(canvas, tile);
    this.#pendingTiles.add(tile);
    this.#startPainting();
    return canvas;
  };

  #startPainting(): void {
    if (this.#isPainting) return;
    this.#isPainting = true;
    void this.#paintPendingTiles();
  }

  async #paintPendingTiles(): Promise<void> {
    await nextTask();
    for (const tile of this.#pendingTiles) {
      this.#pendingTiles.delete(tile);
      const hasChanged = await this.#paint(tile);
      tile.onDone(undefined, tile.canvas);
      // Show only one new tile per frame, so that the map always reacts to touches.
      if (hasChanged) await nextFrame();
    }
    this.#isPainting = false;
  }

  /** Returns false if the tile hasn't changed. */
  async #paint(tile: Tile): Promise<boolean> {
    const { canvas, coords } = tile;
    const signs = this.#markersAt(coords.z).get(`${coords.x} ${coords.y}`) ?? [];
    const wanted = signs.map(({ kind, x, y }) => `${kind} ${x} ${y}`).join();
    if (tile.painted === wanted) return false;
    tile.painted = wanted;
    const side = Math.ceil(TILE_PX * this.#scale);
    const sheet = new OffscreenCanvas(side, side);
    const context = sheet.getContext("2d");
    for (const [index, { kind, x, y }] of signs.entries()) {
      if (index % MARKERS_PER_TASK === MARKERS_PER_TASK - 1) await nextTask();
      const stamp = this.#markerImages.get(kind);
      const [left, top] = [x * this.#scale - stamp.x, y * this.#scale - stamp.y];
      // At integer coordinates, the browser needs no time to smooth the image.
      context?.drawImage(stamp.picture, Math.round(left), Math.round(top));
    }
    canvas.width = side;
    canvas.height = side;
    // Pass a finished image. Otherwise, the browser would draw all tiles together in the next frame.
    canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(sheet.transferToImageBitmap());
    return true;
  }

  #markersAt(zoom: number): ReadonlyMap<string, readonly Marker[]> {
    if (!this.#shown) return new Map();
    const project = (position: Position) => this.#map.project(toLatLng(position), zoom);
    const signs = this.#markers.get(zoom) ?? markersByTile(this.#shown, project);
    this.#markers.set(zoom, signs);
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
