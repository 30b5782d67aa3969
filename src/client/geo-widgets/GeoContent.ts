import { toObject } from "../../shared/core/json.ts";
import { OwnedValue } from "../../shared/core/OwnedValue.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { type MapLayerConfig, readMapLayers } from "../maps/MapLayerConfig.ts";
import type { MapAnchor, MapSelection } from "../widgets/MapSelection.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";
import { type LegendLayer, readLegend } from "./Legend.ts";

/** How the user selects locations on the map: with a tap, or with a line around them. */
export type MapTool = "tap" | "lasso";

/** The part of the map to which the user has moved. */
interface MapView {
  readonly center: readonly [latitude: number, longitude: number];
  readonly zoom: number;
}

/** The state of a map widget: its layers, its legend, and the locations that the user selects. */
export class GeoContent {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  hasRoomForLegend = false;
  /** Whether the user has switched the legend on or off. Undefined until they do so. */
  legendChoice: boolean | undefined = undefined;
  /** Whether the map or the figures on it could not be loaded, for example without a connection. */
  hasLoadFailed = false;
  /**
   * The part of the map that the user saw last. When they return from the grid, the map is drawn again and
   * shows the same part.
   */
  readonly #savedView = new OwnedValue<MapView>(() => this.#widget.geoData);
  /** Undefined while taps and drags select nothing, and drags move the map. */
  tool: MapTool | undefined = undefined;
  /** The selected area. It stays visible while the user decides what to do with it. */
  selection: MapSelection | undefined = undefined;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
    observeFields(this);
  }

  get layers(): readonly MapLayerConfig[] {
    return readMapLayers(this.#widget.geoData?.renderLayers) ?? [];
  }

  get legend(): readonly LegendLayer[] {
    // An empty map needs no legend.
    if (this.layers.length === 0) return [];
    return readLegend(toObject(this.#widget.geoData?.legend));
  }

  get isLegendShown(): boolean {
    return this.legendChoice ?? this.hasRoomForLegend;
  }

  /** Selected locations can be drilled into or used as a filter. Both need the server. */
  get canSelectLocations(): boolean {
    return !this.#host.isReadOnly && !this.#host.disabledActions.drilling;
  }

  /** Undefined if the map should show all locations. */
  get savedView(): MapView | undefined {
    return this.#savedView.value;
  }

  saveView(view: MapView): void {
    this.#savedView.value = view;
  }

  setHasRoomForLegend(hasRoom: boolean): void {
    this.hasRoomForLegend = hasRoom;
  }

  setLoadFailed(hasFailed: boolean): void {
    this.hasLoadFailed = hasFailed;
  }

  toggleLegend(): void {
    this.legendChoice = !this.isLegendShown;
  }

  toggleTool(tool: MapTool): void {
    this.selection = undefined;
    this.tool = this.tool === tool ? undefined : tool;
  }

  selectArea(selection: MapSelection, anchor: MapAnchor): void {
    if (!this.canSelectLocations) return;
    this.selection = selection;
    this.#host.events.fireEvent("mapselection", this.#widget, selection, anchor);
  }

  /** Call when the user has finished with the selected locations. */
  endSelecting(): void {
    this.selection = undefined;
    this.tool = undefined;
  }

  /** Call when the map gets other layers. The selected area doesn't belong to these. */
  clearSelection(): void {
    this.selection = undefined;
  }
}
