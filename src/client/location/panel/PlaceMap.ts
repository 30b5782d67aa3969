import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Position } from "../../device/Device.ts";
import type { MapLayerConfig } from "../../maps/MapLayerConfig.ts";

/** What the map shows, by two of its corners. */
export interface Area {
  readonly southWest: Position;
  readonly northEast: Position;
}

/** The map in the page, as long as there is one. */
export interface DrawnMap {
  readonly area: Area;
  /** Settles when the map stands still. */
  moveTo(position: Position): Promise<void>;
}

/** What the user does on the map of places. */
export class PlaceMap {
  readonly layers: readonly MapLayerConfig[];
  /** The code of the place that is shown alone below the map. */
  focused: string | undefined = undefined;
  /** The map shows another area than the one that was searched. */
  hasMoved = false;
  /** What the map is to show next: all places that were found. */
  isToFit = false;
  /** Where the last map in the page stood, for one that takes its place. */
  view: { readonly center: Position; readonly zoom: number } | undefined = undefined;
  /** It could not be loaded, so that no area can be searched. */
  isMissing = false;
  #drawn: DrawnMap | undefined;
  #waiting: readonly ((drawn: DrawnMap | undefined) => void)[] = [];

  constructor(layers: readonly MapLayerConfig[]) {
    this.layers = layers;
    observeFields(this);
  }

  /** The map is there, or it could not be loaded. */
  settle(drawn: DrawnMap | undefined): void {
    this.#drawn = drawn;
    this.isMissing = drawn === undefined;
    for (const tell of this.#waiting) tell(drawn);
    this.#waiting = [];
  }

  /** The view that held the map has gone. Another one may follow. */
  detach(drawn: DrawnMap): void {
    if (this.#drawn === drawn) this.#drawn = undefined;
  }

  /** Waits for the map. Nothing if there will be none. */
  get drawn(): Promise<DrawnMap | undefined> {
    if (this.#drawn || this.isMissing) return Promise.resolve(this.#drawn);
    return new Promise((resolve) => {
      this.#waiting = [...this.#waiting, resolve];
    });
  }

  /** Shows a place alone, or ends that. */
  tap(hostCode: string | undefined): void {
    this.focused = hostCode === this.focused ? undefined : hostCode;
  }

  /** The map is about other places from now on. */
  begin(): void {
    this.focused = undefined;
    this.hasMoved = false;
  }

  onMoved(): void {
    this.hasMoved = true;
  }
}
