import L from "leaflet";
import type { Position } from "../../device/Device.ts";
import { MarkerImages } from "./MarkerImages.ts";
import {
  groupMarkersByTile,
  layerOfPin,
  type Marker,
  MIN_PIN_DISTANCE_PX,
  TILE_PX,
} from "./markers.ts";

export interface Pin {
  readonly hostCode: string;
  readonly position: Position;
}

export interface ShownPins {
  readonly pins: readonly Pin[];
  /** The host codes of the selected locations. */
  readonly selected: { has(hostCode: string): boolean };
  /** The host code of the location whose details are shown below the map. */
  readonly focused: string | undefined;
  /** The user's position, around which the client has searched. */
  readonly userPosition: Position;
}

const PIN_HEIGHT_PX = 24;
/** A tap this close to a pin counts as a tap on it. */
const TAP_RADIUS_PX = 24;
/** The highest resolution. Sharper images would only take longer to draw. */
const MAX_PIXEL_RATIO = 2;
/** After drawing this many markers, pause, so that the browser can react to the user. */
const MARKERS_PER_TASK = 100;

interface Tile {
  readonly canvas: HTMLCanvasElement;
  readonly coords: L.Coords;
  readonly onDone: L.DoneCallback;
  /** Describes what the tile shows, so that it is only drawn again after a change. */
  painted: string;
}

/**
 * Draws all pins on tiles, like the map itself. Thousands of pins would make a phone slow if each were an
 * element of the page. A single large image would take too long to draw.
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
  #shownPins: ShownPins | undefined;

  constructor(map: L.Map) {
    this.#map = map;
    // Draw the pins above all layers of the map.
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

  showPins(shown: ShownPins): void {
    this.#shownPins = shown;
    this.#markers.clear();
    for (const tile of this.#tiles.values()) this.#pendingTiles.add(tile);
    this.#startPainting();
  }

  /**
   * Returns the pin nearest to a point of the map's element. If pins cover each other, returns the uppermost.
   */
  findPinAt(point: L.Point): Pin | undefined {
    const shown = this.#shownPins;
    if (!shown) return undefined;
    const pinTip = point.add([0, PIN_HEIGHT_PX / 2]);
    const nearbyPins = shown.pins
      .map((pin) => {
        const place = this.#map.latLngToContainerPoint(toLatLng(pin.position));
        return { pin, place, distance: place.distanceTo(pinTip) };
      })
      .filter(({ distance }) => distance <= TAP_RADIUS_PX)
      .toSorted((one, other) => one.distance - other.distance);
    const [uppermost] = nearbyPins
      .filter(
        ({ place }) =>
          nearbyPins[0] && place.distanceTo(nearbyPins[0].place) <= MIN_PIN_DISTANCE_PX,
      )
      .toSorted((one, other) => layerOfPin(other.pin, shown) - layerOfPin(one.pin, shown));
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
      const hasChanged = await this.#paintTile(tile);
      tile.onDone(undefined, tile.canvas);
      // Show only one new tile per frame, so that the map always reacts to touches.
      if (hasChanged) await nextFrame();
    }
    this.#isPainting = false;
  }

  /** Returns false if the tile hasn't changed. */
  async #paintTile(tile: Tile): Promise<boolean> {
    const { canvas, coords } = tile;
    const markers = this.#markersAtZoom(coords.z).get(`${coords.x} ${coords.y}`) ?? [];
    const description = markers.map(({ kind, x, y }) => `${kind} ${x} ${y}`).join();
    if (tile.painted === description) return false;
    tile.painted = description;
    const side = Math.ceil(TILE_PX * this.#scale);
    const sheet = new OffscreenCanvas(side, side);
    const context = sheet.getContext("2d");
    for (const [index, { kind, x, y }] of markers.entries()) {
      if (index % MARKERS_PER_TASK === MARKERS_PER_TASK - 1) await nextTask();
      const image = this.#markerImages.getImage(kind);
      const [left, top] = [x * this.#scale - image.x, y * this.#scale - image.y];
      // At integer coordinates, the browser needs no time to smooth the image.
      context?.drawImage(image.canvas, Math.round(left), Math.round(top));
    }
    canvas.width = side;
    canvas.height = side;
    // Pass a finished image. Otherwise, the browser would draw all tiles together in the next frame.
    canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(sheet.transferToImageBitmap());
    return true;
  }

  #markersAtZoom(zoom: number): ReadonlyMap<string, readonly Marker[]> {
    if (!this.#shownPins) return new Map();
    const project = (position: Position) => this.#map.project(toLatLng(position), zoom);
    const markers = this.#markers.get(zoom) ?? groupMarkersByTile(this.#shownPins, project);
    this.#markers.set(zoom, markers);
    return markers;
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
