import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Position } from "../../device/Device.ts";
import type { MapLayerConfig } from "../../maps/MapLayerConfig.ts";

/** The visible area of the map, defined by two of its corners. */
export interface Area {
  readonly southWest: Position;
  readonly northEast: Position;
}

/** A map that is in the page. */
export interface DrawnMap {
  readonly visibleArea: Area;
  /** Resolves when the map has stopped moving. */
  moveTo(position: Position): Promise<void>;
}

/**
 * The state of the map with the locations. It remains when the map is removed from the page and drawn again.
 */
export class LocationMapState {
  readonly layers: readonly MapLayerConfig[];
  /** The host code of the location whose details are shown below the map. */
  focusedCode: string | undefined = undefined;
  /** The user has moved the map since the last search. */
  hasMoved = false;
  /** Whether the map moves when the next pins are drawn, so that all locations are visible. */
  mustShowAllLocations = false;
  /** The part of the map that was visible last, for a new map that replaces this one. */
  lastView: { readonly center: Position; readonly zoom: number } | undefined = undefined;
  /** The map could not be loaded, so there is no area to search. */
  hasFailedToLoad = false;
  #drawn: DrawnMap | undefined;
  #drawnListeners: readonly ((drawn: DrawnMap | undefined) => void)[] = [];

  constructor(layers: readonly MapLayerConfig[]) {
    this.layers = layers;
    observeFields(this);
  }

  /** Call with the map when it has been drawn, or with undefined if it could not be loaded. */
  setDrawnMap(drawn: DrawnMap | undefined): void {
    this.#drawn = drawn;
    this.hasFailedToLoad = drawn === undefined;
    for (const resolve of this.#drawnListeners) resolve(drawn);
    this.#drawnListeners = [];
  }

  /** Call when the map is removed from the page. A new map may already have replaced it. */
  removeDrawnMap(drawn: DrawnMap): void {
    if (this.#drawn === drawn) this.#drawn = undefined;
  }

  /** Resolves to undefined if the map could not be loaded. */
  get whenDrawn(): Promise<DrawnMap | undefined> {
    if (this.#drawn || this.hasFailedToLoad) return Promise.resolve(this.#drawn);
    return new Promise((resolve) => {
      this.#drawnListeners = [...this.#drawnListeners, resolve];
    });
  }

  /** Shows the details of a location, or hides them if they are already visible. */
  toggleDetails(hostCode: string | undefined): void {
    this.focusedCode = hostCode === this.focusedCode ? undefined : hostCode;
  }

  resetForSearch(): void {
    this.focusedCode = undefined;
    this.hasMoved = false;
  }

  setHasMoved(): void {
    this.hasMoved = true;
  }
}
