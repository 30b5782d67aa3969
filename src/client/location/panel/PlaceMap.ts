import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Position } from "../../device/Device.ts";
import type { MapLayerConfig } from "../../maps/MapLayerConfig.ts";

/** The visible area of the map, defined by two of its corners. */
export interface Area {
  readonly southWest: Position;
  readonly northEast: Position;
}

/** The map while it is in the page. */
export interface DrawnMap {
  readonly area: Area;
  /** Resolves when the map has stopped moving. */
  moveTo(position: Position): Promise<void>;
}

/** The state of the map with the locations. */
export class PlaceMap {
  readonly layers: readonly MapLayerConfig[];
  /** The host code of the location whose details are shown below the map. */
  focused: string | undefined = undefined;
  /** The user has moved the map since the last search. */
  hasMoved = false;
  /** The map must next show all locations that were found. */
  mustFitPlaces = false;
  /** The last visible part, for a new map that replaces this one. */
  view: { readonly center: Position; readonly zoom: number } | undefined = undefined;
  /** The map could not be loaded, so there is no area to search. */
  isMissing = false;
  #drawn: DrawnMap | undefined;
  #waiting: readonly ((drawn: DrawnMap | undefined) => void)[] = [];

  constructor(layers: readonly MapLayerConfig[]) {
    this.layers = layers;
    observeFields(this);
  }

  /** Call with the map when it has been drawn, or with undefined if it could not be loaded. */
  setDrawnMap(drawn: DrawnMap | undefined): void {
    this.#drawn = drawn;
    this.isMissing = drawn === undefined;
    for (const tell of this.#waiting) tell(drawn);
    this.#waiting = [];
  }

  /** Call when the map is removed from the page. Another one may follow. */
  detach(drawn: DrawnMap): void {
    if (this.#drawn === drawn) this.#drawn = undefined;
  }

  /** Resolves to undefined if the map could not be loaded. */
  get drawn(): Promise<DrawnMap | undefined> {
    if (this.#drawn || this.isMissing) return Promise.resolve(this.#drawn);
    return new Promise((resolve) => {
      this.#waiting = [...this.#waiting, resolve];
    });
  }

  /** Shows the details of a location, or hides them if they are already visible. */
  toggleFocus(hostCode: string | undefined): void {
    this.focused = hostCode === this.focused ? undefined : hostCode;
  }

  /** Call when a new search starts. */
  resetForSearch(): void {
    this.focused = undefined;
    this.hasMoved = false;
  }

  onMoved(): void {
    this.hasMoved = true;
  }
}
