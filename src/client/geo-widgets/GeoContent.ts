import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { Tied } from "../../shared/core/Tied.ts";
import { type MapLayerConfig, readMapLayers } from "../maps/MapLayerConfig.ts";
import type { MapSelection, MarkedPlace } from "../widgets/MapSelection.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";
import { type LegendLayer, readLegend } from "./Legend.ts";

/** How places are marked on a map: by a tap, or by a line drawn around them. */
export type MapTool = "tap" | "lasso";

/** What a user has moved the map to. */
interface MapView {
  readonly center: readonly [latitude: number, longitude: number];
  readonly zoom: number;
}

/** The map of a widget, apart from its view. */
export class GeoContent {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  /** The map leaves room for the legend beside the places. */
  isWide = false;
  /** Undefined until the user has shown the legend or put it away. */
  isLegendWanted: boolean | undefined = undefined;
  /** The map or what lies on it did not come, as without a line. */
  isBlank = false;
  /** The map comes and goes with its view, as for a look at the figures in the grid. */
  readonly #left = new Tied<MapView>(() => this.#widget.geoData);
  /** Undefined while a finger moves the map. */
  tool: MapTool | undefined = undefined;
  /** It stays marked while the user decides what to do with it. */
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
    // There is nothing to explain.
    if (this.layers.length === 0) return [];
    return readLegend(toObject(this.#widget.geoData?.legend));
  }

  get isLegendShown(): boolean {
    return this.isLegendWanted ?? this.isWide;
  }

  /** What is marked leads to the server, and to other figures in the dashboard. */
  get canSelect(): boolean {
    return !this.#host.isReadOnly && !this.#host.disabled.drilling;
  }

  /** Undefined if the map is to show all places. */
  get leftView(): MapView | undefined {
    return this.#left.value;
  }

  leave(view: MapView): void {
    this.#left.value = view;
  }

  setWide(isWide: boolean): void {
    this.isWide = isWide;
  }

  setBlank(isBlank: boolean): void {
    this.isBlank = isBlank;
  }

  toggleLegend(): void {
    this.isLegendWanted = !this.isLegendShown;
  }

  /** Takes a tool up, or lays it down again. */
  toggleTool(tool: MapTool): void {
    this.selection = undefined;
    this.tool = this.tool === tool ? undefined : tool;
  }

  select(selection: MapSelection, anchor: MarkedPlace): void {
    if (!this.canSelect) return;
    this.selection = selection;
    this.#host.events.fireEvent("mapselection", this.#widget, selection, anchor);
  }

  /** The user is done with what was marked. */
  endSelection(): void {
    this.selection = undefined;
    this.tool = undefined;
  }

  /** What was marked lay on other layers. */
  clearDrawings(): void {
    this.selection = undefined;
  }
}
