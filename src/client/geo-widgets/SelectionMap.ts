import L from "leaflet";
import type { Texts } from "../../shared/text/texts.ts";
import lassoIcon from "../../shared/ui/icons/freeDrawLasso.svg?raw";
import legendIcon from "../../shared/ui/icons/keyGeo.svg?raw";
import pointerIcon from "../../shared/ui/icons/pointer.svg?raw";
import type { MapLayerConfig } from "../maps/MapLayerConfig.ts";
import { ServerMap } from "../maps/ServerMap.ts";
import type { MapSelection } from "../widgets/MapSelection.ts";
import { createMapSelection } from "./createMapSelection.ts";
import type { GeoContent, MapTool } from "./GeoContent.ts";
import { Lasso } from "./Lasso.ts";

/** The side of the square that a tap selects, in pixels. */
const TAP_SQUARE_PX = 5;
/** The width that the legend covers at the right edge of the map. */
const LEGEND_WIDTH_PX = 150;
/** On a narrower map, the legend would cover the locations that it explains. */
const MIN_WIDTH_FOR_LEGEND_PX = 3 * LEGEND_WIDTH_PX;

type MapState = Pick<GeoContent, "canSelectLocations" | "isLegendShown" | "selection" | "tool">;

/** Draws the map of a widget, on which the user can select locations. */
export class SelectionMap {
  readonly #map: ServerMap;
  readonly #content: GeoContent;
  readonly #lasso: Lasso;
  readonly #buttons: Readonly<Record<MapTool | "legend", HTMLButtonElement>>;
  /** Contains the selected area, if there is one. */
  readonly #selectedArea: L.FeatureGroup;

  constructor(element: HTMLElement, content: GeoContent, texts: Texts) {
    this.#content = content;
    this.#map = new ServerMap(element, texts, { center: [0, 0], zoom: 1 });
    this.#map.onMissingImages = content.setLoadFailed;
    const { engine } = this.#map;
    const updateLegendRoom = () =>
      content.setHasRoomForLegend(engine.getSize().x >= MIN_WIDTH_FOR_LEGEND_PX);
    updateLegendRoom();
    engine.on("resize", updateLegendRoom);
    this.#selectedArea = L.featureGroup().addTo(engine);
    const addButton = (icon: string, label: string, className: string, onPress: () => void) =>
      this.#map.addButton({ icon, label, className, onPress });
    this.#buttons = {
      legend: addButton(legendIcon, texts.LEGEND, "legend-button", content.toggleLegend),
      tap: addButton(pointerIcon, texts.SELECT_PLACE, "clickselect-button", () =>
        content.toggleTool("tap"),
      ),
      lasso: addButton(lassoIcon, texts.SELECT_WITH_LASSO, "freedraw-button", () =>
        content.toggleTool("lasso"),
      ),
    };
    engine.on("click", this.#selectSquare);
    this.#lasso = new Lasso(engine, this.#selectLassoArea);
  }

  showLayers(layers: readonly MapLayerConfig[]): void {
    this.#map.showLayers(layers, () => {
      const { isLegendShown, legend } = this.#content;
      return isLegendShown && legend.length > 0 ? LEGEND_WIDTH_PX : 0;
    });
    const { savedView } = this.#content;
    if (!savedView) return;
    const { center, zoom } = savedView;
    this.#map.engine.setView([...center], zoom, { animate: false });
  }

  /** Updates the buttons, the gestures and the selected area. */
  updateControls({ canSelectLocations, isLegendShown, selection, tool }: MapState): void {
    const { lasso, legend, tap } = this.#buttons;
    legend.ariaPressed = String(isLegendShown);
    for (const [button, name] of [[tap, "tap"] as const, [lasso, "lasso"] as const]) {
      button.ariaPressed = String(tool === name);
      button.disabled = !canSelectLocations;
    }
    const { doubleClickZoom } = this.#map.engine;
    if (tool) doubleClickZoom.disable();
    else doubleClickZoom.enable();
    const element = this.#map.engine.getContainer();
    element.classList.toggle("clickEnabled", tool === "tap");
    element.classList.toggle("lassoEnabled", tool === "lasso");
    this.#lasso.isActive = tool === "lasso" && !selection;
    this.#selectedArea.clearLayers();
    if (selection) this.#selectedArea.addLayer(createLayer(selection));
  }

  close(): void {
    const { engine, isMovedByUser } = this.#map;
    const { lat, lng } = engine.getCenter();
    if (isMovedByUser) this.#content.saveView({ center: [lat, lng], zoom: engine.getZoom() });
    this.#map.close();
  }

  readonly #selectSquare = ({ containerPoint, originalEvent }: L.LeafletMouseEvent): void => {
    const { selection, tool } = this.#content;
    if (tool !== "tap" || selection) return;
    const half = TAP_SQUARE_PX / 2;
    const { x, y } = containerPoint;
    const corners = [
      [x - half, y + half],
      [x + half, y + half],
      [x + half, y - half],
      [x - half, y - half],
    ] as const;
    const { engine } = this.#map;
    const square = corners.map(([left, top]) => engine.containerPointToLatLng([left, top]));
    const { clientX, clientY } = originalEvent;
    const mapHeight = engine.getSize().y;
    this.#content.selectArea(createMapSelection(square), { x: clientX, y: clientY, mapHeight });
  };

  /**
   * Selects the area within the user's line. The panel about its locations opens at the upper left corner of
   * the area.
   */
  readonly #selectLassoArea = (corners: readonly L.LatLng[]): void => {
    const { engine } = this.#map;
    const { left, top } = engine.getContainer().getBoundingClientRect();
    const { x, y } = engine.latLngToContainerPoint(L.latLngBounds([...corners]).getNorthWest());
    const mapHeight = engine.getSize().y;
    this.#content.selectArea(createMapSelection(corners), { x: left + x, y: top + y, mapHeight });
  };
}

function createLayer(selection: MapSelection): L.Layer {
  return L.geoJSON(selection, { interactive: false, pane: "tooltipPane" });
}
